/*
 * Round-trips clips through a fake Electron clipboard that keeps the written items in memory, then
 * plants items that can be read only in part.
 */
import { expect, it, vi } from 'vitest'

type Forms = Record<string, string | Blob>

/** Like Electron's, it returns each format as a blob. */
class ClipboardItem {
  readonly forms: Forms
  constructor(forms: Forms) {
    this.forms = forms
  }
  get types() {
    return Object.keys(this.forms)
  }
  async getType(type: string) {
    const form = this.forms[type]!
    // The format is listed in `types`, yet fetching it fails.
    if (form === 'promised') throw new Error('its application has ended')
    return typeof form === 'string' ? new Blob([form]) : form
  }
}

it('writes all formats as one entry, and flags formats that it can’t read', async () => {
  let items: ClipboardItem[] = []
  const write = async (next: ClipboardItem[]) => {
    items = next
  }
  // `doMock` isn't hoisted, so the factory can use the class and `items`, but it has to run before
  // the import below.
  vi.doMock('electron', () => ({
    ClipboardItem,
    clipboard: { read: async () => items, write, clear: () => write([]) },
  }))
  vi.doMock('./copied-files.ts', () => ({ readCopiedFiles: async () => [] }))
  const clipboard = (await import('./clipboard.ts')).createClipboard()

  const copied = { text: 'é', html: '<b>é</b>', rtf: '{\\rtf1}', image: new Uint8Array([1, 2]) }
  await clipboard.write(copied)
  expect(items.map(({ types }) => types)).toEqual([['text/plain', 'text/html', 'text/rtf', 'image/png']])
  expect(await clipboard.read()).toEqual(copied)
  // With no format to write, the clipboard is cleared instead. Reading it then gives an empty
  // object without `lossy`, since nothing was left out.
  await clipboard.write({})
  expect(await clipboard.read()).toEqual({})

  // An unsupported format, one that fails and a file list without files each yield nothing, while
  // the text beside them survives.
  for (const [type, form] of [
    ['image/svg+xml', '<svg/>'],
    ['text/html', 'promised'],
    ['text/uri-list', 'https://example.com/'],
  ] as const) {
    items = [new ClipboardItem({ 'text/plain': 'é', [type]: form })]
    expect(await clipboard.read()).toEqual({ text: 'é', lossy: true })
  }
})
