/*
 * Runs one small style sheet through `gapsOf` and compares the whole result as a string, so the
 * order of the rules counts too.
 */
import { expect, it } from 'vitest'
import { gapsOf } from './olderPhones.mjs'

it('replaces gaps in flex boxes, also in those of a TapCard, and grids in buttons', () => {
  const sheet = `
    .row { display: flex; gap: 1px }
    p.grid { display: grid; gap: 1px }
    .mark { display: grid; place-items: center }
    .pile { display: flex; flex-direction: column; gap: 2px }
    .words { display: flex; flex-wrap: wrap; gap: 3px 4px }
    .last { margin-left: auto }
    @media (min-width: 9px) { .pile { display: grid } }`
  // `gap: 3px 4px` names the row gap first, hence 3px below and 4px to the right. In the media
  // query, `.pile` keeps its earlier gap and direction: the old margin becomes 0, and just a
  // button gets 2px again. `p.grid` adds nothing, being a grid but no button.
  expect(gapsOf(sheet)).toBe(
    '.row > * + *,.row.tap > .shown > * + *{margin-left:1px}' +
      '.row > svg:only-child,.row > input:only-child{margin-right:1px}' +
      'h2.row > :not(svg):only-child{margin-left:1px}' +
      'button.mark{display:flex!important;flex-direction:column;align-items:center;justify-content:center}' +
      '.pile > * + *,.pile.tap > .shown > * + *{margin-top:2px}' +
      '.words > *,.words.tap > .shown > *{margin-right:4px;margin-bottom:3px}' +
      '@media (min-width: 9px){.pile > * + *,.pile.tap > .shown > * + *{margin-top:0}}' +
      '@media (min-width: 9px){button.pile{display:flex!important;flex-direction:column;align-items:stretch;justify-content:center}}' +
      '@media (min-width: 9px){button.pile > * + *{margin-top:2px}}' +
      '.last{margin-left:auto!important}',
  )
})
