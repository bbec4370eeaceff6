/*
 * Runs `openExternalLink` with a mocked HarmonyOS shell, `window.open` and location, then compares
 * its result and the addresses assigned to this page. A shell response of null hands the address
 * on to the browser.
 */
import { afterEach, expect, it, vi } from 'vitest'
import * as harmony from '../hosts/harmony'
import { openExternalLink } from './externalLink'

afterEach(() => vi.restoreAllMocks())

const SITE = 'https://example.com/'

it.each([
  ['a web page in a new window without access to this one', SITE, null, {}, true, []],
  ['a web page in this window when no new one opens', SITE, null, null, true, [SITE]],
  ['a phone number from this page', ' tel:400 ', null, {}, true, ['tel:400']],
  ['any address through a shell that can open it', 'tel:400', true, null, true, []],
  ['nothing when the shell refuses', SITE, false, {}, false, []],
  ['no script address', 'javascript:alert(1)', null, {}, false, []],
  ['no file address', 'file:///etc/passwd', true, {}, false, []],
])('opens %s', async (_, address, shell, window_, response, assigned) => {
  // A null window stays null, as when the browser blocks the new one.
  const opened = window_ && { opener: window }
  vi.spyOn(harmony, 'harmonyOpenExternal').mockResolvedValue(shell)
  vi.spyOn(window, 'open').mockReturnValue(opened as unknown as Window)
  const assign = vi.fn()
  vi.spyOn(window, 'location', 'get').mockReturnValue({ assign } as unknown as Location)

  expect(await openExternalLink(address)).toBe(response)
  expect(assign.mock.calls.flat()).toEqual(assigned)
  // Applies to the rows in which a new window was really used: its link to this page must be cut.
  if (response && !assigned.length && shell === null) expect(opened?.opener).toBeNull()
})
