/*
 * Draws one person's wages of a month as an A4 page and returns the PDF's bytes. Totals, extras
 * and deductions come from `wagesOf`, the single lines of work from `linesPaid`; lines that belong
 * together are merged into one row. The layout runs from top to bottom: all writing starts at the
 * document's `y` and moves it on, so the order of calls is the order on paper. Lines are summed in
 * fen and divided by 100 only for display.
 */
import { createRequire } from 'node:module'
import type PDFDocument from 'pdfkit'
import type { Account } from '../../../accounts'
import { formatPrice } from '../../../../src/core/format/money'
import { daysOfMonth, now } from '../../../clock'
import { sum, roundQuantity } from '../../../fields'
import { type Books, groupBy } from '../base/shared'
import { paidForText, type PayKind, type PayLine } from './lines'
import { linesPaid, wagesOf } from './statements'

/**
 * For loading the PDF library with the first payslip. `import()` would fail in a built application, whose
 * module runner has closed by then.
 */
const require = createRequire(import.meta.url)
/**
 * The fonts built into PDF have no Chinese characters, so one has to be embedded.
 */
const FONT = '@fontsource/noto-sans-sc/files/noto-sans-sc-chinese-simplified-400-normal.woff'

/**
 * Margin on all sides, in points. A4 is about 595 wide, which leaves 595 − 2 × 56 = 483 for the
 * text.
 */
const LEFT = 56
const WIDTH = 483
const GREY = '#667085'
const money = (yuan: number) => {
  // The sign goes before the currency sign, and only digits before the decimal point are grouped:
  // -1234.5 becomes -¥1,234.50.
  const text = Math.abs(yuan)
    .toFixed(2)
    .replace(/\B(?=(\d{3})+\.)/g, ',')
  return `${yuan < 0 ? '-' : ''}¥${text}`
}

const ONLY_TOTAL = '这张旧工资单只留下了总额，没有明细。'

/**
 * The detail comes last because it is optional, but it is printed in the middle column.
 */
type Line = [label: string, amount: string, detail?: string]

/** Writes horizontal rules, rows of three columns, and headed sections. */
function writerOn(doc: InstanceType<typeof PDFDocument>) {
  const rule = () => {
    doc
      .moveTo(LEFT, doc.y)
      .lineTo(LEFT + WIDTH, doc.y)
      .lineWidth(0.5)
      .strokeColor('#d0d5dd')
      .stroke()
    doc.y += 8
  }
  function row([label, amount, detail = '']: Line, size = 11) {
    // Must come before `top` is read, as a new page resets `y`.
    if (doc.y > doc.page.height - 2 * LEFT) doc.addPage()
    const top = doc.y
    doc.fontSize(size)
    // Each text moves `y` to its own end, so all three columns start at the saved `top`, and the
    // longest one decides where the next row begins.
    const ends = [
      () => doc.fillColor('#101828').text(label, LEFT, top, { width: 200 }),
      () => doc.fillColor(GREY).text(detail, LEFT + 210, top, { width: 150 }),
      () => doc.fillColor('#101828').text(amount, LEFT + 360, top, { width: WIDTH - 360, align: 'right' }),
    ].map((write) => write().y)
    doc.y = Math.max(...ends) + 4
  }
  function section(heading: string, lines: Line[]) {
    if (!lines.length) return
    doc.y += 10
    // `LEFT` is needed because the row before leaves the position in its last column.
    doc.fontSize(10).fillColor(GREY).text(heading, LEFT)
    doc.y += 4
    for (const line of lines) row(line)
  }
  return { rule, row, section }
}

/** The period that a salary covers: one month, even if a raise splits it, or a number of days. */
function partOfMonth(salaries: PayLine[], month: string) {
  // A line without `from` counts from the first of the month. Days are counted, not lines, so 1–15
  // and 16–30 April are one month, while 16–30 alone are 15 days.
  const all = daysOfMonth(month)
  const paid = all.filter((day) =>
    salaries.some(({ from = all[0]!, day: last }) => from <= day && day <= last),
  )
  return paid.length === all.length ? '1 个月' : `${paid.length} 天`
}

const REJECTED: Record<string, string | undefined> = { defective: '次品', returned: '退回品' }
/**
 * A line without a quantity counts as one.
 */
const quantityIn = (lines: PayLine[]) => roundQuantity(sum(lines, ({ quantity = 1 }) => quantity))
/** Price of one unit of the reported quantity. */
const priceOf = ({ price }: PayLine) => (price?.unit_price ?? 0) * (price?.weight_factor || 1)

