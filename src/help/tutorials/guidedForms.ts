/*
 * Decides what a tutorial step offers in a live session: a short form, or a regular page to open.
 * `sectionOf` joins the session's role and the step to a key and looks in `FORMS`, then in
 * `HAND_OFFS`, and at last asks `pageStepOf`. A form describes its fields as data, and its `send`
 * turns the typed texts into a request. The write options pass through `send` unchanged to the
 * service call.
 */
import { tutorialApi } from '@/core/api/tutorials'
import { readTyped } from '@/core/format/typedNumber'
import { warehouseTypeLabel } from '@/core/format/warehouseType'
import type { TextKind } from '@/core/format/textLengths'
import type { WriteOptions } from '@/core/http/client'
import type { PriceMode } from '@/core/model/products/products'
import type { TutorialSession } from '@/core/model/tutorials'
import type { SalaryType } from '@/core/model/user'
import { useUserStore } from '@/core/stores/user'
import { pageStepOf } from './stepTexts'

/**
 * `Typed` has one text for each of these names, so a form can't use a name twice. The meaning
 * depends on the form: `mode` is a way of recording work in one and a way of pricing in another.
 */
type FieldName = 'mode' | 'name' | 'unit' | 'price' | 'template' | 'type' | 'quantity'
/** The texts in a form's fields. */
export type Typed = Record<FieldName, string>

/** A field of a tutorial's form. These forms save the same records as the regular pages. */
export interface GuidedField {
  name: FieldName
  label: string
  placeholder?: string
  textKind?: TextKind
  /**
   * The text stays a string while it is typed. `send` converts it with `readTyped`.
   */
  number?: boolean
  /**
   * Set only for the price of a personal product, which may be filled in later.
   */
  optional?: boolean
  /**
   * With options the user picks a `value`, and that value is what `send` receives. The presets of
   * such fields are values too, not labels.
   */
  options?: { value: string; label: string; hint?: string }[]
  /** Initial text. */
  preset?: string
}

interface GuidedForm {
  heading: string
  line: string
  button: string
  fields: GuidedField[]
  /**
   * Gets the texts of all fields, also those the form doesn't have, so it should read only its
   * own. It must reject if nothing was saved. Only the supplier's delivery needs the session.
   */
  send: (typed: Typed, options: WriteOptions, session: TutorialSession) => Promise<unknown>
}

const name = (label: string, placeholder: string): GuidedField => ({
  name: 'name',
  label,
  placeholder,
  textKind: 'title',
})
/**
 * The preset is real content and is sent if the user leaves it, while the placeholder is only an
 * example. They can differ: one form suggests 件 but starts with 个.
 */
const unit = (placeholder: string, preset: string): GuidedField => ({
  name: 'unit',
  label: '单位',
  placeholder,
  preset,
  textKind: 'word',
})
/**
 * The "0" that some forms pass as a placeholder isn't a preset, so the field starts without a
 * price.
 */
const price = (label: string, placeholder: string): GuidedField => ({
  name: 'price',
  label,
  placeholder,
  number: true,
})

/**
 * The keys are the role, one space and the step's key, as built in `sectionOf`. The role is part
 * of the key, so a form is offered to that role alone.
 */
