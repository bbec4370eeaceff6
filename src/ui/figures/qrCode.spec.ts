/*
 * Draws texts as QR codes, paints the path into an image and reads it back with an independent
 * decoder, so the tests cover the drawn path and not just the encoder's output. The limits of
 * length are counted in UTF-8 bytes, not in characters.
 */
import jsQR from 'jsqr'
import { expect, it } from 'vitest'
import { qrSvgPath } from './qrCode'

/** The text that a scanner reads from the drawn code, and the code's size. */
function scan(text: string, minVersion?: number) {
  const scale = 3
  const { d, dim, size } = qrSvgPath(text, { scale, minVersion })
  // Four bytes for each pixel, all 255: an opaque white square, margin included.
  const pixels = new Uint8ClampedArray(dim * dim * 4).fill(255)
  // Each "M" starts the square of one dark module at its top left corner, `scale` pixels wide and
  // high.
  for (const [, x, y] of d.matchAll(/M(\d+) (\d+)/g))
    for (let down = 0; down < scale; down++) {
      const at = ((Number(y) + down) * dim + Number(x)) * 4
      // Stops before the fourth byte, so that the pixel turns black but stays opaque.
      for (let right = 0; right < scale; right++) pixels.fill(0, at + 4 * right, at + 4 * right + 3)
    }
  return { read: jsQR(pixels, dim, dim)?.data, size }
}

// "扫" takes three bytes, so 71 of them are exactly the 213 that are allowed.
it.each([
  ['a label', 'TLX:P:123', 21],
  ['the most that the smallest holds', 'a'.repeat(14), 21],
  ['one byte more', 'a'.repeat(15), 25],
  ['an address', 'https://kelvra.example/register?invite_code=ABCD2345', 33],
  ['Chinese, three bytes each', '扫'.repeat(71), 57],
  ['the most of all', 'z'.repeat(213), 57],
])('draws a code from which a scanner reads %s', (_, text, size) =>
  expect(scan(text)).toEqual({ read: text, size }),
)

it('draws readable codes of all ten versions', () => {
  for (let version = 1; version <= 10; version++)
    expect(scan('TLX:W:42', version)).toEqual({ read: 'TLX:W:42', size: 4 * version + 17 })
})

// 72 × 3 = 216 bytes, three more than allowed.
it('throws if the text is too long for any version', () => {
  expect(() => qrSvgPath('扫'.repeat(72))).toThrow('内容过长，超出本实现支持的版本 1~10（216 字节）')
})
