/*
 * Checks that editing a row through a form changes what was typed and keeps the rest. `FORMS`
 * holds an edit for each form, and a search of the sources verifies that no file with such a form
 * is left out. The forms run without markup and send their requests through the HTTP client to a
 * test service. One test has the service empty whatever the form doesn't send, another loses the
 * response and then undoes the edit. They share the service and the variables `emptied`, `sent`
 * and `losesResponses`, so these must be set before a form is submitted.
 */
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import type { Fields } from '../service/database'
import { without } from '../service/fields'
import { demoPassword } from '../service/settings'
import { createTestService } from '../service/testService'
import { isReason } from './core/edits'
import { readJson } from './core/http/readJson'
import { connectClient } from './core/http/client'
import { forgetOutbox } from './core/outbox/outbox'
import { CUSTOMERS, SUPPLIERS } from './factory/trade/partners/partnerKinds'

/**
 * A form that edits rows, with a change to make in it. In this test, the service empties the fields that an
 * edit doesn't send, so that a missing field is noticed.
 */
interface EditForm {
  /**
   * Path below `src`, without the leading './'. Its first folder also decides which account signs
   * in.
   */
  file: string
  /** The composable that makes the form, or the form's name in its component. */
  form: string
  /** The property of the composable's result that holds the form; by default, the result is the form. */
  part?: string
  /**
   * Given to the component's `setup`. A composable gets a function that returns an empty list
   * instead.
   */
  props?: object
  /** URL of the rows. The row with the most values is edited. */
  rows: string
  /** Values that the demo data lacks. They are stored in the row first. */
  given?: Fields
  /**
   * Narrows the rows to those that suit the edit. Without it, any row will do.
   */
  choose?: (row: Fields) => boolean
  /**
   * Assigned to the form's fields as they would be entered, so amounts are strings: '9.5' is typed
   * where 9.5 is stored.
   */
  typed: object
  /** The changed fields of the row, if their names or formats differ from those in the form. */
  stored?: object
  /** Fields of the row that this edit must leave out, and that the service keeps. */
  others?: string[]
}

/**
 * These lists are used as `others`: the form must not send the fields, and the service isn't told
 * to empty them.
 */
const PAY = ['salary_type', 'monthly_salary', 'daily_salary', 'hourly_rate']
const ofTeam = ['parent_id', 'icon', 'icon_color', 'leader_id', 'default_role_id']
const ofProduct = ['status', 'wage_mode', 'default_warehouse_id']
const note = { typed: { remark: '旧' } }
const name = { typed: { name: '小韦' } }

/**
 * The typed '175.5' as the record then shows it: 17550 cents, all of them unpaid, because the
 * chosen record has nothing paid.
 */
const TOTAL = { amount: 175.5, amount_cents: 17550, unpaid_cents: 17550 }

