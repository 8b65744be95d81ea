import { type NativeImage, nativeImage } from 'electron'

const BYTES_PER_PIXEL = 4

/** Returns the same shape in white, for a dark taskbar. */
export function inWhite(image: NativeImage): NativeImage {
  const white = nativeImage.createEmpty()
  for (const scaleFactor of image.getScaleFactors()) {
    const buffer = image.toBitmap({ scaleFactor })
    // Colours are premultiplied, so white has the value of the alpha channel, which comes last.
    for (let pixel = 0; pixel < buffer.length; pixel += BYTES_PER_PIXEL)
      buffer.fill(buffer[pixel + 3]!, pixel, pixel + 3)
    const width = Math.round(image.getSize(scaleFactor).width * scaleFactor)
    const height = buffer.length / BYTES_PER_PIXEL / width
    white.addRepresentation({ scaleFactor, width, height, buffer })
  }
  return white
}
