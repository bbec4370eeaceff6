export type ContractStatus = 'active' | 'expired' | 'terminated'

export interface ContractSignature {
  id: number
  sign_type: 'signature' | 'fingerprint'
  image_url: string
  signed_at: string
}

/** A labour contract between the factory and a worker. */
export interface LabourContract {
  id: number
  worker_id: number
  worker_name?: string
  worker_phone?: string | null
  contract_type: string
  start_date: string
  /** Empty for a contract without an end. */
  end_date?: string | null
  status: ContractStatus
  remark?: string | null
  created_at?: string
  /** Lists of contracts don't include them. */
  signatures?: ContractSignature[]
}

export interface ExpiringContract extends LabourContract {
  days_remaining: number
}

export type NewContract = Pick<LabourContract, 'contract_type' | 'start_date' | 'end_date' | 'remark'> & {
  worker_id: number | null
}
