import postcss from 'postcss'
import { expect, it } from 'vitest'
import { gapsOf, stylesForOlderPhones } from './olderPhones.mjs'

const inOlderWords = async (css: string) =>
  (await postcss([stylesForOlderPhones]).process(css, { from: undefined })).css.replace(/\s+/g, ' ')

it.each([
  ['a { inset: auto 0 var(--x) }', 'a { top: auto; right: 0; bottom: var(--x); left: 0 }'],
  [
    'a { padding-inline: calc(1px + max(2px, 3px)) 4px }',
    'a { padding-left: calc(1px + max(2px, 3px)); padding-right: 4px }',
  ],
  ['a { height: 50dvh }', 'a { height: 50vh; height: 50dvh }'],
  ['a :is(b, .c d):hover {}', 'a b:hover, a .c d:hover {}'],
  ['.a:is(b, .c) {}', 'b.a, .a.c {}'],
  ['a:not(.b, :disabled) {}', 'a:not(.b):not(:disabled) {}'],
  ['a:is(:hover, :focus-visible) {}', 'a:hover {}a:focus-visible {}'],
  ['@media print { a { align-items: end } }', '@media print { a { align-items: flex-end } }'],
])('puts %s in older words', async (written, older) => {
  expect(await inOlderWords(written)).toBe(older)
})

it('does without gaps between boxes and grids in buttons', () => {
  const sheet = `
    .row { display: flex; gap: 1px }
    p.grid { display: grid; gap: 1px }
    .mark { display: grid; place-items: center }
    .pile { display: flex; flex-direction: column; gap: 2px }
    .words { display: flex; flex-wrap: wrap; gap: 3px 4px }
    .last { margin-left: auto }
    @media (min-width: 9px) { .pile { display: grid } }`
  expect(gapsOf(sheet)).toBe(
    '.row > * + *{margin-left:1px}.row > svg:only-child,.row > input:only-child{margin-right:1px}' +
      'h2.row > :not(svg):only-child{margin-left:1px}' +
      'button.mark{display:flex!important;flex-direction:column;align-items:center;justify-content:center}' +
      '.pile > * + *{margin-top:2px}' +
      '.words > *{margin-right:4px;margin-bottom:3px}' +
      '@media (min-width: 9px){.pile > * + *{margin-top:0}}' +
      '@media (min-width: 9px){button.pile{display:flex!important;flex-direction:column;align-items:stretch;justify-content:center}}' +
      '@media (min-width: 9px){button.pile > * + *{margin-top:2px}}' +
      '.last{margin-left:auto!important}',
  )
})
