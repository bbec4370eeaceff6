import { readonly, ref } from 'vue'
import { localStore } from '@/platform/device/storage'
import { vibrate } from '@/platform/hosts/useNative'

const KEY = 'tlx_feedback_enabled'
const enabled = ref((localStore.get(KEY) ?? 'true') === 'true')

interface Note {
  /** Start of the note within the tone, and its duration (`length`), in seconds. */
  at?: number
  length: number
  /** Pitch at the start and, if it changes, at the end. */
  hertz: [from: number, to?: number]
  gain: number
  /** When the volume begins to fade, and (`fade`) when the note is silent: by default at its end. */
  hold?: number
  fade?: number
  wave?: OscillatorType
}

const TONES = {
  tap: [
    { length: 0.06, hertz: [2400, 1800], gain: 0.35 },
    { length: 0.06, hertz: [3600, 2800], gain: 0.12, fade: 0.042, wave: 'triangle' },
  ],
  success: [
    { length: 0.08, hertz: [800], gain: 0.3, hold: 0.032 },
    { at: 0.14, length: 0.08, hertz: [1200], gain: 0.3, hold: 0.032 },
  ],
  error: [{ length: 0.1, hertz: [220, 160], gain: 0.25 }],
  notification: [
    { length: 0.1, hertz: [880], gain: 0.28 },
    { at: 0.14, length: 0.12, hertz: [660], gain: 0.28 },
  ],
} satisfies Record<string, Note[]>

/** Older iPhones only have it with a prefix. */
const Audio =
  window.AudioContext ?? (window as { webkitAudioContext?: typeof AudioContext }).webkitAudioContext
let audio: AudioContext | undefined

function openAudio(): AudioContext {
  if (!audio || audio.state === 'closed') audio = new Audio()
  if (audio.state === 'suspended') audio.resume().catch(() => undefined)
  return audio
}

function playNote(
  context: AudioContext,
  { at = 0, length, hertz, gain, hold = 0, fade = length, wave = 'sine' }: Note,
) {
  const start = context.currentTime + at
  const [from, to = from] = hertz
  const oscillator = context.createOscillator()
  const volume = context.createGain()
  oscillator.type = wave
  oscillator.frequency.setValueAtTime(from, start)
  oscillator.frequency.exponentialRampToValueAtTime(to, start + length)
  volume.gain.setValueAtTime(gain, start)
  volume.gain.setValueAtTime(gain, start + hold)
  volume.gain.exponentialRampToValueAtTime(0.001, start + fade)
  oscillator.connect(volume).connect(context.destination)
  oscillator.start(start)
  oscillator.stop(start + length)
}

function play(tone: keyof typeof TONES, pulse: number | number[]) {
  if (!enabled.value) return
  try {
    const context = openAudio()
    for (const note of TONES[tone]) playNote(context, note as Note)
  } catch {
    // No sound on this device.
  }
  void vibrate(pulse)
}

function setEnabled(value: boolean) {
  enabled.value = Boolean(value)
  localStore.set(KEY, String(enabled.value))
}

/** Short tones with a vibration. A single setting turns both off. */
export const useFeedback = () => ({
  enabled: readonly(enabled),
  toggle() {
    setEnabled(!enabled.value)
    return enabled.value
  },
  setEnabled,
  playTap: () => play('tap', 8),
  playSuccess: () => play('success', 15),
  playError: () => play('error', 20),
  playNotification: () => play('notification', [10, 30, 10]),
  vibrate: (ms = 10) => void (enabled.value && vibrate(ms)),
})
