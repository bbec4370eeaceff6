import { qrSvgPath } from '@/ui/figures/qrCode'
import { scanContentFor } from './scanContent'

/** A product or a work order that gets a printed label. */
export interface QrLabelItem {
  kind: 'product' | 'dispatch'
  id: number | string
  title?: string
  subtitle?: string
}

export interface QrLabel extends QrLabelItem {
  /** Text in the QR code. If it is too long for one, this is an error message and `path` is empty. */
  text: string
  /** SVG path of the dark squares, for a view box of `dim` × `dim`. */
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

/** Returns a function that draws a label. Equal QR codes are drawn only once. */
export function labelDrawer() {
  const codes = new Map<string, ReturnType<typeof codeOf>>()
  return (item: QrLabelItem): QrLabel => {
    const text = scanContentFor(item.kind, item.id)
    const code = codes.get(text) ?? codeOf(text)
    codes.set(text, code)
    return { ...item, ...code }
  }
}
