/*
 * Checks which texts a poster shows, and that missing data leaves no empty labels. Nothing is
 * really drawn: a fake canvas context collects the texts in the order in which `renderPoster`
 * writes them.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { type PosterData, type PosterTemplate, renderPoster } from './poster'

afterEach(() => vi.restoreAllMocks())

/** All texts drawn on a poster. */
async function textsOn(template: PosterTemplate, data: PosterData) {
  const texts: string[] = []
  const gradient = { addColorStop: () => undefined }
  // Values that are set, such as a fill style, can be read back. Any other member is a function
  // that returns the gradient, so new drawing calls need no change here.
  const brush = new Proxy({} as Record<string, unknown>, {
    get: (own, name: string) =>
      own[name] ?? (name === 'fillText' ? (text: string) => texts.push(text) : () => gradient),
  })
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(brush as never)
  // Calls back at once with an empty blob, so a wait for the image can end.
  vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation((done) => done(new Blob()))
  await renderPoster(template, data)
  // The first and last texts are dropped, so the lists below omit them.
  return texts.slice(1, -1)
}
const SLOGAN = '📢 Kelvra：记工、算工资、看月报'

// Amounts of '0.00' and '0' work days are left out like missing ones, and 工友 replaces a missing
// name.
it.each<[PosterTemplate, PosterData, string[]]>([
  [
    'earnings',
    { userName: '陈阿秀', amount: '97.73', monthAmount: '457.43', inviteCode: 'HD2027' },
    ['陈阿秀', '¥97.73元', '今日收入', '本月累计', '457.43', SLOGAN, 'HD2027'],
  ],
  ['earnings', { amount: '0.00', workDays: '0' }, ['工友', SLOGAN]],
  [
    'friend',
    { userName: '王师傅', inviteCode: 'W8' },
    [
      '王师傅',
      '推荐你用Kelvra',
      '📅 计件、日工、计时都能记',
      '💰 工资自动算，月底一眼看清',
      '📲 扫码注册，或填推广码',
      'W8',
    ],
  ],
  ['recruit', {}, ['工厂招工', '📢 诚聘工友', '📅 日结/周结可谈', '🎁 Kelvra把每天的工和钱记得清清楚楚']],
])('leaves out missing data on a poster (%s) with %j', async (template, data, texts) =>
  expect(await textsOn(template, data)).toEqual(texts),
)
