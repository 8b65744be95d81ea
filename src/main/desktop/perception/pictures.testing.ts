import sharp from 'sharp'

export const plainImage = (width: number, height: number, background = 'white') =>
  sharp({ create: { width, height, channels: 3, background } })

/** The red level of the pixel at these fractions of the image, rounded to hide JPEG noise. */
export async function levelAt(image: Uint8Array | string, x: number, y: number): Promise<number> {
  const bytes = typeof image === 'string' ? Buffer.from(image, 'base64') : image
  const { data, info } = await sharp(bytes).raw().toBuffer({ resolveWithObject: true })
  const level = data[(Math.floor(y * info.height) * info.width + Math.floor(x * info.width)) * info.channels]!
  return Math.round(level / 15) * 15
}

export const passwordRow = (x: number, y: number, w: number, h: number) => ({
  index: 0,
  inViewport: true,
  tag: 'textfield',
  label: 'Key word',
  value: 'lantern',
  ax: { subrole: 'AXSecureTextField' },
  bbox: { x, y, w, h },
})
