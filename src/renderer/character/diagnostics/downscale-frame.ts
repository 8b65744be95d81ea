/**
 * Shrinks a picture to at most 1024 pixels on its longer side, then lowers the JPEG quality step
 * by step until the data URI fits; any failure gives undefined instead of an error.
 */
const SIDE_MAX = 1024
const QUALITIES = [0.6, 0.45, 0.3, 0.2]
const MAX_SCREENSHOT_CHARS = 300_000
const SCREENSHOT_PREFIX = 'data:image/jpeg;base64,'

/** The frame as a small JPEG data URI; undefined when it can't be made small enough. */
export async function downscaleFrame(
  frame: string,
  maxChars = MAX_SCREENSHOT_CHARS,
): Promise<string | undefined> {
  if (!globalThis.Image || !globalThis.document) return undefined
  try {
    const image = new Image()
    image.src = frame.startsWith('data:') ? frame : `data:image/png;base64,${frame}`
    await image.decode()
    const longer = Math.max(image.naturalWidth, image.naturalHeight)
    if (longer === 0) return undefined
    const scale = Math.min(1, SIDE_MAX / longer)
    const canvas = document.createElement('canvas')
    // A very flat picture would otherwise round to 0 pixels: 5000x1 scales to a height of 0.2.
    canvas.width = Math.max(1, Math.round(image.naturalWidth * scale))
    canvas.height = Math.max(1, Math.round(image.naturalHeight * scale))
    canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height)
    for (const quality of QUALITIES) {
      const picture = canvas.toDataURL('image/jpeg', quality)
      // A canvas that can't encode JPEG returns a PNG, which the prefix check turns away.
      if (picture.startsWith(SCREENSHOT_PREFIX) && picture.length <= maxChars) return picture
    }
  } catch {
    // The report is sent without the picture.
  }
  return undefined
}
