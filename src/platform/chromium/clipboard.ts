/*
 * Reads and writes the Mac's clipboard through calls, with an image's bytes as base64 text on the
 * way.
 */
import type { Clipboard } from '../clipboard.ts'
import type { Mac } from './mac.ts'

export function createClipboard(mac: Pick<Mac, 'call'>): Clipboard {
  return {
    readText: () => mac.call('readClipboard'),
    writeText: (text) => mac.call('writeClipboard', { text }),
    async read() {
      const { image, ...clips } = await mac.call('readClips')
      return image ? { ...clips, image: Buffer.from(image, 'base64') } : clips
    },
    write({ image, files, ...clips }) {
      // Files win: text or an image given with them isn't sent, even when the list is empty.
      if (files) return mac.call('writeClips', { files })
      const picture = image && { image: Buffer.from(image).toString('base64') }
      return mac.call('writeClips', { ...clips, ...picture })
    },
  }
}
