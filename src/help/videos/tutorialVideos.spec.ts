/*
 * Checks which addresses a video card may open, where its link leads and which roles of a
 * catalogue are kept.
 */
import { expect, it } from 'vitest'
import { isAllowedVideoUrl, resolveCardLink, validVideoRoles } from './tutorialVideos'

/**
 * Each suffix starts with a dot, which is what keeps "myvideo.example" from matching.
 */
const HOSTS = ['.video.example', '.clips.example']

it.each([
  ['https://video.example/1', true],
  [' https://WWW.Video.Example/1 ', true],
  ['https://myvideo.example/1', false],
  ['https://video.example.evil.test/1', false],
  ['http://video.example/1', false],
  ['javascript:alert(1)//video.example', false],
  ['', false],
  [undefined, false],
])('allows a card to open %s: %s', (url, allowed) => {
  expect(isAllowedVideoUrl(url, HOSTS)).toBe(allowed)
})

/**
 * Each case below overrides some of these fields. Without a usable video address, the fallback
 * page decides the link, and the role is added only if that page is the guide.
 */
const card = { externalUrl: '', fallbackPath: '/guide', source: 'douyin' }
it.each([
  [{ externalUrl: ' https://video.example/1 ' }, '', 'external', 'https://video.example/1', '打开抖音视频'],
  [
    { externalUrl: 'https://clips.example/1', source: 'other' },
    '',
    'external',
    'https://clips.example/1',
    '打开视频',
  ],
  [{ externalUrl: 'http://video.example/1' }, '', 'internal', '/guide', '打开图文资料'],
  [{}, 'a&b', 'internal', '/guide?section=tutorial-videos&role=a%26b', '打开图文资料'],
  [{ fallbackPath: '' }, '', 'internal', '/guide?section=tutorial-videos', '打开图文资料'],
  [{ fallbackPath: '/help' }, 'boss', 'internal', '/help', '打开图文资料'],
])('links the card %j for the role "%s" to the %s page %s', (given, role, kind, href, label) => {
  expect(resolveCardLink({ ...card, ...given }, role, HOSTS)).toEqual({ kind, href, label })
})

// The built-in catalogue has four roles with three videos each. In the second list, null and the
// role with a numeric id are dropped, which leaves one.
it('drops invalid roles', () => {
  expect(validVideoRoles().map(({ videos }) => videos.length)).toEqual([3, 3, 3, 3])
  expect(validVideoRoles({ roles: [null, { id: 1 }, { id: 'a', label: 'A', videos: [] }] })).toHaveLength(1)
  expect(validVideoRoles({})).toEqual([])
})
