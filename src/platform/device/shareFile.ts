/** Whether the system's share panel accepts images. */
export function canSharePictures(): boolean {
  const probe = new File([], 'test.png', { type: 'image/png' })
  return Boolean(navigator.canShare?.({ files: [probe] }))
}

/**
 * Opens the system's share panel for an image. Returns false when it was cancelled, failed or isn't
 * available.
 */
export async function sharePicture(picture: Blob, fileName: string, title: string): Promise<boolean> {
  const files = [new File([picture], fileName, { type: 'image/png' })]
  if (!navigator.canShare?.({ files })) return false
  try {
    await navigator.share({ files, title })
    return true
  } catch (failure) {
    const isCancelled = failure instanceof DOMException && failure.name === 'AbortError'
    if (!isCancelled) console.warn('[share] 图片分享失败', failure)
    return false
  }
}
