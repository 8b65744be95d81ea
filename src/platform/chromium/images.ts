import { readFileSync } from 'node:fs'
import { basename, extname } from 'node:path'
import type { Images, SystemImage } from '../images.ts'

const pngStart = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])

function fromPng(bytes: Uint8Array, scaleFactor = 1, template = false): SystemImage | null {
  const png = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  // The size is at a fixed offset in the PNG's first chunk.
  if (png.length < 24 || !png.subarray(0, 8).equals(pngStart)) return null
  const [width, height] = [png.readUInt32BE(16), png.readUInt32BE(20)]
  if (!width || !height) return null
  return {
    width: Math.round(width / scaleFactor),
    height: Math.round(height / scaleFactor),
    png: bytes,
    template,
  }
}

export const images: Images = {
  fromFile(path) {
    // The system reads the template flag and the scale from the file name: "trayTemplate@2x.png".
    const [, template, scale] = /(Template)?(?:@(\d)x)?$/.exec(basename(path, extname(path)))!
    try {
      return fromPng(readFileSync(path), Number(scale ?? 1), template !== undefined)
    } catch {
      return null
    }
  },
  fromPng: (png, options) => fromPng(png, options?.scaleFactor, options?.template),
  // Practice apps have no icon files.
  fileIcon: async () => null,
}
