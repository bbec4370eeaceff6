import { encode } from 'uqr'

const MAX_VERSION = 10
const MAX_BYTES = 213

interface QrOptions {
  /** Units of the drawing for each module. */
  scale?: number
  /** Width of the light margin in modules. */
  quietZone?: number
  minVersion?: number
}

/**
 * Draws a text as a QR code. Returns the path data `d` of its dark modules, and the side `dim` of the white
 * square behind them. Throws if the text is longer than 213 bytes, because a larger code can't be scanned
 * from a small label.
 */
export function qrSvgPath(text: string, { scale, quietZone: quiet = 4, minVersion = 1 }: QrOptions = {}) {
  const bytes = new TextEncoder().encode(text)
  if (bytes.length > MAX_BYTES)
    throw new Error(`内容过长，超出本实现支持的版本 1~${MAX_VERSION}（${bytes.length} 字节）`)
  const unit = scale || 4
  const { data, size } = encode([...bytes], { ecc: 'M', minVersion, maxVersion: MAX_VERSION, border: 0 })
  const squares = data.flatMap((row, down) =>
    row.flatMap((dark, right) =>
      dark ? `M${(right + quiet) * unit} ${(down + quiet) * unit}h${unit}v${unit}h-${unit}z` : [],
    ),
  )
  return { d: squares.join(''), dim: (size + 2 * quiet) * unit, size, scale: unit, quiet }
}
