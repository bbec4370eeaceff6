import type { Right } from '../people/rights'

/** A switch of the factory's configuration. */
interface ConfigSwitch {
  key: string
  label: string
  note?: string
  /** The switch that has to be on for this one to work, and the note that is shown while it is off. */
  needs?: { key: string; note: string }
}

interface SwitchSection {
  title: string
  switches: ConfigSwitch[]
}

/**
 * Whether changing a setting also requires `WAGE_SETTINGS_RIGHT`: full attendance, allowances, and entering
 * output for past days. Turning a kind of wage on or off doesn't.
 */
export const changesWages = (key: string) => /^(full_attendance|allowance|backfill)_/.test(key)
/** The right for settings that change wages, in addition to the one for settings. */
export const WAGE_SETTINGS_RIGHT = 'salary.rate.manage' satisfies Right

/** The switches on the factory's settings page, by section. */
export const SWITCH_SECTIONS: SwitchSection[] = [
  {
    title: '功能配置 - 工资模式',
    switches: [
      { key: 'salary_piece', label: '计件工资' },
      { key: 'salary_monthly', label: '月薪' },
      { key: 'salary_daily', label: '日薪' },
    ],
  },
  {
    title: '功能配置 - 工资增强',
    switches: [
      {
        key: 'salary_role_diff',
        label: '同岗不同薪',
        needs: { key: 'salary_piece', note: '需先启用计件工资' },
      },
      {
        key: 'full_attendance_enabled',
        label: '满勤天数',
        note: '开启后按自填天数N折算日薪并判断满勤（填 1～31 正整数）；N=应上班天数，多出的自然日是休班不扣；只有请假才扣；满勤奖可填0；未开启用自然月',
        needs: { key: 'salary_monthly', note: '需先启用月薪' },
      },
    ],
  },
  {
    title: '功能配置 - 可选模块',
    switches: [
      { key: 'attendance_enabled', label: '考勤打卡' },
      { key: 'borrowing_enabled', label: '借支管理' },
      { key: 'account_period', label: '账期管理' },
      { key: 'equipment_enabled', label: '设备管理' },
      { key: 'progress_board', label: '进度看板' },
      { key: 'ticket_print', label: '工票打印' },
      { key: 'bom_enabled', label: '配方' },
      { key: 'batch_enabled', label: '批次追溯', note: '启用生产批次与全链路追溯' },
    ],
  },
  {
    title: '功能配置 - 品质相关',
    switches: [
      { key: 'quality_enabled', label: '品质区分' },
      { key: 'rework_enabled', label: '退回品再加工' },
    ],
  },
  {
    title: '功能配置 - 业务拓展',
    switches: [
      { key: 'supplier_enabled', label: '供应商管理', note: '启用供应商/货款管理功能' },
      { key: 'profile_enhanced', label: '档案增强', note: '启用技能标签/互评/履历功能' },
      { key: 'inventory_multi_warehouse', label: '多仓库', note: '启用多仓库/多厂区管理' },
    ],
  },
]
