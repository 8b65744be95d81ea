import type { ClipboardEvent } from 'react'
import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'

/** The name of a file, or an address, orders nothing, and the words around it need it. */
const SINGLE_NAME = /^[\x21-\x7e]+$/

/** Remembers what was pasted into a text field, to tell it from what the user types there. */
export function createPastedTexts() {
  let pasted: string[] = []
  return {
    onPaste({ clipboardData }: Pick<ClipboardEvent, 'clipboardData'>): void {
      const text = clipboardData.getData('text/plain').trim()
      if (text && !SINGLE_NAME.test(text)) pasted.push(text)
    },

    /** Returns what was typed beside a pasted text, and nothing for a text without one, or that was pasted whole. */
    takeTyped(text: string): string | undefined {
      const typed = pasted.reduce((rest, each) => {
        // A field with one line has no line breaks.
        const anyBlanks = each.split(/\s+/).map(escapeRegExp).join('\\s*')
        return rest.replace(new RegExp(anyBlanks), () => '…')
      }, text)
      pasted = []
      return typed !== text && /[\p{L}\p{N}]/u.test(typed) ? typed.trim() : undefined
    },
  }
}
