/**
 * Chooses a greeting by the hour, from the first row whose end is later, so the ends must ascend.
 */
const PARTS_OF_DAY = [
  [6, '夜深了'],
  [9, '早上好'],
  [12, '上午好'],
  [14, '中午好'],
  [18, '下午好'],
] as const

/**
 * Ends are exclusive: 9 gives "上午好", and 18 or later matches no row and gives "晚上好".
 */
export const greetingAt = (hour: number) => PARTS_OF_DAY.find(([end]) => hour < end)?.[1] ?? '晚上好'
