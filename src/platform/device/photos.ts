import { readAsDataUrl } from './files'
import { callNativePlugin, hasNativeOperation, isNativePlatform } from '../hosts/native'

interface PickedImage {
  /** A data URL, with type and content. */
  base64: string
  format: string
  /** In pixels; 0 if the file can't be read as an image. */
  width: number
  height: number
}

type Source = 'CAMERA' | 'PHOTOS'

interface CameraPlugin {
  getPhoto(options: object): Promise<{ base64String: string; format: string }>
}

/** Returns the shell's camera plugin, or null. This project's own shell has none. */
export const loadCameraPlugin = async (): Promise<CameraPlugin | null> =>
  hasNativeOperation('Camera', 'getPhoto')
    ? { getPhoto: (options) => callNativePlugin('Camera', 'getPhoto', options) }
    : null

async function sizeOf(address: string) {
  const image = new Image()
  image.src = address
  await image.decode()
  return { width: image.naturalWidth, height: image.naturalHeight }
}

async function imageFrom(base64: string, format: string): Promise<PickedImage> {
  try {
    return { base64, format, ...(await sizeOf(base64)) }
  } catch {
    return { base64, format: 'jpeg', width: 0, height: 0 }
  }
}

async function imageFromShell(source: Source): Promise<PickedImage | null> {
  if (!isNativePlatform()) return null
  try {
    const camera = await loadCameraPlugin()
    if (!camera) return null
    const options = { quality: 90, resultType: 'base64', source, allowEditing: false }
    const { base64String, format } = await camera.getPhoto(options)
    return await imageFrom(`data:image/${format};base64,${base64String}`, format)
  } catch (failure) {
    console.warn('[photo] native camera failed', failure)
    return null
  }
}

/** Opens the file picker. Its input must be in the page, or old phones fire no event. */
function chooseFile(source: Source): Promise<File> {
  return new Promise((resolve, reject) => {
    const chooser = document.createElement('input')
    chooser.type = 'file'
    chooser.accept = 'image/*'
    chooser.hidden = true
    if (source === 'CAMERA') chooser.capture = 'environment'
    const finish = () => {
      chooser.remove()
      const file = chooser.files?.[0]
      if (file) resolve(file)
      else reject(new Error('未选择文件'))
    }
    chooser.addEventListener('change', finish)
    chooser.addEventListener('cancel', finish)
    document.body.append(chooser)
    chooser.click()
  })
}

async function imageFromFile(source: Source): Promise<PickedImage> {
  const file = await chooseFile(source)
  const format = file.type.split('/')[1] || 'jpeg'
  return imageFrom(await readAsDataUrl(file, '读取文件失败'), format)
}

/**
 * Takes a photo with the shell's camera, or else through the browser's file picker. Returns a data URL
 * (`base64`) and the size in pixels, and throws if the user chooses no file.
 */
export const takePhoto = async () => (await imageFromShell('CAMERA')) ?? imageFromFile('CAMERA')
/**
 * Lets the user choose an image in the shell's gallery, or else in the browser's file picker. Returns and
 * throws the same as `takePhoto`.
 */
export const pickImage = async () => (await imageFromShell('PHOTOS')) ?? imageFromFile('PHOTOS')
