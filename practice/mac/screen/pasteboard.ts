import type { Clips } from '../../../src/platform/chromium/protocol.ts'

/** What the engine's clipboard has no format for. */
interface Extras extends Pick<Clips, 'rtf' | 'files'> {
  concealed: boolean
}

/**
 * Every write from here adds this format. It holds the extras, and any other copy removes it together with the rest of
 * the content.
 */
const EXTRAS_TYPE = 'web application/x-practice-extras+json'

/** By this format name a password manager asks other programs not to keep the text. */
const CONCEALED = 'ConcealedType'

/** Emits some time after anything is copied. */
type ChangingClipboard = Clipboard & EventTarget

const bytesOf = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))

async function textOf(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer())
  let text = ''
  for (const byte of bytes) text += String.fromCharCode(byte)
  return btoa(text)
}

async function extrasOf(items: ClipboardItem[]): Promise<Extras | undefined> {
  const item = items.find(({ types }) => types.includes(EXTRAS_TYPE))
  return item && JSON.parse(await (await item.getType(EXTRAS_TYPE)).text())
}

/** The clipboard's content in all formats, and its change count. */
export function createPasteboard(clipboard = navigator.clipboard as ChangingClipboard) {
  let changes = 1
  let counted = Promise.resolve()

  async function countForeignCopy(): Promise<void> {
    // The event may also be that of a write from here, which has counted itself.
    if (!(await extrasOf(await clipboard.read()))) changes++
  }

  clipboard.addEventListener('clipboardchange', (event) => {
    // The engine also fires for its first selection, which is empty and is not a copy.
    if ((event as Event & { types: string[] }).types.length === 0) return
    counted = counted.then(countForeignCopy).catch(reportError)
  })

  return {
    async write({ rtf, files, concealed = false, ...clips }: Clips & { concealed?: boolean }) {
      const extras: Extras = { rtf, files, concealed }
      const forms: Record<string, Blob> = {
        [EXTRAS_TYPE]: new Blob([JSON.stringify(extras)], { type: EXTRAS_TYPE }),
      }
      const text = clips.text ?? files?.map((path) => path.split('/').at(-1)).join('\n')
      if (text !== undefined) forms['text/plain'] = new Blob([text], { type: 'text/plain' })
      if (clips.html !== undefined) forms['text/html'] = new Blob([clips.html], { type: 'text/html' })
      if (clips.image) forms['image/png'] = new Blob([bytesOf(clips.image)], { type: 'image/png' })
      // Nothing at all is written as an empty text.
      if (Object.keys(forms).length === 1) forms['text/plain'] = new Blob([''], { type: 'text/plain' })
      await clipboard.write([new ClipboardItem(forms)])
      changes++
      // The engine resolves a write before it has taken effect, but answers a read after it.
      await clipboard.readText()
    },
    /** `changes` counts how often something was copied, by whomever. */
    async state() {
      const items = await clipboard.read()
      const types = items.flatMap((item) => [...item.types]).filter((type) => type !== EXTRAS_TYPE)
      const { rtf, files, concealed } = (await extrasOf(items)) ?? {}
      if (rtf !== undefined) types.push('text/rtf')
      if (files) types.push('text/uri-list')
      if (concealed) types.push(CONCEALED)
      await counted
      return { changes, types }
    },
    async read(): Promise<Clips> {
      const clips: Clips = {}
      const items = await clipboard.read()
      for (const item of items) {
        for (const type of item.types) {
          const form = await item.getType(type)
          if (type === 'image/png') clips.image = await textOf(form)
          else if (type === 'text/html') clips.html = await form.text()
          else if (type === 'text/plain') clips.text = await form.text()
        }
      }
      if (!clips.text) delete clips.text
      const { concealed: _, ...beside } = (await extrasOf(items)) ?? {}
      return { ...clips, ...beside }
    },
  }
}
