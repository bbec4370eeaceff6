import type { VNodeChild } from 'vue'

/** One column of a table: what it is called, and how it shows a row. */
export interface DataTableColumn<Row extends object = Record<string, unknown>> {
  /** The field that is shown; it also names the column's slot. */
  key: string
  label: string
  /** Its head is only read out: to the eye the cells say enough. */
  unseenLabel?: boolean
  /** In pixels or letters ("5em"). Where room is short, the column is only as wide as what it says. */
  width?: string
  /** Figures stand one under the other. */
  align?: 'end'
  sortable?: boolean
  /** It goes where a window has no room for all; the higher, the sooner. */
  spare?: 1 | 2
  render?: (cell: TableCell<Row>) => VNodeChild
  /** What the column says of a row, where that is not the field itself. */
  text?: (row: Row) => string | number | null | undefined
  /** Where it stands in a row on a phone (`PagedTable`); without a place it stands in the table only. */
  card?: 'title' | 'more' | 'detail' | 'end'
  /** What it says there, without its head beside it: "成本价 ¥5.20". */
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

/** In pixels, in usual print. */
const [LETTER, SIGN] = [14, 8.76]
/** Measured in signs, a column grows with the print that is really seen. */
export function widthOf({ width }: { width?: string }) {
  const size = Number.parseFloat(width ?? '')
  if (!size) return width
  return `${((width!.endsWith('em') ? size * LETTER : size) / SIGN).toFixed(1)}ch`
}

/** What a column says of a row, as text; nothing where there is nothing to say. */
export function cellText<Row extends object>({ key, text }: DataTableColumn<Row>, row: Row): string {
  return String((text ? text(row) : (row as Record<string, unknown>)[key]) ?? '')
}

/** The page numbers to choose from; undefined stands for those left out. */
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
