const UNREADABLE = '图片无法读取，请换一张'

function open(address: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error(UNREADABLE))
    image.src = address
  })
}

/**
 * Scales a photo down to at most `longest` pixels per side, small enough for the outbox. Returns a JPEG data
 * URL, and throws if the file isn't an image.
 */
export async function scaledPhoto(photo: Blob, longest = 1200): Promise<string> {
  const address = URL.createObjectURL(photo)
  try {
    const image = await open(address)
    const scale = Math.min(1, longest / Math.max(image.width, image.height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(image.width * scale)
    canvas.height = Math.round(image.height * scale)
    const paper = canvas.getContext('2d')
    if (!paper) throw new Error(UNREADABLE)
    // JPEG has no transparency: without this, transparent parts would turn black.
    paper.fillStyle = 'white'
    paper.fillRect(0, 0, canvas.width, canvas.height)
    paper.drawImage(image, 0, 0, canvas.width, canvas.height)
    return canvas.toDataURL('image/jpeg', 0.85)
  } finally {
    URL.revokeObjectURL(address)
  }
}
