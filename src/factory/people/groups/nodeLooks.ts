import {
  Building2,
  ChartColumn,
  ClipboardList,
  DoorOpen,
  Factory,
  Folder,
  Hammer,
  HardHat,
  type LucideIcon,
  Package,
  Palette,
  Settings,
  Toolbox,
  TrendingUp,
  Wallet,
  Wrench,
} from '@lucide/vue'
import type { OrgNode } from '@/core/model/people/staff'

interface NodeIcon {
  /** The stored value: an emoji, which other clients may show directly. */
  icon: string
  name: string
  component: LucideIcon
}

/** Icons to choose from for a workshop or team. */
export const iconOptions: NodeIcon[] = [
  { icon: '\u{1F4C1}', name: '文件夹', component: Folder },
  { icon: '\u{1F3ED}', name: '工厂', component: Factory },
  { icon: '\u{1F468}\u{200D}\u{1F3ED}', name: '工人', component: HardHat },
  { icon: '\u{1F527}', name: '工具', component: Wrench },
  { icon: '\u{2699}\u{FE0F}', name: '设置', component: Settings },
  { icon: '\u{1F4CA}', name: '统计', component: ChartColumn },
  { icon: '\u{1F4CB}', name: '清单', component: ClipboardList },
  { icon: '\u{1F4B0}', name: '工资', component: Wallet },
  { icon: '\u{1F6AA}', name: '出口', component: DoorOpen },
  { icon: '\u{1F3A8}', name: '设计', component: Palette },
  { icon: '\u{1F4C8}', name: '趋势', component: TrendingUp },
  { icon: '\u{1F3E2}', name: '办公楼', component: Building2 },
  { icon: '\u{1F528}', name: '锤子', component: Hammer },
  { icon: '\u{1F4E6}', name: '箱子', component: Package },
  { icon: '\u{1F6E0}\u{FE0F}', name: '工具箱', component: Toolbox },
]

/** Colours to choose from: the stored code and its label. */
export const colorOptions = [
  { color: 'c-blue', name: '蓝色' },
  { color: 'c-green', name: '绿色' },
  { color: 'c-orange', name: '橙色' },
  { color: 'c-purple', name: '紫色' },
  { color: 'c-red', name: '红色' },
  { color: 'c-teal', name: '青绿色' },
  { color: 'c-pink', name: '粉色' },
]

/** Icon and colour of new workshops and teams. */
export const NEW_LOOK = { icon: iconOptions[0]!.icon, icon_color: colorOptions[0]!.color }

/** The icon for a stored emoji; a folder if it is unknown. */
export const iconOf = ({ icon }: Pick<OrgNode, 'icon'>) =>
  (iconOptions.find((option) => option.icon === icon) ?? iconOptions[0]!).component

const isKnown = (color?: string) => colorOptions.some((option) => option.color === color)
/** The CSS colour for a stored colour code; blue if it is unknown. */
export const colorOf = ({ icon_color: color }: Pick<OrgNode, 'icon_color'>) =>
  `var(--${(isKnown(color) ? color! : NEW_LOOK.icon_color).slice(2)})`