const FORMS: Record<string, GuidedForm> = {
  'freelancer pick-work-mode': {
    heading: '现在选择你的记工方式',
    line: '保存后，个人记工页面会按这个方式展示。',
    button: '确认并保存',
    fields: [
      {
        name: 'mode',
        label: '记工方式',
        preset: 'piece',
        options: [
          { value: 'piece', label: '按件记工', hint: '适合按完成数量计算' },
          { value: 'daily', label: '按天记工', hint: '适合按出勤天数记录' },
          { value: 'hourly', label: '按小时记工', hint: '适合按工作时长记录' },
          { value: 'monthly', label: '按月记工', hint: '适合固定月薪记录' },
        ],
      },
    ],
    // The store changes only after the service has accepted the choice. If the request fails, the
    // error leaves this method first and the old pay type stays.
    async send({ mode }, options) {
      const body = { salary_type: mode as SalaryType }
      await tutorialApi.saveWorkMode(body, options)
      // The home page uses this at once.
      useUserStore().setUserInfo(body)
    },
  },
  'freelancer create-personal-product': {
    heading: '添加你的第一个产品',
    line: '产品名称、规格和单位会保存到你的个人记录中，之后记工时可以直接选择。',
    button: '确认并添加',
    fields: [
      name('产品名称', '例如：安装服务'),
      unit('例如：件', '个'),
      { ...price('默认单价', '0'), optional: true },
    ],
    // The form doesn't ask how the work is counted; a product made here is always priced by
    // quantity.
    send: ({ name, unit, price }, options) =>
      tutorialApi.savePersonalProduct(
        { product_name: name, unit, price: readTyped(price), piece_rate_type: 'quantity' },
        options,
      ),
  },
  'boss create-product': {
    heading: '添加第一个产品',
    line: '这个产品会保存到当前工厂，确认后可在正式业务中继续使用。',
    button: '确认并添加',
    fields: [
      name('产品名称', '例如：塑料盒'),
      unit('例如：个', '个'),
      {
        name: 'mode',
        label: '计价方式',
        preset: 'per_piece',
        options: [
          { value: 'per_piece', label: '按件' },
          { value: 'per_weight', label: '按重量' },
        ],
      },
      price('默认单价', '0'),
    ],
    // `mode` holds one of the two option values above, which is why the cast to `PriceMode` holds.
    send: ({ name, unit, mode, price }, options) =>
      tutorialApi.saveFactoryProduct(
        { name, unit, price_mode: mode as PriceMode, unit_price: readTyped(price) },
        options,
      ),
  },
  'boss build-product-template': {
    heading: '建立产品和配方模板',
    line: '选择一个接近实际业务的模板。确认后会在当前工厂建立产品和基础料清单，保存成功后才能完成这一步。',
    button: '确认建立模板',
    fields: [
      {
        name: 'template',
        label: '选择行业模板',
        preset: 'general',
        options: [
          { value: 'general', label: '通用工厂' },
          { value: 'furniture', label: '家具工厂' },
          { value: 'clothing', label: '服装工厂' },
          { value: 'metal', label: '五金工厂' },
        ],
      },
    ],
    send: ({ template }, options) => tutorialApi.applyTutorialTemplate(template, options),
  },
  'boss generate-employee-invite': {
    heading: '邀请员工加入工厂',
    line: '点击后由服务端生成邀请码。员工需要在自己的账号中输入这个码，才能加入当前工厂。',
    button: '生成邀请码',
    fields: [],
    // The code can stand in `data` or at the top of the response. Without one the step fails,
    // although the request succeeded, because the user would have nothing to pass on. The caller
    // gets the same `{ code }` in both cases.
    async send(_, options) {
      const response = await tutorialApi.generateTutorialInvite(options)
      const code = response?.data?.code || response?.code
      if (!code) throw new Error('服务端未返回邀请码')
      return { code }
    },
  },
  'boss create-warehouse': {
    heading: '建立一个仓库',
    line: '仓库用于后续记录材料和库存。保存成功后才会进入下一步。',
    button: '确认建立仓库',
    fields: [
      name('仓库名称', '例如：原材料仓'),
      {
        name: 'type',
        label: '仓库类型',
        preset: 'raw_material',
        options: ['raw_material', 'finished_product', 'general'].map((value) => ({
          value,
          label: warehouseTypeLabel(value),
        })),
      },
    ],
    send: ({ name, type }, options) => tutorialApi.saveTutorialWarehouse({ name, type }, options),
  },
  'worker submit-work-record': {
    heading: '提交第一次报工',
    line: '这条记录会保存到当前工厂，请填写本次真实完成的数量。',
    button: '确认并提交',
    fields: [
      name('产品或工作名称', '例如：塑料盒'),
      { name: 'quantity', label: '完成数量', placeholder: '例如：10', number: true },
      unit('例如：个', '个'),
    ],
    send: ({ name, quantity, unit }, options) =>
      tutorialApi.submitTutorialWorkRecord(
        { product_name: name, quantity: readTyped(quantity), unit },
        options,
      ),
  },
  'supplier record-delivery': {
    heading: '记录第一次送货',
    line: '这条记录会进入当前合作关系的货款记录，请填写真实送货内容。',
    button: '确认并记录',
    fields: [
      name('货物名称', '例如：纸箱'),
      { name: 'quantity', label: '数量', placeholder: '例如：100', number: true },
      unit('例如：箱', '箱'),
      price('单价', '例如：2.5'),
    ],
    // The relation comes from the session's scope and not from the form, so the delivery is
    // recorded for the partner whose tutorial is running. The form describes one kind of goods,
    // sent as a list with a single item.
    send: ({ name, quantity, unit, price }, options, { id, scope_id }) =>
      tutorialApi.recordTutorialDelivery(
        {
          tutorial_session_id: id,
          relation_id: scope_id,
          items: [{ product_name: name, quantity: readTyped(quantity), unit, unit_price: readTyped(price) }],
        },
        options,
      ),
  },
}

