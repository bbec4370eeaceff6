/*
 * Mounts the badge with different numbers, levels and modes, taps it once, and compares its text,
 * the count of its signs and the events it emits.
 */
import { expect, it } from 'vitest'
import { createApp, h } from 'vue'
import IdBadge from './IdBadge.vue'

/** The text of the badge, and the events that a tap emits. */
function tap(props: InstanceType<typeof IdBadge>['$props']) {
  // Both listeners write to one list, so an expected ['click'] also proves that the other event
  // wasn't emitted.
  const events: string[] = []
  const host = document.createElement('div')
  const onClick = () => events.push('click')
  const onNavigateToIdSelect = () => events.push('select')
  createApp({ render: () => h(IdBadge, { ...props, onClick, onNavigateToIdSelect }) }).mount(host)
  // Without a badge element nothing is tapped, and the list of events stays empty.
  host.querySelector<HTMLElement>('.badge')?.click()
  return {
    text: host.textContent?.replace(/\s/g, ''),
    signs: host.querySelectorAll('.sign, .gem').length,
    events,
  }
}

// The number may be a string or a number. Zero means that there is none yet: a tap then asks to
// select one, and the compact mode shows no text. `as const` keeps values such as 'compact' as
// literal types.
it.each([
  ['a founder', { permanentId: 123, idLevel: 0 }, '1#123开厂元勋', 0, ['click']],
  ['a founder next to a name', { permanentId: '123', idLevel: 0, mode: 'compact' }, '#123', 1, ['click']],
  [
    'eight digits next to a name',
    { permanentId: 12345678, idLevel: 3, mode: 'compact' },
    '#12345678',
    0,
    ['click'],
  ],
  ['a plain premium number', { permanentId: 6666, idType: 'premium' }, '6#6666', 1, ['click']],
  ['a badge that can’t be pressed', { permanentId: 123, clickable: false }, '1#123', 0, []],
  ['no number yet', { permanentId: 0, idType: 'premium' }, '未选号，点击领取→', 0, ['select']],
  ['nothing next to a name without a number', { permanentId: 0, mode: 'compact' }, '', 0, []],
] as const)('shows %s', (_, props, text, signs, events) =>
  expect(tap(props)).toEqual({ text, signs, events }),
)
