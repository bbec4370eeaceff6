/*
 * Lists, creates, ends and signs labour contracts. The three writes go through the outbox under
 * `contracts.*` action names, and the reads use the HTTP client directly. The types narrow what a
 * caller may send to a few fields of the full contract or signature.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type { ContractSignature, ContractStatus, ExpiringContract, LabourContract } from '../model/people/contracts'
import { outbox } from '../outbox/outbox'
import type { Id, PageAsked } from './types'

interface ContractQuery extends PageAsked {
  status?: ContractStatus
  keyword?: string
}
/**
 * `worker_id` is declared apart from the picked fields so that it accepts null; it still has to be
 * present.
 */
type NewContract = Pick<LabourContract, 'contract_type' | 'start_date' | 'end_date' | 'remark'> & {
  worker_id: number | null
}

/** Labour contracts, and who signed them. */
export const contractApi = {
  list: (query: ContractQuery) =>
    http.get<ListReply<LabourContract>>('/factory/contracts', { params: query }),
  expiring: (query: object = {}) =>
    http.get<ListReply<ExpiringContract>>('/factory/contracts/expiring', { params: query }),
  detail: (id: Id) => http.get<LabourContract>(path`/factory/contracts/${id}`),
  create: (contract: NewContract, options?: WriteOptions) =>
    outbox.post<LabourContract>('contracts.create', '/factory/contracts', contract, options),
  // The body is an empty object, because the address already says which contract ends.
  terminate: (id: Id, options?: WriteOptions) =>
    outbox.put<LabourContract>('contracts.terminate', path`/factory/contracts/${id}/terminate`, {}, options),
  sign: (id: Id, signature: Pick<ContractSignature, 'sign_type' | 'image_url'>, options?: WriteOptions) =>
    outbox.post('contracts.sign', path`/factory/contracts/${id}/signature`, signature, options),
}
