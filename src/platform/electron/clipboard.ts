import { ClipboardItem, clipboard } from 'electron'
import type { Clipboard, Clips } from '../clipboard.ts'
import { readCopiedFiles, writeCopiedFiles } from './copied-files.ts'

const TEXT_FORMS: Record<string, keyof Clips> = {
  'text/plain': 'text',
  'text/html': 'html',
  'text/rtf': 'rtf',
}

const formatOf = (name: string) => `electron application/osclipboard;format="${name}"`
/** Programs on Windows add one of these formats to a password. The first one allows the history unless it is 0. */
const HISTORY = formatOf('CanIncludeInClipboardHistory')
const NO_MONITORS = formatOf('ExcludeClipboardContentFromMonitorProcessing')

async function isConcealed(): Promise<boolean> {
  if (await clipboard.has(NO_MONITORS)) return true
  if (!(await clipboard.has(HISTORY))) return false
  try {
    const [item] = await clipboard.read()
    const value = await ((await item!.getType(HISTORY)) as Blob).bytes()
    return value.every((byte) => byte === 0)
  } catch {
    return true
  }
}

/** Only supported formats are fetched: an application may take seconds to render a private one. */
async function readForm(item: ClipboardItem, type: string): Promise<Clips | undefined> {
  if (type === 'text/uri-list') {
    const files = await readCopiedFiles()
    // Files are written without the other formats, so an empty list would clear the clipboard when restored.
    return files.length > 0 ? { files } : undefined
  }
  if (type === 'image/png') return { image: await (await item.getType(type)).bytes() }
  const name = TEXT_FORMS[type]
  return name && { [name]: await ((await item.getType(type)) as Blob).text() }
}

export function createClipboard(): Clipboard {
  return {
    readText: () => clipboard.readText(),
    writeText: (text) => clipboard.writeText(text),
    ...(process.platform === 'win32' && { isConcealed }),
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
