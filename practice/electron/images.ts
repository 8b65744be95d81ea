/*
 * Plays Electron's native images on top of the application's own image code. A path, PNG bytes or
 * a raw bitmap all end in one adapter, which wraps the image found, or null for an empty one, in a
 * strict object. A bitmap is encoded as PNG first, so that it goes the same way.
 */
import { images } from '../../src/platform/chromium/images.ts'
import type { SystemImage } from '../../src/platform/images.ts'
import { encodePng } from './encode-png.ts'
import type { Strict } from './strict.ts'

export type FakeImages = ReturnType<typeof createImages>

/** Images that know their size and keep their bytes. Their pixels are not decoded. */
export function createImages(strict: Strict) {
  function adapt(image: SystemImage | null): object {
    let template = image?.template ?? false
    const size = { width: image?.width ?? 0, height: image?.height ?? 0 }
    return strict.object('NativeImage', {
      isEmpty: () => image === null,
      getSize: () => size,
      getScaleFactors: () => (image ? [1] : []),
      toPNG: () => Buffer.from(image?.png ?? []),
      // Zeros of the right length, four bytes a pixel: 16 by 16 gives 1024.
      toBitmap: () => Buffer.alloc(size.width * size.height * 4),
      isTemplateImage: () => template,
      setTemplateImage(on: boolean) {
        template = on
      },
      addRepresentation() {},
    })
  }
  const fromPng = (png: Uint8Array, scaleFactor = 1) => adapt(images.fromPng(png, { scaleFactor }))
  return {
    fromPng,
    module: strict.constructable('NativeImage', () => adapt(null), {
      createEmpty: () => adapt(null),
      createFromPath: (path: string) => adapt(images.fromFile(path)),
      createFromBitmap: (data: Buffer, size: { width: number; height: number }) =>
        fromPng(encodePng(data, size)),
      createFromBuffer: (png: Buffer, { scaleFactor = 1 } = {}) => fromPng(png, scaleFactor),
    }),
  }
}
