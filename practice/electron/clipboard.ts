/*
 * Holds the clipboard in memory as one list of items, each with its content by MIME type. Text and
 * items share that list, so either kind of write replaces the other.
 */
import type { Strict } from './strict.ts'

interface Item {
  types: string[]
  getType(type: string): Promise<Blob>
}

export function createClipboard({ object, constructable }: Strict) {
  let items: Item[] = []
  const createItem = (forms: Record<string, string | Blob>): Item =>
    object('ClipboardItem', {
      types: Object.keys(forms),
      getType: async (type: string) => new Blob([forms[type]!], { type }),
    })

  return {
    ClipboardItem: constructable('ClipboardItem', createItem),
    clipboard: object('Clipboard', {
      async readText() {
        // The first item with plain text counts; without one the result is an empty string.
        const item = items.find(({ types }) => types.includes('text/plain'))
        return item ? (await item.getType('text/plain')).text() : ''
      },
      async writeText(text: string) {
        items = [createItem({ 'text/plain': text })]
      },
      has: async () => false,
      read: async () => items,
      async write(next: Item[]) {
        items = next
      },
      clear() {
        items = []
      },
    }),
  }
}
