/*
 * Stores labour contracts and their signatures, and lists those that are about to expire. No row
 * is rewritten when a contract runs out: the lists derive its status from the end date on each
 * read, and filter only after that. Signatures are rows of their own that refer to a contract by
 * id, so they are joined when one contract is read and removed when it is deleted.
 */
import type {
  ContractSignature,
  ContractStatus,
  ExpiringContract,
  LabourContract,
  NewContract,
} from '../../../../src/core/model/people/contracts'
import type { Api, ApiRequest } from '../../../api'
import { addDays, daysUntil, now, today } from '../../../clock'
import type { StoredForm, Row, AllFields } from '../../../database'
import { requestedDay, mentions, text, allowedWord } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged, resource } from '../../../resource'
import { ownRow, ownRows } from '../base/shared'
import { steps } from '../base/steps'
import { memberOf } from '../base/members'

/**
 * Adds both kinds to the database's type map, so that calls such as ownRows(request, 'contract')
 * know the fields of their rows.
 */
declare module '../../../database' {
  interface Kinds {
    contract: StoredForm<NewContract & Omit<Listed, 'id' | 'created_at'>, Contract>
    contract_signature: StoredForm<Omit<ContractSignature, 'id'>, Signature>
  }
}

type Listed = Omit<LabourContract, 'signatures'>

/**
 * The worker's name and phone are copied from the member when a contract is checked, so lists and
 * the keyword search don't look him up.
 */
type Contract = {
  worker_id: number
  worker_name: string
  worker_phone: string | null
  contract_type: string
  start_date: string
  /** Empty for an open-ended contract. */
  end_date: string
  status: ContractStatus
  remark: string
  /**
   * Filled in by the terminate step, not by the check.
   */
  terminated_at?: string
}

type Signature = {
  contract_id: number
  sign_type: ContractSignature['sign_type']
  image_url: string
  signed_at: string
}

const EXPIRING_DAYS = 30

/** Shows an active contract as expired after its last day. */
const withCurrentStatus = (row: Row<Contract>): Row<Contract> =>
  row.status === 'active' && row.end_date && row.end_date < today() ? { ...row, status: 'expired' } : row

function listContracts(request: ApiRequest) {
  const { status = 'all', keyword, page } = request.query
  // The status is derived before filtering, so an overdue contract is found under 'expired' and
  // not under 'active'. An empty status means the same as 'all'.
  const rows = ownRows(request, 'contract')
    .map(withCurrentStatus)
    .filter((row) => status === 'all' || !status || row.status === status)
    .filter((row) => mentions(keyword, row.worker_name, row.worker_phone))
  return { ...paged(rows.reverse(), request.query, 20), page: Number(page) || 1 }
}

/**
 * Contracts that are over have become 'expired' by the time of the filter, and open-ended ones
 * have no end date, so the list runs from today to 30 days ahead, the earliest end first.
 */
function listExpiring(request: ApiRequest) {
  const list = ownRows(request, 'contract')
    .map(withCurrentStatus)
    .filter(
      ({ status, end_date }) =>
        status === 'active' && end_date && end_date <= addDays(today(), EXPIRING_DAYS),
    )
    .sort((one, other) => one.end_date.localeCompare(other.end_date))
    .map((row): AllFields<Omit<ExpiringContract, 'signatures'>> => ({
      ...row,
      days_remaining: daysUntil(row.end_date),
    }))
  return { list, total: list.length }
}

/**
 * In characters of the whole data URL. Base64 takes 4 characters for 3 bytes, so this allows an
 * image of about 1.1 MB.
 */
const LARGEST_IMAGE = 1_500_000

/** Accepts only bitmap images, because browsers could execute other files. */
function requestedImage(value: unknown) {
  const image = typeof value === 'string' ? value : ''
  // The pattern covers the text from start to end, so a web address or another type such as
  // svg+xml is refused.
  if (!/^data:image\/(png|jpeg|webp);base64,[A-Za-z0-9+/]+=*$/.test(image)) refuse('请上传签名图片')
  return image.length <= LARGEST_IMAGE ? image : refuse('签名图片过大，请重新拍照')
}

/**
 * Each call adds a row, so signing again keeps the earlier signature. Any type other than
 * 'fingerprint' is stored as 'signature'.
 */
function sign(request: ApiRequest) {
  return request.db.insert('contract_signature', {
    factory_id: request.factoryId,
    contract_id: ownRow(request, 'contract', request.id).id,
    sign_type: request.body.sign_type === 'fingerprint' ? 'fingerprint' : 'signature',
    image_url: requestedImage(request.body.image_url),
    signed_at: now(),
  })
}

/** Endpoints for labour contracts and their signatures. */
export function addContractRoutes(api: Api) {
  api.get('/factory/contracts', listContracts)
  api.get('/factory/contracts/expiring', listExpiring)
  api.get('/factory/contracts/:id', (request): AllFields<LabourContract> => {
    const contract = ownRow(request, 'contract', request.id)
    return {
      ...withCurrentStatus(contract),
      signatures: ownRows(request, 'contract_signature', { contract_id: contract.id }),
    }
  })
  api.post('/factory/contracts/:id/signature', sign)
  steps(api, '/factory/contracts', 'contract', {
    terminate: {
      method: 'put',
      from: ['active'],
      to: 'terminated',
      take: () => ({ terminated_at: now() }),
    },
  })
  resource(api, '/factory/contracts', 'contract', {
    view: () => withCurrentStatus,
    check(fields, request): Contract {
      const worker = memberOf(request, fields.worker_id || refuse('请选择员工'))
      const contract_type = text(fields.contract_type) || refuse('请选择合同类型')
      const start_date = requestedDay(fields.start_date, '') || refuse('请选择开始日期')
      // Unlike the start, an empty end is accepted and makes the contract open-ended.
      const end_date = requestedDay(fields.end_date, '')
      // Equal dates pass, which allows a contract for a single day.
      if (end_date && end_date < start_date) refuse('结束日期不能早于开始日期')
      return {
        worker_id: worker.id,
        contract_type,
        status: allowedWord(fields.status, 'active', 'expired', 'terminated'),
        start_date,
        end_date,
        remark: text(fields.remark),
        worker_name: worker.nickname,
        worker_phone: worker.phone,
      }
    },
    // Without this, the signatures would stay behind with the id of a deleted contract.
    beforeDelete(row, request) {
      for (const { id } of ownRows(request, 'contract_signature', { contract_id: row.id }))
        request.db.remove('contract_signature', id)
    },
  })
}