const FORMS: EditForm[] = [
  {
    file: 'personal/ledgers/memo/useMemoForm.ts',
    form: 'useMemoForm',
    rows: '/memos',
    typed: { content: '手套' },
    others: ['is_done'],
  },
  {
    file: 'personal/ledgers/borrowing/useBorrowingForm.ts',
    form: 'useBorrowingForm',
    rows: '/borrowing',
    typed: { counterparty: '老陈' },
  },
  {
    file: 'personal/ledgers/categories/BookkeepingCategories.vue',
    form: 'form',
    rows: '/bookkeeping/categories',
    typed: { icon: '🧤', color: 'red' },
  },
  {
    file: 'personal/records/places/usePlaceForm.ts',
    form: 'usePlaceForm',
    rows: '/independent/places',
    typed: { contact: '陈工' },
  },
  {
    file: 'personal/records/products/useProductForm.ts',
    form: 'useProductForm',
    rows: '/independent/products',
    typed: { name: '扣件', price: '9.5' },
    stored: { product_name: '扣件', unit_price: 9.5 },
  },
  {
    file: 'personal/records/ledger/RecordEditPopup.vue',
    form: 'edit',
    rows: '/independent/records',
    choose: ({ paid_cents, settlement_mode }) => !paid_cents && settlement_mode === 'daily',
    typed: { note: '夜里', amount: '175.5', edit_reason: '补上' },
    stored: { note: '夜里', edit_reason: '补上', input_mode: 'direct', ...TOTAL },
  },
  {
    file: 'personal/hub/mine/useSalarySettings.ts',
    form: 'useSalarySettings',
    part: 'salary',
    rows: '/independent/profile',
    typed: { salary_type: 'daily', daily_salary: '310' },
    stored: { salary_type: 'daily', daily_salary: 310 },
    others: [
      'monthly_salary',
      'hourly_rate',
      'full_attendance_enabled',
      'full_attendance_days',
      'full_attendance_bonus',
    ],
  },
  {
    file: 'factory/products/catalogue/useProductEdit.ts',
    form: 'useProductEdit',
    rows: '/factory/products',
    typed: { specification: 'M8' },
    others: ofProduct,
  },
  {
    file: 'factory/products/bom/BomManage.vue',
    form: 'form',
    rows: '/bom/templates',
    typed: { description: '试做' },
    others: ['status'],
  },
  {
    file: 'factory/stock/warehouse/useMaterialForm.ts',
    form: 'useMaterialForm',
    part: 'form',
    rows: '/factory/materials',
    typed: { category: '管材' },
  },
  {
    file: 'factory/stock/multi-warehouse/MultiWarehouse.vue',
    form: 'edit',
    rows: '/factory/multi-warehouse/list',
    typed: { address: '二楼' },
  },
  { file: 'factory/stock/equipment/Equipment.vue', form: 'form', rows: '/factory/equipment', ...note },
  ...[
    { of: CUSTOMERS, rows: '/factory/customers' },
    { of: SUPPLIERS, rows: '/factory/suppliers' },
  ].map(({ of, rows }) => ({
    file: 'factory/trade/partners/PartnerSheet.vue',
    form: 'form',
    props: { of },
    rows,
    ...note,
    others: ['status'],
  })),
  {
    file: 'factory/books/cash/accounts/useAccountForms.ts',
    form: 'useAccountForm',
    rows: '/bookkeeping/accounts',
    typed: { balance: '999.00' },
    stored: { initial_balance: 999, current_balance: 999 },
  },
  {
    file: 'factory/books/cash/records/BookkeepingSheets.vue',
    form: 'form',
    props: { entries: [], accounts: [], categories: [] },
    rows: '/bookkeeping/transactions',
    typed: { note: '补记' },
  },
  {
    file: 'factory/books/cash/budgets/BookkeepingBudgets.vue',
    form: 'form',
    rows: '/bookkeeping/budgets',
    typed: { amount: '90000' },
    stored: { amount: 90000 },
  },
  {
    file: 'factory/people/employees/useStaffEditing.ts',
    form: 'useStaffEditing',
    rows: '/factory/staff',
    // The row needs a daily wage. `daily_salary` isn't among `others`, so it is emptied unless the
    // form sends it, and in a row without a wage that loss would go unnoticed.
    choose: ({ factory_role, daily_salary }) => factory_role === 'worker' && Boolean(daily_salary),
    ...name,
    others: ['phone', 'factory_role', 'salary_type', 'hourly_rate'],
  },
  {
    file: 'factory/people/managers/useManagerForm.ts',
    form: 'useManagerForm',
    rows: '/factory/staff/managers',
    ...name,
    others: PAY,
  },
  {
    file: 'factory/people/roles/useRoleForm.ts',
    form: 'useRoleForm',
    rows: '/factory/roles',
    given: { tarvik_permissions: ['ask'] },
    typed: { description: '试' },
  },
  ...['useRenaming', 'useNodeSettings'].map((form) => ({
    file: 'factory/people/groups/useNodeForms.ts',
    form,
    rows: '/factory/groups',
    typed: { name: form },
    others: form === 'useRenaming' ? ofTeam : ['leader_id'],
  })),
  {
    file: 'factory/office/settings/ProfileForm.vue',
    form: 'form',
    rows: '/factory/settings',
    typed: { phone: '0755', contactPerson: '陈工' },
    stored: { phone: '0755', contact_person: '陈工' },
  },
  {
    file: 'factory/office/settings/AllowanceRules.vue',
    form: 'form',
    props: { saveConfig: async () => true, setsPay: true },
    rows: '/factory/allowances',
    typed: { amount: '9' },
    stored: { amount: 9 },
  },
]

/**
 * Without `eager`, each value is a function that imports its file, so listing the names runs none
 * of them.
 */
const files = import.meta.glob<Record<string, unknown>>('./{personal,factory}/**/*.{ts,vue}')

