/*
 * Reads the selected text, then writes it to the clipboard, and answers a failed read or write
 * with a sentence in `message` instead of rejecting.
 */
import type { Back, Clipboard, Texts } from '../back.ts'
import type { Command } from './command.ts'

export const QUICK_COPY = 'quick-copy-to-self'

/** Copies the selected text to the clipboard, which a Mac also offers on the user's other devices. */
export const createQuickCopyCommand =
  (texts: Texts, write: NonNullable<Clipboard['write']>, { isTrusted }: Pick<Back, 'isTrusted'>): Command =>
  async () => {
    const failed = (message: string) => ({ ok: false, message })
    if (!isTrusted()) return failed('Jarn needs Accessibility to read the selected text.')
    const text = await texts.selected().catch(() => undefined)
    // A rejected read arrives here as undefined too, while an empty string means that nothing is
    // selected and goes on to the next check.
    if (text === undefined) return failed('The app doesn’t tell which text is selected.')
    if (!text) return failed('No text is selected.')
    try {
      await write(text)
    } catch {
      return failed('The selected text couldn’t be copied.')
    }
    return { ok: true, message: 'The selected text is on the clipboard.' }
  }
