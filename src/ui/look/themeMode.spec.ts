/*
 * Checks that choosing the mode already in use still returns it but shows no second toast, while
 * the first change reaches the body's class and the store.
 */
import { expect, it, vi } from 'vitest'
import { useThemeMode } from './themeMode'
import { toast } from '../overlays/toast'

it('changes to large text, and shows that once', () => {
  const success = vi.spyOn(toast, 'success')
  const { setMode } = useThemeMode()
  expect([setMode('elder', { toast: true }), setMode('elder', { toast: true })]).toEqual(['elder', 'elder'])
  expect(success.mock.calls).toEqual([['已切换为适老化模式']])
  expect(document.body.classList.contains('theme-elder')).toBe(true)
  expect(localStorage.ui_theme_mode).toBe('elder')
})
