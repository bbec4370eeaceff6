/*
 * Runs edits on one person's rights from start to finish: stored records go in, rights are
 * granted, revoked or replaced, and the result is read back as keys, scopes or the list to send.
 * The edits change the same object in place, so each expectation depends on the calls before it in
 * its test.
 */
import { expect, it } from 'vitest'
import type { CatalogueEntry } from '@/core/model/people/rights'
import {
  grantRight,
  grantedKeys,
  replaceRights,
  type GrantRecord,
  grantsToSend,
  scopesOf,
  revokeRight,
  keyWithoutScope,
} from './grants'

const entry = (key: string, default_scope: string, ...implies: string[]): CatalogueEntry => ({
  key,
  module: 'any',
  action: 'read',
  default_scope,
  implies,
})
/**
 * `price.read` is needed by `product.read` but has no entry here. This shows how far implied
 * rights are followed, and what is sent for a right that the catalogue lacks.
 */
const catalogue = new Map(
  [
    entry('warehouse.read', 'warehouse'),
    entry('warehouse.adjust', 'warehouse', 'warehouse.read'),
    entry('bom.read', 'factory'),
    entry('bom.manage', 'factory', 'bom.read', 'product.read'),
    entry('product.read', 'factory', 'price.read'),
  ].map((each) => [each.key, each]),
)
const at = (key: string, scope_type: string, scope_id: number) => ({ key, scope_type, scope_id })
const begin = (...records: GrantRecord[]) => ({ records, choices: new Map() })
const sent = (grants: ReturnType<typeof begin>) =>
  grantsToSend(grants, catalogue).map(({ key, scopeType, scopeId }) => [key, scopeType, scopeId])

it('sends unchanged rights back as they were: with all their scopes, and hidden ones too', () => {
  const grants = begin(
    at('warehouse.read', 'warehouse', 3),
    at('warehouse.read', 'warehouse', 4),
    at('bom.read', 'group', 5),
    'bookkeeping.view',
  )
  grantRight(grants, catalogue.get('product.read')!)
  // Revoked and granted again, a right has its former scopes.
  revokeRight(grants, 'warehouse.read')
  // The revocation is stored as `false` in `choices`, while both records stay in `records`.
  // Granting the right again only deletes that choice, which brings scopes 3 and 4 back.
  expect(grantedKeys(grants)).not.toContain('warehouse.read')
  grantRight(grants, catalogue.get('warehouse.read')!)
  expect(scopesOf(grants, 'warehouse.read')).toEqual([3, 4])
  // Untouched records come first in their own order, then the choices in the order they were made.
  // The scope type is undefined for a record that is a bare string, and for `price.read`, which
  // the catalogue lacks.
  expect(sent(grants)).toEqual([
    ['warehouse.read', 'warehouse', 3],
    ['warehouse.read', 'warehouse', 4],
    ['bom.read', 'group', 5],
    ['bookkeeping.view', undefined, null],
    ['product.read', 'factory', null],
    ['price.read', undefined, null],
  ])
})

it('grants the rights that a right needs directly, and keeps them when it is revoked', () => {
  const grants = begin()
  grantRight(grants, catalogue.get('bom.manage')!)
  // `price.read` is absent because only the rights listed by `bom.manage` itself are added, not
  // those that `product.read` needs in turn.
  expect(grantedKeys(grants)).toEqual(['bom.manage', 'bom.read', 'product.read'])
  revokeRight(grants, 'bom.manage')
  expect(grantedKeys(grants)).toEqual(['bom.read', 'product.read'])
})

it('requires a warehouse for a new right, but not for a stored one without', () => {
  const grants = begin('warehouse.read')
  expect(keyWithoutScope(grants, catalogue)).toBeUndefined()
  grantRight(grants, catalogue.get('warehouse.adjust')!)
  expect(keyWithoutScope(grants, catalogue)).toBe('warehouse.adjust')
  grants.choices.set('warehouse.adjust', { scopeId: 3 })
  expect(keyWithoutScope(grants, catalogue)).toBeUndefined()
  expect(sent(grants)).toContainEqual(['warehouse.adjust', 'warehouse', 3])
})

it('replaces all rights by those of a template, hidden ones too', () => {
  const grants = begin('bookkeeping.view', at('warehouse.read', 'warehouse', 3))
  replaceRights(grants, ['bom.read', 'warehouse.read'])
  // `warehouse.read` comes first because keys of records precede those of choices, even for a
  // record overridden by a choice. Its new choice has no `scopeId`, and this hides the stored
  // scope 3.
  expect([grantedKeys(grants), scopesOf(grants, 'warehouse.read')]).toEqual([
    ['warehouse.read', 'bom.read'],
    [],
  ])
  replaceRights(grants, [])
  expect(sent(grants)).toEqual([])
})
