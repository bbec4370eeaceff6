import { addBackStep } from '../page/backSteps'
import './cameraScanner.css'

interface CodeDetector {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>
}
type CodeDetectorClass = new (options: { formats: string[] }) => CodeDetector

const PAUSE = 200
const DETECTION_ATTEMPTS = 30
const DECODING_TIME = 15_000

const pause = () => new Promise((resolve) => setTimeout(resolve, PAUSE))

/** Shows the live camera picture over the page. The cancel button, Escape and "back" end the scan. */
function openViewfinder(prompt: string, stream: MediaStream) {
  const finder = document.createElement('div')
  finder.className = 'camera-finder'
  finder.setAttribute('role', 'dialog')
  finder.setAttribute('aria-modal', 'true')
  finder.setAttribute('aria-label', prompt)
  const video = document.createElement('video')
  video.playsInline = true
  video.muted = true
  video.srcObject = stream
  const hint = document.createElement('p')
  hint.textContent = prompt
  const button = document.createElement('button')
  button.type = 'button'
  button.textContent = '取消'

  const state = { video, isCancelled: false }
  const cancel = () => void (state.isCancelled = true)
  button.addEventListener('click', cancel)
  finder.addEventListener('keydown', ({ key }) => key === 'Escape' && cancel())
  finder.append(video, document.createElement('i'), hint, button)
  document.body.append(finder)
  button.focus()
  const releaseStep = addBackStep(cancel, 'cover')
  const close = () => {
    releaseStep()
    finder.remove()
  }
  return { state, close }
}

type Finder = ReturnType<typeof openViewfinder>['state']

/**
 * Reads a code with the browser's detector. Returns an empty string if there is no detector or no code, or on
 * failure.
 */
async function detect(finder: Finder): Promise<string> {
  const Detector = (window as { BarcodeDetector?: CodeDetectorClass }).BarcodeDetector
  if (!Detector) return ''
  try {
    const detector = new Detector({ formats: ['qr_code'] })
    for (let attempt = 0; attempt < DETECTION_ATTEMPTS && !finder.isCancelled; attempt++) {
      const [code] = await detector.detect(finder.video)
      if (code) return code.rawValue
      await pause()
    }
  } catch (failure) {
    console.warn('[scan] barcode detection failed', failure)
  }
  return ''
}

/** Decodes camera frames in script, also codes printed light on dark. */
async function decode(finder: Finder): Promise<string> {
  const { default: readCode } = await import('jsqr')
  const { video } = finder
  const canvas = document.createElement('canvas')
  const frame = canvas.getContext('2d', { willReadFrequently: true })
  const end = Date.now() + DECODING_TIME
  while (frame && Date.now() < end && !finder.isCancelled) {
    const { videoWidth: width, videoHeight: height } = video
    if (video.readyState >= video.HAVE_CURRENT_DATA && width) {
      Object.assign(canvas, { width, height })
      frame.drawImage(video, 0, 0)
      const code = readCode(frame.getImageData(0, 0, width, height).data, width, height, {
        inversionAttempts: 'attemptBoth',
      })
      if (code) return code.data
    }
    await pause()
  }
  return ''
}

async function openRearCamera() {
  try {
    return await navigator.mediaDevices.getUserMedia({ video: { facingMode: { ideal: 'environment' } } })
  } catch (failure) {
    console.warn('[scan] camera refused', failure)
    throw new Error('摄像头打不开，请在手机设置里允许使用摄像头，或手动输入码')
  }
}

/**
 * Scans a QR code with the rear camera. Returns an empty string on timeout or when the user cancels, and
 * throws if the camera can't be opened.
 */
export async function scanWithCamera(prompt: string): Promise<string> {
  const stream = await openRearCamera()
  const { state, close } = openViewfinder(prompt, stream)
  try {
    await state.video.play()
    return (await detect(state)) || (await decode(state))
  } finally {
    for (const track of stream.getTracks()) track.stop()
    close()
  }
}
