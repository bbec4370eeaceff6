/**
 * Draws short texts as QR codes (ISO/IEC 18004, model 2): bytes in UTF-8, error correction level M, versions 1 to 10.
 */

/** What each version holds: codewords in all, blocks they are cut into, and each block's share of error correction. */
const VERSIONS = [
  { codewords: 26, blocks: 1, correction: 10 },
  { codewords: 44, blocks: 1, correction: 16 },
  { codewords: 70, blocks: 1, correction: 26 },
  { codewords: 100, blocks: 2, correction: 18 },
  { codewords: 134, blocks: 2, correction: 24 },
  { codewords: 172, blocks: 4, correction: 16 },
  { codewords: 196, blocks: 4, correction: 18 },
  { codewords: 242, blocks: 4, correction: 22 },
  { codewords: 292, blocks: 5, correction: 22 },
  { codewords: 346, blocks: 5, correction: 26 },
]

/** Where alignment patterns lie, in both directions. */
const ALIGNMENTS = [
  [],
  [6, 18],
  [6, 22],
  [6, 26],
  [6, 30],
  [6, 34],
  [6, 22, 38],
  [6, 24, 42],
  [6, 26, 46],
  [6, 28, 50],
]

const MASKS: ((row: number, column: number) => boolean)[] = [
  (i, j) => (i + j) % 2 === 0,
  (i) => i % 2 === 0,
  (_, j) => j % 3 === 0,
  (i, j) => (i + j) % 3 === 0,
  (i, j) => (Math.floor(i / 2) + Math.floor(j / 3)) % 2 === 0,
  (i, j) => ((i * j) % 2) + ((i * j) % 3) === 0,
  (i, j) => (((i * j) % 2) + ((i * j) % 3)) % 2 === 0,
  (i, j) => (((i + j) % 2) + ((i * j) % 3)) % 2 === 0,
]

/** Powers of two in the field that the error correction reckons in, twice over: logarithms add up without a remainder. */
const POWERS: number[] = []
const LOGARITHMS: number[] = []
for (let power = 0, value = 1; power < 255; power++) {
  POWERS[power] = POWERS[power + 255] = value
  LOGARITHMS[value] = power
  value = value < 128 ? value * 2 : (value * 2) ^ 0x11d
}
const times = (a: number, b: number) => (a && b ? POWERS[LOGARITHMS[a]! + LOGARITHMS[b]!]! : 0)

function correctionOf(data: number[], length: number): number[] {
  let generator = [1]
  for (let root = 0; root < length; root++)
    generator = [...generator, 0].map(
      (factor, index) => factor ^ times(generator[index - 1] ?? 0, POWERS[root]!),
    )
  const rest = [...data, ...Array<number>(length).fill(0)]
  for (let at = 0; at < data.length; at++) {
    const lead = rest[at]!
    generator.forEach((factor, index) => (rest[at + index]! ^= times(factor, lead)))
  }
  return rest.slice(data.length)
}

/** A check code for a few bits, appended to them. */
function withCheck(value: number, bits: number, generator: number): number {
  let rest = value << bits
  for (let bit = 31 - Math.clz32(rest); bit >= bits; bit--)
    if (rest & (1 << bit)) rest ^= generator << (bit - bits)
  return (value << bits) | rest
}

const dataLength = ({ codewords, blocks, correction }: (typeof VERSIONS)[number]) =>
  codewords - blocks * correction

function smallestVersion(bytes: number, least: number): number {
  const version = VERSIONS.findIndex((held, index) => {
    const head = index < 9 ? 12 : 20
    return index + 1 >= least && head + 8 * bytes <= 8 * dataLength(held)
  })
  if (version < 0) throw new Error(`内容过长，超出本实现支持的版本 1~10（${bytes} 字节）`)
  return version + 1
}

function codewordsOf(bytes: Uint8Array, version: number): number[] {
  const held = VERSIONS[version - 1]!
  const length = dataLength(held)
  const binary = (value: number, digits: number) => value.toString(2).padStart(digits, '0')
  const text = [...bytes].map((byte) => binary(byte, 8)).join('')
  const bits = `0100${binary(bytes.length, version < 10 ? 8 : 16)}${text}0000`.slice(0, 8 * length)
  const data = bits.match(/.{1,8}/g)!.map((byte) => parseInt(byte.padEnd(8, '0'), 2))
  for (let pad = 0; data.length < length; pad++) data.push(pad % 2 ? 0x11 : 0xec)

  // The last blocks take what doesn't divide evenly.
  const short = Math.floor(length / held.blocks)
  const longer = length % held.blocks
  const blocks = Array.from({ length: held.blocks }, (_, block) =>
    data.splice(0, short + (block >= held.blocks - longer ? 1 : 0)),
  )
  const woven = (columns: number[][]) =>
    Array.from({ length: Math.max(...columns.map((column) => column.length)) }, (_, at) =>
      columns.flatMap((column) => column[at] ?? []),
    ).flat()
  const corrections = blocks.map((block) => correctionOf(block, held.correction))
  return [...woven(blocks), ...woven(corrections)]
}

/** Rows from the top; what no pattern has taken yet is undefined. */
type Modules = (boolean | undefined)[][]

