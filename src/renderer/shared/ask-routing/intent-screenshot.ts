/** Makes a JPEG of at most so many Base64 characters from an image; undefined when that fails. */
export type Downscale = (base64: string, maxChars: number) => Promise<string | undefined>

/** The longest screenshot, in Base64 characters, that the router is known to take. */
let learnedIntentCap = 700_000

const DOWNSCALE_TRIES = 4
const JPEG_QUALITY = 0.72

const inKb = (base64: string) => Math.round(base64.length / 1024)

/** Keeps later screenshots below one that the router refused for its size. */
export function learnIntentScreenshotCap(refusedLength: number): void {
  learnedIntentCap = Math.min(learnedIntentCap, Math.floor(refusedLength * 0.8))
}

/** Fits a screenshot to the router's limit. Returns an empty string when it can't be made small enough. */
export async function fitIntentScreenshot(
  image: string,
  downscale: Downscale = canvasDownscale,
): Promise<string> {
  const base64 = image.replace(/^data:image\/[\w.+-]+;base64,/i, '')
  if (base64.length <= learnedIntentCap) return base64
  const smaller = await downscale(base64, learnedIntentCap)
  if (smaller && smaller.length <= learnedIntentCap) {
    console.log(
      `[jarn-route] screenshot downscaled ${inKb(base64)} KB to ${inKb(smaller)} KB to fit the router`,
    )
    return smaller
  }
  console.log(
    `[jarn-route] screenshot ${inKb(base64)} KB over the router's cap and could not be downscaled; routing without it`,
  )
  return ''
}

function toBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^.*,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

export async function canvasDownscale(base64: string, maxChars: number): Promise<string | undefined> {
  try {
    const image = new Image()
    // The browser detects PNG or JPEG from the bytes.
    image.src = `data:image/png;base64,${base64}`
    await image.decode()
    let scale = Math.min(1, Math.sqrt(maxChars / base64.length) * 0.95)
    for (let attempt = 0; attempt < DOWNSCALE_TRIES; attempt++, scale *= 0.8) {
      const width = Math.max(1, Math.round(image.width * scale))
      const height = Math.max(1, Math.round(image.height * scale))
      const canvas = new OffscreenCanvas(width, height)
      canvas.getContext('2d')!.drawImage(image, 0, 0, width, height)
      const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: JPEG_QUALITY })
      const smaller = await toBase64(jpeg)
      if (smaller.length <= maxChars) return smaller
    }
  } catch {
    // The router is asked without the picture.
  }
  return undefined
}
