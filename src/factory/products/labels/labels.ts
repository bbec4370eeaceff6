import { qrSvgPath } from '@/ui/figures/qrCode'
import { scanContentFor } from './scanContent'

/** Something that gets a printed label: a product or a work order. */
export interface QrLabelItem {
  kind: 'product' | 'dispatch'
  id: number | string
  title?: string
  subtitle?: string
}

export interface QrLabel extends QrLabelItem {
  /** What a scanner reads. */
  text: string
  /** The code's dark squares in a white one whose side is `dim`. */
  path: string
  dim: number
}

function codeOf(text: string) {
  try {
    const { d: path, dim } = qrSvgPath(text)
    return { text, path, dim }
  } catch {
    return { text: '内容过长无法生成', path: '', dim: 1 }
  }
}

/** Draws labels, each code once, however often its label is printed. */
export function labelDrawer() {
  const codes = new Map<string, ReturnType<typeof codeOf>>()
  return (item: QrLabelItem): QrLabel => {
    const text = scanContentFor(item.kind, item.id)
    const code = codes.get(text) ?? codeOf(text)
    codes.set(text, code)
    return { ...item, ...code }
  }
}
