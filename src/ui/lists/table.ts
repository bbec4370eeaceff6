import type { VNodeChild } from 'vue'

/** One column of a table: its title, and how it shows a row. */
export interface DataTableColumn<Row extends object = Record<string, unknown>> {
  /** The field that is shown; also the name of the column's slot. */
  key: string
  label: string
  /** The title is only for screen readers, because the cells are clear without it. */
  unseenLabel?: boolean
  /** In pixels or characters ("5em"). */
  width?: string
  /** `end` aligns figures to the right. */
  align?: 'end'
  sortable?: boolean
  /** Hidden if the window is too narrow for all columns; the higher, the earlier. */
  spare?: 1 | 2
  render?: (cell: TableCell<Row>) => VNodeChild
  /** The text for a row, if that is not the field itself. */
  text?: (row: Row) => string | number | null | undefined
  /** Its place in a row on a phone (`PagedTable`); without one, it is only in the table. */
  card?: 'title' | 'more' | 'detail' | 'end'
  /** Its text on a phone, where no title is next to it: "成本价 ¥5.20". */
  cardText?: (row: Row) => string | number | null | undefined
}

export interface TableCell<Row extends object> {
  row: Row
  column: DataTableColumn<Row>
  index: number
}

export interface TableSort {
  key: string
  order: 'asc' | 'desc'
}

/** Width of a Chinese character and of a digit, in pixels at the default text size. */
const [LETTER, SIGN] = [14, 8.76]
/** A column's width in `ch`, so that it grows with the text size. */
export function widthOf({ width }: { width?: string }) {
  const size = Number.parseFloat(width ?? '')
  if (!size) return width
  return `${((width!.endsWith('em') ? size * LETTER : size) / SIGN).toFixed(1)}ch`
}

/** A column's text for a row; empty if there is none. */
export function cellText<Row extends object>({ key, text }: DataTableColumn<Row>, row: Row): string {
  return String((text ? text(row) : (row as Record<string, unknown>)[key]) ?? '')
}

/** The page numbers to offer; undefined stands for a gap. */
export function pageWindow(page: number, pages: number): (number | undefined)[] {
  const numbers = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at)
  if (pages <= 7) return numbers(1, pages)
  return [
    1,
    ...(page > 3 ? [undefined] : []),
    ...numbers(Math.max(2, page - 1), Math.min(pages - 1, page + 1)),
    ...(page < pages - 2 ? [undefined] : []),
    pages,
  ]
}
