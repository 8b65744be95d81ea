import type { Clips } from '../../../src/platform/chromium/protocol.ts'

const CHANGE_TIMEOUT_MS = 500

/** The engine's clipboard knows neither of these, so they are kept beside it. */
type Beside = Pick<Clips, 'rtf' | 'files'>

/** By this format name a password manager asks other programs not to keep the text. */
const CONCEALED = 'ConcealedType'

/** Emits whenever anything is copied. */
type ChangingClipboard = Clipboard & EventTarget

const bytesOf = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))

async function textOf(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer())
  let text = ''
  for (const byte of bytes) text += String.fromCharCode(byte)
  return btoa(text)
}

/** The clipboard's content in all formats, and its change count. */
export function createPasteboard(clipboard = navigator.clipboard as ChangingClipboard) {
  let changes = 1
  let beside: Beside = {}
  let isConcealed = false
  let written: (() => void) | undefined

  clipboard.addEventListener('clipboardchange', (event) => {
    // The engine also fires for its first selection, which is empty and is not a copy.
    if (!written && (event as Event & { types: string[] }).types.length === 0) return
    changes++
    if (!written) {
      beside = {}
      isConcealed = false
    }
    written?.()
    written = undefined
  })

  return {
    async write({ rtf, files, concealed = false, ...clips }: Clips & { concealed?: boolean }) {
      const forms: Record<string, Blob> = {}
      const text = clips.text ?? files?.map((path) => path.split('/').at(-1)).join('\n')
      if (text !== undefined) forms['text/plain'] = new Blob([text], { type: 'text/plain' })
      if (clips.html !== undefined) forms['text/html'] = new Blob([clips.html], { type: 'text/html' })
      if (clips.image) forms['image/png'] = new Blob([bytesOf(clips.image)], { type: 'image/png' })
      // Nothing at all is written as an empty text.
      if (Object.keys(forms).length === 0) forms['text/plain'] = new Blob([''], { type: 'text/plain' })
      const changed = new Promise<void>((resolve) => {
        written = resolve
        setTimeout(resolve, CHANGE_TIMEOUT_MS)
      })
      await clipboard.write([new ClipboardItem(forms)])
      await changed
      isConcealed = concealed
      beside = { ...(rtf === undefined ? {} : { rtf }), ...(files ? { files } : {}) }
    },
    /** `changes` counts how often something was copied, by whomever. */
    async state() {
      const items = await clipboard.read()
      const types = items.flatMap((item) => [...item.types])
      if (beside.rtf !== undefined) types.push('text/rtf')
      if (beside.files) types.push('text/uri-list')
      if (isConcealed) types.push(CONCEALED)
      return { changes, types }
    },
    async read(): Promise<Clips> {
      const clips: Clips = {}
      for (const item of await clipboard.read()) {
        for (const type of item.types) {
          const form = await item.getType(type)
          if (type === 'image/png') clips.image = await textOf(form)
          else if (type === 'text/html') clips.html = await form.text()
          else if (type === 'text/plain') clips.text = await form.text()
        }
      }
      if (!clips.text) delete clips.text
      return { ...clips, ...beside }
    },
  }
}
