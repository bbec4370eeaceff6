import postcss from 'postcss'
import presetEnv from 'postcss-preset-env'

/** Rewrites newer styles for the oldest phones. */
export const stylesForOlderPhones = presetEnv({
  stage: false,
  preserve: false,
  // The build adds the prefixes that are still needed.
  autoprefixer: { add: false, remove: false },
  features: {
    'is-pseudo-class': true,
    'logical-properties-and-values': true,
    'not-pseudo-class': true,
  },
})

const BOX =
  /^(display|flex-direction|flex-flow|flex-wrap|gap|row-gap|column-gap|grid-template-columns|grid-auto-flow|place-items|justify-items)$/

/** Returns margins that replace the `gap` of a flex box, which the oldest phones only know in grids. */
function marginsFor(box) {
  if (!box.display?.endsWith('flex')) return undefined
  const [row, column = row] = postcss.list.space(box.gap ?? '')
  const flow = `${box['flex-direction']} ${box['flex-wrap']} ${box['flex-flow']}`
  const across = box['column-gap'] ?? column
  const down = box['row-gap'] ?? row
  if (/column/.test(flow)) return down ? { 'margin-top': down } : undefined
  if (!across) return undefined
  return /\bwrap\b/.test(flow) ? { 'margin-right': across, 'margin-bottom': down } : { 'margin-left': across }
}

/** Limits a selector to one tag. Undefined if the selector is for another tag. */
function ofTag(selector, tag) {
  const [own] = /[^\s>+~]*$/.exec(selector)
  const [named] = /^[a-z]\w*|/i.exec(own)
  if (own.includes('::') || (named && named !== tag)) return undefined
  return named ? selector : selector.slice(0, selector.length - own.length) + tag + own
}

/**
 * Returns flex styles that replace the grid of a button, because on the oldest phones a button can't be a
 * grid.
 */
function boxesFor(grid) {
  if (!grid.display?.endsWith('grid')) return undefined
  const isRow = /\s/.test(grid['grid-template-columns'] ?? '') || /column/.test(grid['grid-auto-flow'])
  const isCentred = /center/.test(`${grid['place-items']} ${grid['justify-items']}`)
  return {
    display: 'flex!important',
    'flex-direction': isRow ? 'row' : 'column',
    'align-items': isRow || isCentred ? 'center' : 'stretch',
    'justify-content': isRow ? 'space-between' : 'center',
  }
}

const SIDE_BY_SIDE = ' > * + *'
const EACH = ' > *'
const MARKS = ['svg:only-child', 'input:only-child']

/**
 * Selects the children of a box that get these margins. Those of a `TapCard` are in another element, which has
 * no box of its own.
 */
function childrenOf(selector, margins) {
  const children = 'margin-bottom' in margins ? EACH : SIDE_BY_SIDE
  return `${selector}${children},${selector}.tap > .shown${children}`
}

/** Margins that centre an element, and therefore don't push others away. */
const CENTRED = /^\S+ auto( \S+)?$/

const atRuleOf = (rule) =>
  rule.parent?.type === 'atrule' ? `@${rule.parent.name} ${rule.parent.params}` : ''

/** Returns the rules that replace the gaps of a style sheet with margins. */
export function gapsOf(css) {
  const root = postcss.parse(css)
  const everywhere = new Map()
  const found = []
  const addRule = (where, selector, margins) => {
    const text = Object.entries(margins).map(([side, value]) => `${side}:${value}`)
    const rule = `${selector}{${text.join(';')}}`
    found.push(where ? `${where}{${rule}}` : rule)
  }
  const boxStylesOf = (rule) =>
    Object.fromEntries(
      rule.nodes
        .filter((node) => node.type === 'decl' && BOX.test(node.prop))
        .map(({ prop, value }) => [prop, value]),
    )
  root.walkRules((rule) => {
    const change = boxStylesOf(rule)
    if (!Object.keys(change).length) return
    const where = atRuleOf(rule)
    for (const selector of rule.selectors) {
      const before = everywhere.get(selector) ?? {}
      const box = { ...before, ...change }
      const [former, margins] = [marginsFor(before), marginsFor(box)]
      if (!where) everywhere.set(selector, box)
      const removedSides = Object.keys(former ?? {}).filter((side) => !(side in (margins ?? {})))
      if (removedSides.length)
        addRule(
          where,
          childrenOf(selector, former),
          Object.fromEntries(removedSides.map((side) => [side, '0'])),
        )
      if (margins) addRule(where, childrenOf(selector, margins), margins)
      const boxes = boxesFor(box)
      const button = boxes && ofTag(selector, 'button')
      if (button) {
        addRule(where, button, boxes)
        const between = marginsFor({ ...box, ...boxes, display: 'flex' })
        if (between) addRule(where, button + SIDE_BY_SIDE, between)
      }
      // Plain text is no element, so the rules above don't separate it from an icon before it, or from an
      // element after it in a heading.
      const distance = margins?.['margin-left']
      if (!distance) continue
      addRule(where, MARKS.map((mark) => `${selector} > ${mark}`).join(), { 'margin-right': distance })
      const heading = ofTag(selector, 'h2')
      if (heading) addRule(where, `${heading} > :not(svg):only-child`, { 'margin-left': distance })
    }
  })
  // An `auto` margin must override the margins that replace gaps.
  root.walkDecls(/^margin/, (declaration) => {
    const rule = declaration.parent
    if (rule.type === 'rule' && /\bauto\b/.test(declaration.value) && !CENTRED.test(declaration.value))
      addRule(atRuleOf(rule), rule.selector, { [declaration.prop]: `${declaration.value}!important` })
  })
  return found.join('')
}

/** Creates one more style sheet from all others, which only the oldest phones load (see `index.html`). */
export function gapsForOlderPhones() {
  return {
    name: 'older-phones-gaps',
    apply: 'build',
    enforce: 'post',
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const sheets = Object.values(bundle).filter((file) => file.fileName.endsWith('.css'))
        const source = sheets
          .map((file) => (file.type === 'asset' ? gapsOf(String(file.source)) : ''))
          .join('')
        this.emitFile({ type: 'asset', fileName: 'older-phones.css', source })
      },
    },
  }
}
