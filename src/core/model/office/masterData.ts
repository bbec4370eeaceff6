export type ImportType = 'product' | 'customer' | 'supplier'

/** Rows to import, and what to do with those that exist already. */
export interface ImportBatch {
  type: ImportType
  rows: unknown[]
  duplicateStrategy: 'reject' | 'skip' | 'update'
}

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

export type ImportCounts = Partial<Record<'create' | 'update' | 'skip' | 'error', number>>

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
