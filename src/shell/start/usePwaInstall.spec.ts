/*
 * Runs the composable in a small mounted component, with a chosen user agent and a simulated
 * installation offer, and checks what follows each answer to the prompt. `openPage` must come
 * before `offerInstallation`, because the offer is only caught once the component is mounted.
 */
import { createApp, defineComponent, h } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toast } from '@/ui/overlays/toast'

vi.mock('@/ui/overlays/toast', () => ({ toast: { info: vi.fn(), success: vi.fn() } }))

const ANDROID = 'Mozilla/5.0 (Linux; Android 9) Chrome/120 Mobile'

/** Opens a page with an install button in this browser. */
async function openPage(agent = ANDROID) {
  // `webApp` is shared by the whole module, so an installation in one test would otherwise still
  // count in the next.
  vi.resetModules()
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(agent)
  const { usePwaInstall } = await import('./usePwaInstall')
  let install!: ReturnType<typeof usePwaInstall>
  // `onMounted` needs a component's setup, so the composable can't simply be called by itself.
  const Button = defineComponent(() => {
    install = usePwaInstall()
    return () => h('button')
  })
  createApp(Button).mount(document.createElement('div'))
  return install
}

function offerInstallation(outcome: string) {
  const prompt = vi.fn(async () => undefined)
  const offer = new Event('beforeinstallprompt', { cancelable: true })
  window.dispatchEvent(Object.assign(offer, { prompt, userChoice: Promise.resolve({ outcome }) }))
  // A prevented default shows that the page has caught the offer.
  expect(offer.defaultPrevented).toBe(true)
  return prompt
}

beforeEach(() => void vi.clearAllMocks())
afterEach(() => void vi.restoreAllMocks())

it('installs with the browser’s prompt, once', async () => {
  const install = await openPage()
  const prompt = offerInstallation('accepted')
  expect(install.canNativeInstall.value).toBe(true)
  await install.promptInstall()
  expect(prompt).toHaveBeenCalledOnce()
  expect(toast.success).toHaveBeenCalledWith('已添加到桌面')
  expect(install.alreadyInstalled.value).toBe(true)
  await install.promptInstall()
  expect(toast.info).toHaveBeenCalledWith('已在桌面打开，无需重复添加')
})

it('shows the guide at the next attempt after the prompt was declined', async () => {
  const install = await openPage()
  offerInstallation('dismissed')
  // This attempt uses up the offer, and declining it opens no guide. The second attempt finds no
  // offer and therefore shows the steps.
  await install.promptInstall()
  expect(install.showGuide.value).toBe(false)
  await install.promptInstall()
  expect(install.showGuide.value).toBe(true)
  expect(install.guideSteps[0]).toBe('用 Chrome 打开本站（勿用微信内置浏览器）')
})

// The agents all begin with the Android one, so only the added word can change the result.
it.each([
  ['an ordinary browser', ANDROID, true],
  ['WeChat', `${ANDROID} MicroMessenger/8`, false],
  ['the mini-program', `${ANDROID} miniProgram`, false],
])('is offered in %s: %s', async (_, agent, offered) => {
  expect((await openPage(agent)).canOfferPwaInstall).toBe(offered)
})