it('knows every form that edits something', () => {
  const editing = Object.keys(files).filter((file) => {
    const source = readFileSync(`src/${file}`, 'utf8')
    // A form counts as editing if its file calls `useFormSheet({` and has an indented line that
    // starts with `change:`, `change(` or `async change(`. One written differently isn't found.
    return source.includes('useFormSheet({') && /^\s+(async )?change[:(]/m.test(source)
  })
  // The set is needed because entries can share a file: `PartnerSheet.vue` is listed for customers
  // and for suppliers.
  expect(editing.sort()).toEqual([...new Set(FORMS.map(({ file }) => `./${file}`))].sort())
})

const PEOPLE = { personal: '13800000001', factory: '13800000002' }
const service = createTestService()
afterAll(() => {
  // The pages may still send requests.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  service.close()
})

/**
 * The client gets a function that reads this variable, so another sign-in takes effect without
 * connecting again.
 */
let token = ''
async function signIn(who: keyof typeof PEOPLE) {
  const account = { id: PEOPLE[who], password: demoPassword() }
  token = (await service.request('POST', '/independent/login-by-id', account)).data.token
}
const ask = async (method: string, path: string, body?: Fields) =>
  (await service.request(method, path, body, { authorization: `Bearer ${token}` })).data

/** Names of fields in the request, if they differ from those in the row. */
const WRITTEN_AS: Record<string, string> = {
  unit_price: 'price',
  group_id: 'groupId',
  contact_person: 'contactPerson',
  factory_role: 'role',
}
/**
 * The fields of the latest PUT, recorded while `emptied` is set. The first test looks here for
 * fields that should have been left out.
 */
let sent: Fields = {}
/** Undefined while the service handles edits as usual. */
let emptied: Fields | undefined = {}
let losesResponses = false
/**
 * Prepares null for each field of the row except `others`, under both names it can have:
 * `unit_price` gives `unit_price: null` and `price: null`.
 */
function willReplace(row: Fields, others: string[] = []) {
  const names = Object.keys(row).filter((name) => !others.includes(name))
  emptied = Object.fromEntries(
    names.flatMap((name) => [name, WRITTEN_AS[name] ?? name]).map((name) => [name, null]),
  )
}
function replacing(body: string) {
  if (!emptied) return body
  // Without `expected_snapshot`, the check for conflicts takes no part in this edit.
  sent = without(JSON.parse(body) as Fields, 'expected_snapshot')
  // What the form sent comes last and wins. If the row has `phone` and `remark` and the form sends
  // just `remark`, the service receives `phone: null`.
  return JSON.stringify({ ...emptied, ...sent })
}

beforeAll(() => {
  connectClient({ session: { token: () => token, expire: () => undefined }, notify: () => undefined })
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    const body = init.method === 'PUT' ? replacing(String(init.body)) : init.body
    const response = await service.fetch(new Request(new URL(address, 'http://localhost'), { ...init, body }))
    // Thrown after the service has handled the request, so the edit is stored although the client
    // sees a network failure. Browsers report one as a `TypeError` too.
    if (losesResponses) throw new TypeError('Failed to fetch')
    return response
  })
})

interface Form {
  open: (row: object) => void
  fields: object
  submit: () => Promise<string>
}

/** Runs the composable, or the setup of the component, without drawing anything. */
async function formIn({ file, form, part, props = {} }: EditForm): Promise<Form> {
  const module = await files[`./${file}`]!()
  let made: unknown
  // The form is made inside a component under a router, because Vue's lifecycle hooks and the
  // router's composables need a current component.
  const page = {
    setup() {
      // A composable's file without a default export gives `Object(undefined)`, an empty object,
      // so `setup` is undefined and the named export is called instead.
      const { setup } = Object(module.default) as { setup?: (...given: object[]) => Record<string, unknown> }
      made = setup
        ? setup(props, { expose() {}, emit() {} })[form]
        : (module[form] as (rows: () => []) => unknown)(() => [])
      return () => null
    },
  }
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: page }] })
  // Awaited before mounting, so that `RouterView` renders the page at once and `made` is set when
  // `mount` returns.
  await router.push('/')
  const app = createApp(RouterView).use(router)
  app.mount(document.createElement('div'))
  // Unmounted even if the test fails, so that this form's watchers don't go on during the next
  // test.
  onTestFinished(() => app.unmount())
  return (part ? (made as Record<string, unknown>)[part] : made) as Form
}

async function rowsOf({ rows }: EditForm): Promise<Fields[]> {
  const response = await ask('GET', rows)
  // The services wrap their rows differently. `flat` turns a list into its items and a single
  // object, such as the salary settings, into a list of one.
  const list = [response.list ?? response.managers ?? response.salary_settings ?? response].flat()
  return readJson(JSON.stringify(list)) as Fields[]
}
/**
 * Zero and false count as values; null and empty strings don't, since emptying them would show
 * nothing.
 */
const valuesIn = (row: Fields) => Object.values(row).filter((value) => value !== null && value !== '').length

/** The fields of a form without the reason for the edit, which is needed each time. */
const withoutReason = (fields: object) =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => !isReason(name)))

/**
 * The first item fills the `%s` in the test names. The file alone wouldn't do, as
 * `useNodeForms.ts` holds two forms.
 */
