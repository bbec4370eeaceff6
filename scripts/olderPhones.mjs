import postcss from 'postcss'

/** What screens may write though the oldest phones don't know it: the build says it in words that they know. */

const both = (name) => ({
  [`${name}-block`]: [`${name}-top`, `${name}-bottom`],
  [`${name}-inline`]: [`${name}-left`, `${name}-right`],
})
const SIDES = {
  inset: ['top', 'right', 'bottom', 'left'],
  ...both('margin'),
  ...both('padding'),
}

/** `margin-inline: 1px 2px` becomes a declaration a side. */
function writeOutSides(declaration) {
  const sides = SIDES[declaration.prop]
  if (!sides) return
  const [first, second = first, third = first, fourth = second] = postcss.list.space(declaration.value)
  const values = [first, second, third, fourth]
  declaration.replaceWith(sides.map((prop, at) => declaration.clone({ prop, value: values[at] })))
}

/** `start` is younger in rows of boxes than `flex-start`, which grids take for the same. */
function useFormerWords(declaration) {
  if (/^(align|justify)-/.test(declaration.prop))
    declaration.value = declaration.value.replace(/^(start|end)$/, 'flex-$1')
}

/** The height without the browser's own bars is newer than the height with them. */
function addPlainHeight(declaration) {
  const value = declaration.value.replace(/(\d)dvh\b/g, '$1vh')
  const former = declaration.prev()
  if (value === declaration.value || (former?.type === 'decl' && former.prop === declaration.prop)) return
  declaration.cloneBefore({ value })
}

/** The text between a bracket and its partner, and where that stands. */
function bracketed(text, open) {
  let depth = 0
  for (let at = open; at < text.length; at++) {
    if (text[at] === '(') depth++
    if (text[at] === ')' && !--depth) return { inside: text.slice(open + 1, at), end: at + 1 }
  }
  throw new Error(`A bracket stays open: ${text}`)
}

/** `:is(a, b)` becomes two selectors, and `:not(a, b)` two conditions. */
function plainSelectors(selector) {
  const found = /:(is|not)\(/.exec(selector)
  if (!found) return [selector]
  const { inside, end } = bracketed(selector, found.index + found[0].length - 1)
  const before = selector.slice(0, found.index)
  const choices = postcss.list.comma(inside)
  if (found[1] === 'not') {
    const conditions = choices.flatMap(plainSelectors).map((choice) => `:not(${choice})`)
    return plainSelectors(selector.slice(end)).map((after) => before + conditions.join('') + after)
  }
  return choices.flatMap((choice) => {
    // A tag has to stand before the classes that it is combined with.
    const [, head, own] = /^(.*?)([^\s>+~]*)$/s.exec(before)
    const joined = /^[a-z]/i.test(choice) && own ? head + choice + own : before + choice
    return plainSelectors(joined + selector.slice(end))
  })
}

/** One selector that a browser doesn't know takes the whole rule with it, so that stands alone. */
const NEWER = /:focus-visible|:autofill/

function writeOutSelectors(rule) {
  const parent = rule.parent
  if (parent?.type === 'atrule' && parent.name.endsWith('keyframes')) return
  const selectors = rule.selectors.flatMap(plainSelectors)
  const newer = selectors.filter((selector) => NEWER.test(selector))
  const known = selectors.filter((selector) => !NEWER.test(selector))
  if (newer.length && known.length) rule.cloneAfter({ selectors: newer })
  const kept = known.length ? known : newer
  if (kept.join() !== rule.selectors.join()) rule.selectors = kept
}

export const stylesForOlderPhones = {
  postcssPlugin: 'older-phones',
  OnceExit(root) {
    root.walkRules(writeOutSelectors)
    root.walkDecls(writeOutSides)
    root.walkDecls(addPlainHeight)
    root.walkDecls(useFormerWords)
  },
}

const BOX =
  /^(display|flex-direction|flex-flow|flex-wrap|gap|row-gap|column-gap|grid-template-columns|grid-auto-flow|place-items|justify-items)$/

/** What follows stands apart by a margin: `gap` is younger in rows of boxes than in grids. */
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

/** The same selector for one tag only; nothing where it means another. */
function ofTag(selector, tag) {
  const [own] = /[^\s>+~]*$/.exec(selector)
  const [named] = /^[a-z]\w*|/i.exec(own)
  if (own.includes('::') || (named && named !== tag)) return undefined
  return named ? selector : plainSelectors(`${selector}:is(${tag})`)[0]
}

/** Buttons were no grids yet: what one looks like as a row or a pile of boxes. */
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

/** Between two equal margins nothing is pushed. */
const CENTRED = /^\S+ auto( \S+)?$/

const place = (rule) => (rule.parent?.type === 'atrule' ? `@${rule.parent.name} ${rule.parent.params}` : '')

/** The gaps of a style sheet as margins. */
export function gapsOf(css) {
  const root = postcss.parse(css)
  const everywhere = new Map()
  const found = []
  const say = (where, selector, margins) => {
    const text = Object.entries(margins).map(([side, value]) => `${side}:${value}`)
    const rule = `${selector}{${text.join(';')}}`
    found.push(where ? `${where}{${rule}}` : rule)
  }
  const own = (rule) =>
    Object.fromEntries(
      rule.nodes
        .filter((node) => node.type === 'decl' && BOX.test(node.prop))
        .map(({ prop, value }) => [prop, value]),
    )
  root.walkRules((rule) => {
    const change = own(rule)
    if (!Object.keys(change).length) return
    const where = place(rule)
    for (const selector of rule.selectors) {
      const before = everywhere.get(selector) ?? {}
      const box = { ...before, ...change }
      const [former, margins] = [marginsFor(before), marginsFor(box)]
      if (!where) everywhere.set(selector, box)
      const gone = Object.keys(former ?? {}).filter((side) => !(side in (margins ?? {})))
      const isWrapped = (sides) => (sides && 'margin-bottom' in sides ? EACH : SIDE_BY_SIDE)
      if (gone.length)
        say(where, selector + isWrapped(former), Object.fromEntries(gone.map((side) => [side, '0'])))
      if (margins) say(where, selector + isWrapped(margins), margins)
      const boxes = boxesFor(box)
      const button = boxes && ofTag(selector, 'button')
      if (button) {
        say(where, button, boxes)
        const between = marginsFor({ ...box, ...boxes, display: 'flex' })
        if (between) say(where, button + SIDE_BY_SIDE, between)
      }
      // Words beside a single element are none themselves: they follow a mark, and begin a heading.
      const apart = margins?.['margin-left']
      if (!apart) continue
      say(where, MARKS.map((mark) => `${selector} > ${mark}`).join(), { 'margin-right': apart })
      const heading = ofTag(selector, 'h2')
      if (heading) say(where, `${heading} > :not(svg):only-child`, { 'margin-left': apart })
    }
  })
  // A margin that pushes apart is stronger than one that keeps apart.
  root.walkDecls(/^margin/, (declaration) => {
    const rule = declaration.parent
    if (rule.type === 'rule' && /\bauto\b/.test(declaration.value) && !CENTRED.test(declaration.value))
      say(place(rule), rule.selector, { [declaration.prop]: `${declaration.value}!important` })
  })
  return found.join('')
}

/** A style sheet that only the oldest phones load (`index.html`), made from all others. */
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
