import { clipboard } from 'electron'
import type { Clipboard } from '../clipboard.ts'

export function createClipboard(): Clipboard {
  return {
    readText: () => clipboard.readText(),
    writeText: (text) => clipboard.writeText(text),
  }
}