const named = FORMS.map((edited) => [`${edited.file} ${edited.form}`, edited] as const)
it.each(named)('%s keeps what it doesn’t change', async (_, edited) => {
  await signIn(edited.file.startsWith('personal') ? 'personal' : 'factory')
  const rows = (await rowsOf(edited)).filter(edited.choose ?? (() => true))
  // The fullest row has the most values that a form could lose.
  const fullest = rows.sort((one, other) => valuesIn(other) - valuesIn(one))[0]!
  const row = { ...fullest, ...edited.given }
  // Stored before the form opens. `row` has the same values added by hand, because it also serves
  // as the expected result.
  if (edited.given) await ask('PUT', `${edited.rows}/${row.id}`, edited.given)
  willReplace(row, edited.others)
  const form = await formIn(edited)
  form.open(row)
  // A copy, since the next line changes the form's fields in place.
  const former = { ...form.fields }
  Object.assign(form.fields, edited.typed)
  expect(await form.submit()).toBe('saved')
  // The service wasn't told to empty these fields, so the comparison below couldn't tell whether
  // the form sent them. The request itself is checked instead.
  expect(edited.others?.filter((name) => (WRITTEN_AS[name] ?? name) in sent) ?? []).toEqual([])
  const after = (await rowsOf(edited)).find(({ id }) => id === row.id)
  const wanted = { ...row, ...(edited.stored ?? edited.typed) }
  // The edit may change `updated_at`, so it is blanked on both sides.
  expect({ ...after, updated_at: '' }).toEqual({ ...wanted, updated_at: '' })

  // Changed back with the check for conflicts.
  emptied = undefined
  form.open(after!)
  // The former values overwrite the typed ones, except for the reason: it has to be given again,
  // so the typed one stays.
  Object.assign(form.fields, edited.typed, withoutReason(former))
  expect(await form.submit()).toBe('saved')
})

it.each(named)('%s can undo an edit whose response was lost', async (_, edited) => {
  await signIn(edited.file.startsWith('personal') ? 'personal' : 'factory')
  // An edit kept after the lost response must not carry over to the next form.
  onTestFinished(forgetOutbox)
  emptied = undefined
  const row = (await rowsOf(edited)).find(edited.choose ?? (() => true))!
  const form = await formIn(edited)
  form.open(row)
  const former = { ...form.fields }
  Object.assign(form.fields, edited.typed)
  losesResponses = true
  // The flag covers just this submission. The requests after it, such as the one that undoes the
  // edit, get their responses.
  const result = await form.submit()
  losesResponses = false
  if (result === 'kept') {
    form.open(row)
    // `row` still has the old values, so typed values that appear here come from the kept edit.
    // They may arrive after `open` returns, hence the wait.
    await vi.waitFor(() => expect(form.fields).toMatchObject(withoutReason(edited.typed)))
  }
  Object.assign(form.fields, edited.typed, withoutReason(former))
  expect(await form.submit()).toBe('saved')
  // Reads the row from the service again, so that the undoing is checked there and not in the
  // form's own state.
  form.open((await rowsOf(edited)).find(({ id }) => id === row.id)!)
  expect(form.fields).toEqual(former)
})

// Each case has the end of its title, what is typed and what must be stored: false becomes 0, and
// '300' becomes 300.
it.each([
  [
    'without the rule',
    { full_attendance_enabled: false },
    { salary_type: 'monthly', full_attendance_enabled: 0 },
  ],
  ['by the day', { salary_type: 'daily', daily_salary: '300' }, { salary_type: 'daily', daily_salary: 300 }],
  ['by the piece', { salary_type: 'piece' }, { salary_type: 'piece' }],
])('a monthly wage with a full-attendance rule can be changed to one %s', async (_, typed, stored) => {
  const edited = FORMS.find(({ form }) => form === 'useSalarySettings')!
  await signIn('personal')
  const monthly = { salary_type: 'monthly', monthly_salary: 6000 }
  const rule = { full_attendance_enabled: 1, full_attendance_days: 26, full_attendance_bonus: 200 }
  // Sets the starting point anew for each case, because the case before has changed the same
  // settings.
  const settings = await ask('PUT', '/independent/salary-settings', { ...monthly, ...rule })
  // An empty row gives an empty `emptied`: nothing is set to null, but `expected_snapshot` is
  // still taken out. Without this call, the undefined left by the tests above would apply.
  willReplace({})
  const form = await formIn(edited)
  form.open(settings)
  Object.assign(form.fields, typed)
  expect(await form.submit()).toBe('saved')
  expect((await rowsOf(edited))[0]).toMatchObject(stored)
})
