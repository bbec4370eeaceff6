const units: Record<string, string> = { year: '年', month: '月', day: '日', hour: '时', minute: '分' }

export const withUnit = (type: string, option: { text?: number | string }) => ({
  ...option,
  text: `${option.text}${units[type]}`,
})

/** Wheel and arrow keys turn a column as a finger does. */
export function turnColumn({ target }: Event, by: number) {
  const column = (target as Element).closest('.van-picker-column')
  const options = [...(column?.querySelectorAll<HTMLElement>('.van-picker-column__item') ?? [])]
  const next = options[options.findIndex(({ className }) => className.includes('--selected')) + by]
  next?.click()
  next?.focus({ preventScroll: true })
}
