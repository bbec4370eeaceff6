import { expect, it } from 'vitest'
import { soundsOnTap } from './tapSound'

it.each([
  ['<button><b id="tap">记工</b></button>', true],
  ['<div role="button" tabindex="0"><input id="tap" /></div>', false],
  ['<div style="cursor: pointer"><p><span id="tap"></span></p></div>', true],
  ['<button aria-busy="true"><b id="tap">记工</b></button>', false],
  ['<section><p id="tap">说明</p></section>', false],
  // A checkbox sounds once: the browser repeats a tap on its label as a click on the checkbox.
  ['<label><input type="checkbox" id="tap" />记住</label>', true],
  ['<label><input type="checkbox" /><span id="tap">记住</span></label>', false],
  ['<label for="name" id="tap">名称</label><input id="name" />', true],
])('plays a sound for a tap in %s: %s', (markup, hasSound) => {
  document.body.innerHTML = markup
  expect(soundsOnTap(document.getElementById('tap')!)).toBe(hasSound)
})