/** Quantities and prices, with rejected output separately, so that the worker can verify the amount. */
function piecesText(lines: PayLine[], unit: string) {
  // Output of the same quality and price becomes one part. With several parts, their total comes
  // first: 29 good and 3 defective pieces start with 共 32.
  const alike = groupBy(lines, (line) => `${REJECTED[line.price?.quality ?? ''] ?? ''} ${priceOf(line)}`)
  const parts = [...alike.values()].map((rows) => {
    const [name, price] = [REJECTED[rows[0]!.price?.quality ?? ''], priceOf(rows[0]!)]
    const quantity = `${quantityIn(rows)} ${unit}`
    // Shows the amount instead of a price, because rejected output may be paid only in part or not
    // at all.
    if (name) return `${name} ${quantity}，计 ${money(sum(rows, ({ fen }) => fen) / 100)}`
    return price ? `${quantity} × ${formatPrice(price)}` : quantity
  })
  return [...(parts.length > 1 ? [`共 ${quantityIn(lines)} ${unit}`] : []), ...parts].join('\n')
}

/** A PDF of one person's wages of a month. */
export async function payslip(books: Books, person: Account, month: string): Promise<ArrayBuffer> {
  const Document = require('pdfkit') as typeof PDFDocument
  const pay = wagesOf(books, month, person.id)(person)
  const factory = books.db.get('factory', books.factoryId)?.name ?? ''
  const [year, number] = month.split('-')
  const title = `${year}年${Number(number)}月工资条`
  const doc = new Document({ size: 'A4', margin: LEFT, info: { Title: `${title} ${person.nickname}` } })
  const chunks: Buffer[] = []
  doc.on('data', (chunk: Buffer) => chunks.push(chunk))
  // Listeners have to be in place before `doc.end()`, which finishes the output.
  const written = new Promise((resolve) => doc.on('end', resolve))
  doc.font(require.resolve(FONT))

  const { rule, row, section } = writerOn(doc)
  doc.fontSize(10).fillColor(GREY).text(factory, LEFT, LEFT)
  doc.fontSize(20).fillColor('#101828').text(title, LEFT)
  doc.y += 6
  const days = pay.work_days ? `　出勤 ${pay.work_days} 天` : ''
  doc.fontSize(11).text(person.nickname + days, LEFT)
  doc.y += 10
  rule()

  const isWhole = !('only_total' in pay && pay.only_total)
  if (!isWhole) doc.fontSize(11).fillColor(GREY).text(ONLY_TOTAL, LEFT)
  // Without details there are no lines, so both sections of work are left out; the totals below
  // come from `pay` and still appear.
  const paid = isWhole ? linesPaid(books, person)(month) : []
  /** One row per product or kind of pay, with its quantity. */
  const summed = (kinds: PayKind[], unitOf: (line: PayLine) => string) => {
    const lines = paid.filter(({ kind }) => kinds.includes(kind))
    // The key joins name and unit with a line break and is split again for the row.
    return [...groupBy(lines, (line) => `${line.name}\n${unitOf(line)}`)].map(([key, rows]): Line => {
      const [name, unit] = key.split('\n')
      const amount = money(sum(rows, ({ fen }) => fen) / 100)
      // A raise splits a salary into several lines, which are shown as one row with the period
      // they cover.
      if (rows[0]!.kind === 'month') return [paidForText(rows), amount, partOfMonth(rows, month)]
      return [name!, amount, piecesText(rows, unit!)]
    })
  }
  section(
    '计件工资',
    summed(['piece'], ({ unit = '' }) => unit),
  )
  section(
    '固定工资',
    summed(['day', 'hours', 'month'], () => '天'),
  )
  section(
    '其他收入',
    pay.extras.map(({ description, amount }) => [description, money(amount)]),
  )
  const deductions = [
    { description: '借支扣款', amount: pay.borrow_deduct },
    { description: '考勤罚款', amount: pay.attendance_fine },
  ].filter(({ amount }) => amount)
  // Deductions are stored as positive amounts and shown as negative ones.
  section(
    '扣款',
    [...deductions, ...pay.overpaid_items].map(({ description, amount }) => [description, money(-amount)]),
  )
  doc.y += 8
  rule()
  row(['应发合计', money(pay.total_amount)])
  row(['实发', money(pay.net_amount)], 15)
  // The total already includes salary for days still to come; without it, the rest is what has
  // been earned so far.
  if (pay.salary_ahead) row(['这个月还没过完，到今天挣到', money(pay.total_amount - pay.salary_ahead)])
  if (pay.advance_carried) row(['借支未扣完，转入下月', money(pay.advance_carried)])
  if (pay.overpaid_carried) row(['多发未扣完，转入下月', money(pay.overpaid_carried)])
  doc.y += 12
  doc
    .fontSize(9)
    .fillColor(GREY)
    .text(`打印时间 ${now().slice(0, 16)}`, LEFT)
  doc.end()
  await written
  // A Buffer can be a section of a larger shared memory block. The copy has a block of its own,
  // with exactly the bytes of the PDF.
  return new Uint8Array(Buffer.concat(chunks)).buffer
}
