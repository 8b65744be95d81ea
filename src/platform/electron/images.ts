/*
 * Converts Electron's images into plain objects with a size and PNG bytes, and remembers the
 * native image behind each one for `nativeOf`.
 */
import { app, type NativeImage, nativeImage } from 'electron'
import type { Images, SystemImage } from '../images.ts'

/**
 * Keyed by identity: a copy of an image isn't found and gives an empty native image. Weak keys let
 * the native image go with its object.
 */
const natives = new WeakMap<SystemImage, NativeImage>()

/** Returns the native image, with its high-resolution variants. */
export function nativeOf(image: SystemImage | null): NativeImage {
  return (image && natives.get(image)) ?? nativeImage.createEmpty()
}

function adapt(native: NativeImage): SystemImage | null {
  // Electron returns an empty image for a file or data that it can't decode; callers get null
  // instead.
  if (native.isEmpty()) return null
  const image = { ...native.getSize(), png: native.toPNG(), template: native.isTemplateImage() }
  natives.set(image, native)
  return image
}

export function createImages(): Images {
  return {
    fromFile: (path) => adapt(nativeImage.createFromPath(path)),
    fromPng(png, { scaleFactor = 1, template = false } = {}) {
      // With a scale factor of 2, a PNG of 32 by 32 pixels has a size of 16 by 16.
      const native = nativeImage.createFromBuffer(Buffer.from(png), { scaleFactor })
      // Must precede `adapt`, which copies the flag into the result.
      native.setTemplateImage(template)
      return adapt(native)
    },
    async fileIcon(path) {
      const icon = await app.getFileIcon(path).catch(() => null)
      return icon && !icon.isEmpty() ? icon.toPNG() : null
    },
  }
}
