export type ImportType = 'product' | 'customer' | 'supplier'

/** Rows to import, and what to do with those that exist already. */
export interface ImportBatch {
  type: ImportType
  rows: unknown[]
  duplicateStrategy: 'reject' | 'skip' | 'update'
}

/** The columns that an import of this type can contain. */
export interface ImportTemplate {
  type: string
  label: string
  fields: { field: string; required?: boolean }[]
}

export interface ImportError {
  row: number
  message: string
  fields?: Record<string, unknown>
}

/** The number of rows by what happens to them. */
export type ImportCounts = Partial<Record<'create' | 'update' | 'skip' | 'error', number>>

/** What an import would do with each row, and the errors that prevent it. */
export interface ImportPreview {
  counts: ImportCounts
  errors?: ImportError[]
  rows?: { row: number; action: string; errors?: string[] }[]
  canApply?: boolean
}

export interface AppliedImport {
  batchId?: string
  batch_id?: string
  counts?: ImportCounts
}

export interface ImportRun {
  batchId: string
  dataType: string
  status: string
  rowCounts?: ImportCounts
  createdAt: string
}