/** A step that is done on a regular page and confirmed afterwards. */
interface HandOff {
  /**
   * Nothing is sent from here: the user saves on the regular page, comes back and confirms.
   */
  heading: string
  line: string
  note: string
  open: string
  route: string
}

/**
 * Steps whose instructions are more exact than the general ones built in `sectionOf`. The keys
 * have the same form as in `FORMS`, which is searched first.
 */
const HAND_OFFS: Record<string, HandOff> = {
  'freelancer open-personal-record': {
    heading: '开始记录第一笔工作',
    line: '打开个人记工页面，填写实际数量或工时。',
    note: '提交一笔真实记录后回到这里点击“确认我已完成”，服务端会检查记录是否已经保存。',
    open: '打开个人记工',
    route: '/records',
  },
  'boss configure-product-structure': {
    heading: '添加材料和产品结构',
    line: '配方就是产品需要的材料清单。请打开正式页面填写材料、规格、单位和用量。',
    note: '保存真实配方后回到这里确认，服务端会检查材料明细是否已经保存。',
    open: '打开配方',
    route: '/factory/bom',
  },
  'boss assign-product-workflow': {
    heading: '把产品分配给班组',
    line: '把产品分配给岗位或班组，员工才能按正确范围报工。',
    note: '打开正式页面完成分配，回到这里确认；员工后续只能看到已分配的产品。',
    open: '打开班组设置',
    route: '/factory/staff/groups',
  },
}

/**
 * Returns the form or regular page for a step. Empty if the step only needs to be read, and for practice
 * sessions, which save no real data.
 */
export function sectionOf(step: string, session?: TutorialSession): { form?: GuidedForm; handOff?: HandOff } {
  // A missing session gives an empty result as well.
  if (session?.mode !== 'live') return {}
  const place = `${session.role} ${step}`
  if (Object.hasOwn(FORMS, place)) return { form: FORMS[place] }
  if (Object.hasOwn(HAND_OFFS, place)) return { handOff: HAND_OFFS[place] }
  // Reached by steps without an entry above, such as the boss's `configure-organization`. The
  // texts are renamed to fit a hand-off, and the label becomes part of the button: 库存管理 gives
  // 打开库存管理.
  const pageStep = pageStepOf(step, session.role)
  if (!pageStep) return {}
  const { title, description, entryLabel, route } = pageStep
  return {
    handOff: {
      heading: title,
      line: description,
      note: '先打开正式页面完成操作，回到这里点击确认。服务端会检查当前工厂的真实数据，不能只点按钮跳过。',
      open: `打开${entryLabel}`,
      route,
    },
  }
}
