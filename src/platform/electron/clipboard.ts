import { ClipboardItem, clipboard } from 'electron'
import type { Clipboard, Clips } from '../clipboard.ts'
import { readCopiedFiles, writeCopiedFiles } from './copied-files.ts'

async function readForm(item: ClipboardItem, type: string): Promise<Clips | undefined> {
  if (type === 'text/uri-list') return { files: await readCopiedFiles() }
  const form = (await item.getType(type)) as Blob
  if (type === 'text/plain') return { text: await form.text() }
  if (type === 'text/html') return { html: await form.text() }
  if (type === 'text/rtf') return { rtf: await form.text() }
  return type === 'image/png' ? { image: await form.bytes() } : undefined
}

export function createClipboard(): Clipboard {
  return {
    readText: () => clipboard.readText(),
    writeText: (text) => clipboard.writeText(text),
    async read() {
      const items = await clipboard.read()
      const forms = await Promise.all(
        items.flatMap((item) => item.types.map((type) => readForm(item, type).catch(() => undefined))),
      )
      return Object.assign({}, ...forms, forms.includes(undefined) && { lossy: true })
    },
    async write({ text, html, rtf, image, files }) {
      if (files) return writeCopiedFiles(files)
      const forms = {
        ...(text === undefined ? {} : { 'text/plain': text }),
        ...(html === undefined ? {} : { 'text/html': html }),
        ...(rtf === undefined ? {} : { 'text/rtf': rtf }),
        ...(image ? { 'image/png': new Blob([new Uint8Array(image)], { type: 'image/png' }) } : {}),
      }
      if (Object.keys(forms).length > 0) await clipboard.write([new ClipboardItem(forms)])
      else clipboard.clear()
    },
  }
}