/** Squares around a centre, dark and light by their distance from it, as far as they lie inside the symbol. */
function drawRings(modules: Modules, row: number, column: number, dark: boolean[]) {
  const reach = dark.length - 1
  for (let down = -reach; down <= reach; down++)
    for (let right = -reach; right <= reach; right++) {
      const line = modules[row + down]
      if (line && column + right >= 0 && column + right < line.length)
        line[column + right] = dark[Math.max(Math.abs(down), Math.abs(right))]
    }
}

function drawPatterns(modules: Modules, version: number) {
  const end = modules.length - 1
  for (const [row, column] of [
    [3, 3],
    [3, end - 3],
    [end - 3, 3],
  ] as const)
    drawRings(modules, row, column, [true, true, false, true, false])

  const centres = ALIGNMENTS[version - 1]!
  for (const row of centres)
    for (const column of centres)
      if (modules[row]![column] === undefined) drawRings(modules, row, column, [true, false, true])

  for (let at = 8; at <= end - 8; at++) modules[6]![at] = modules[at]![6] = at % 2 === 0
  modules[end - 7]![8] = true
}

/** Tells mask and, for larger symbols, version: each twice, with a check code. */
function drawFormat(modules: Modules, version: number, mask: number) {
  const size = modules.length
  const format = withCheck(mask, 10, 0x537) ^ 0x5412
  for (let bit = 0; bit < 15; bit++) {
    const dark = ((format >> bit) & 1) === 1
    if (bit < 8) {
      modules[bit < 6 ? bit : bit + 1]![8] = dark
      modules[8]![size - 1 - bit] = dark
    } else {
      modules[8]![bit === 8 ? 7 : 14 - bit] = dark
      modules[size - 15 + bit]![8] = dark
    }
  }
  if (version < 7) return
  const told = withCheck(version, 12, 0x1f25)
  for (let bit = 0; bit < 18; bit++) {
    const [along, across] = [Math.floor(bit / 3), size - 11 + (bit % 3)]
    modules[along]![across] = modules[across]![along] = ((told >> bit) & 1) === 1
  }
}

/** Fills what the patterns left free, in pairs of columns from the right, up and down in turn. */
function drawData(modules: Modules, codewords: number[], mask: number) {
  const size = modules.length
  const inverts = MASKS[mask]!
  let bit = 0
  let upward = true
  for (let right = size - 1; right > 0; right -= 2) {
    // The column of the timing pattern holds no data.
    if (right === 6) right--
    for (let step = 0; step < size; step++) {
      const row = upward ? size - 1 - step : step
      for (const column of [right, right - 1]) {
        if (modules[row]![column] !== undefined) continue
        const dark = (((codewords[bit >> 3] ?? 0) >> (7 - (bit & 7))) & 1) === 1
        modules[row]![column] = dark !== inverts(row, column)
        bit++
      }
    }
    upward = !upward
  }
}

/** How hard a symbol is to read: long runs, blocks, what looks like a corner, and one colour outweighing the other. */
function penaltyOf(modules: Modules): number {
  const size = modules.length
  const rows = modules.map((row) => row.map((dark) => (dark ? '1' : '0')).join(''))
  const columns = rows.map((_, column) => rows.map((row) => row[column]).join(''))
  let penalty = 0
  for (const line of [...rows, ...columns]) {
    for (const run of line.match(/0{5,}|1{5,}/g) ?? []) penalty += run.length - 2
    penalty += 40 * (`0000${line}0000`.match(/(?=000010111010000)/g)?.length ?? 0)
  }
  for (let row = 1; row < size; row++)
    for (let column = 1; column < size; column++) {
      const square = rows[row - 1]!.slice(column - 1, column + 1) + rows[row]!.slice(column - 1, column + 1)
      if (square === '0000' || square === '1111') penalty += 3
    }
  const percentDark = (rows.join('').replace(/0/g, '').length / size ** 2) * 100
  return penalty + 10 * Math.floor(Math.abs(percentDark - 50) / 5)
}

/** The modules of a text's code, rows from the top, true for dark ones. */
function encode(text: string, minVersion: number): boolean[][] {
  const bytes = new TextEncoder().encode(text)
  const version = smallestVersion(bytes.length, minVersion)
  const codewords = codewordsOf(bytes, version)
  const size = 4 * version + 17
  const symbols = MASKS.map((_, mask) => {
    const modules: Modules = Array.from({ length: size }, () => Array<undefined>(size).fill(undefined))
    drawPatterns(modules, version)
    drawFormat(modules, version, mask)
    drawData(modules, codewords, mask)
    return { modules: modules as boolean[][], penalty: penaltyOf(modules) }
  })
  return symbols.reduce((best, other) => (other.penalty < best.penalty ? other : best)).modules
}

interface QrOptions {
  /** Units of the drawing for each module. */
  scale?: number
  /** Width of the light margin in modules. */
  quietZone?: number
  minVersion?: number
}

/** The dark modules as path data, to be laid over a white square whose side is `dim`. */
export function qrSvgPath(text: string, { scale, quietZone: quiet = 4, minVersion = 1 }: QrOptions = {}) {
  const unit = scale || 4
  const modules = encode(text, minVersion)
  const size = modules.length
  const squares = modules.flatMap((row, down) =>
    row.flatMap((dark, right) =>
      dark ? `M${(right + quiet) * unit} ${(down + quiet) * unit}h${unit}v${unit}h-${unit}z` : [],
    ),
  )
  return { d: squares.join(''), dim: (size + 2 * quiet) * unit, size, scale: unit, quiet }
}
