import { type FunctionalComponent, h } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { salaryRateApi } from '@/core/api/factory/pay'
import { customerApi, supplierApi } from '@/core/api/factory/trade'
import { readList } from '@/core/http/readList'
import { WAREHOUSE_TYPES, warehouseTypeLabel } from '@/core/format/warehouseType'
import type { FactoryProduct } from '@/core/model/products/products'
import type { StaffMember } from '@/core/model/people/staff'
import type { Material, WarehouseInfo } from '@/core/model/stock/stock'
import type { TradePartner } from '@/core/model/trade/trade'
import type { SalaryTier } from '@/core/model/pay/wages'
import { useFactoryStore } from '@/core/stores/factory'
import FactoryField from './FactoryField.vue'
import type {
  FactoryFieldEvents,
  FactoryFieldProps,
  FactoryFieldSlots,
  FactoryKind,
  Pickable,
} from './factoryChoices'

/**
 * Fields that choose one of the factory's people, products and other things, or create a missing one:
 *
 *     <ProductField v-model="form.fields.product_id" @pick="(product) => (form.fields.unit = product?.unit ?? '')" />
 *     <WarehouseField v-model="form.fields.warehouse_id" label="出库仓库" :none="{ title: '自动按库存仓' }" />
 *
 * Properties (`FactoryFieldProps`) replace the default texts and rows. A page with such a field in a sheet
 * calls `useFactoryChoices(ProductField.kind)`, so that the list is already loaded if the connection is lost
 * later.
 */
const fieldOf = <Row extends Pickable>(kind: FactoryKind<Row>) => {
  const field: FunctionalComponent<FactoryFieldProps<Row>, FactoryFieldEvents<Row>, FactoryFieldSlots> = (
    props,
    { slots },
  ) => h(FactoryField as unknown as FunctionalComponent, { ...props, of: kind } as object, slots)
  field.inheritAttrs = false
  return Object.assign(field, { kind })
}

const joinFacts = (...facts: unknown[]) => facts.filter(Boolean).join(' · ')
const isInUse = ({ status }: { status?: unknown }) =>
  status == null || ['active', '1', 'true'].includes(String(status))

const PHONE = { label: '电话', placeholder: '选填', digits: true }
const UNIT = { label: '单位', placeholder: '如 千克 / 个 / 张', textKind: 'word' as const }
/** Chooses a staff member by id, or adds one. People who have resigned aren't offered. */
export const PersonField = fieldOf<StaffMember>({
  noun: '员工',
  load: () => useFactoryStore().fetchStaff(),
  shows: ['staff'],
  detail: ({ phone, group_name }) => joinFacts(phone, group_name || '未分组'),
  words: ({ permanent_id, id }) => permanent_id ?? String(id),
  search: '搜索姓名、手机号或工号',
  isOffered: ({ status }) => status !== 'resigned',
  creation: {
    rights: ['staff.add', 'member_mgmt'],
    extraFields: { phone: PHONE },
    send: factoryApi.addStaff,
  },
})

const tierNamed = (tier: SalaryTier) => ({ ...tier, name: tier.tier_name })
/** Chooses a wage tier by id, or creates one. */
export const TierField = fieldOf<ReturnType<typeof tierNamed>>({
  noun: '工资等级',
  load: async () => readList<SalaryTier>(await salaryRateApi.getTiers({})).map(tierNamed),
  shows: ['salary'],
  detail: () => '',
  search: '搜索工资等级',
  isOffered: isInUse,
  creation: {
    rights: ['salary.rate.manage'],
    placeholder: '如 初级工/中级工/高级工',
    textKind: 'word',
    texts: {
      name: '等级名称',
      missing: '请输入档位名称',
      action: '创建',
      done: '档位已创建',
      failed: '档位创建失败',
    },
    send: async ({ name }, options) =>
      tierNamed(await salaryRateApi.createTier({ tier_name: name }, options)),
  },
})

/** Chooses a product by id, or creates one. */
export const ProductField = fieldOf<FactoryProduct>({
  noun: '产品',
  load: () => useFactoryStore().fetchProducts(),
  shows: ['product'],
  detail: ({ specification, unit }) => joinFacts(specification, unit),
  search: '搜索产品名称或规格',
  isOffered: isInUse,
  creation: {
    rights: ['product.manage'],
    extraFields: { unit: { ...UNIT, initialValue: '个' } },
    send: factoryApi.addProduct,
  },
})

/** Chooses a material by id, or creates one. Groups of materials aren't offered. */
export const MaterialField = fieldOf<Material>({
  noun: '物料',
  load: () => factoryApi.materials(),
  shows: ['inventory'],
  detail: ({ model, spec, specification, unit }) => joinFacts(model, spec || specification, unit),
  search: '搜索名称、型号或规格',
  // A group only contains specifications, and is never in stock itself.
  isOffered: (material) => isInUse(material) && !Number(material.is_group),
  creation: {
    rights: ['warehouse.adjust'],
    by: '老板或仓管',
    extraFields: { unit: UNIT },
    send: factoryApi.addMaterial,
  },
})

/** Chooses a warehouse by id, or creates one. */
export const WarehouseField = fieldOf<WarehouseInfo>({
  noun: '仓库',
  load: factoryApi.warehouses,
  shows: ['inventory'],
  detail: ({ type }) => warehouseTypeLabel(type),
  search: '搜索仓库',
  isOffered: isInUse,
  creation: {
    rights: ['warehouse.manage'],
    by: '老板或仓管',
    extraFields: {
      type: {
        label: '类型',
        initialValue: 'semi',
        choices: WAREHOUSE_TYPES.map(({ value, name }) => ({ value, label: name })),
      },
    },
    placeholder: '如「废料库」「半成品库」',
    hint: '类型决定报工自动入库的兜底去向；建完即全局可见。',
    send: (body, options) => factoryApi.addWarehouse({ type: 'semi', ...body }, options),
  },
})

const partner = {
  detail: ({ contact, contact_person, phone }: TradePartner) => joinFacts(contact || contact_person, phone),
  search: '搜索名称、联系人或电话',
}
/** Chooses a customer by id, or creates one. */
export const CustomerField = fieldOf<TradePartner>({
  ...partner,
  noun: '客户',
  load: () => customerApi.list(),
  shows: ['sales'],
  isOffered: isInUse,
  creation: { rights: ['customer.create'], extraFields: { phone: PHONE }, send: customerApi.create },
})
/** Chooses a supplier by id, or creates one. */
export const SupplierField = fieldOf<TradePartner>({
  ...partner,
  noun: '供应商',
  load: () => supplierApi.list(),
  shows: ['purchase'],
  creation: { rights: ['supplier.create'], extraFields: { phone: PHONE }, send: supplierApi.create },
})
