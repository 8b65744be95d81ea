import type { Clipboard } from '../../../platform/clipboard.ts'
import type { ClipboardWriteResult } from '../../../shared/ipc/registry.ts'
import { withClipboardBorrow } from './clipboard-borrow.ts'

export const DELIBERATE_COPY_MAX_CHARS = 1_000_000

const refused = (error: string): ClipboardWriteResult => ({ ok: false, verified: false, error })

/** Allows for Windows line endings. */
const comparable = (text: string) => text.replace(/\r\n?/g, '\n').trimEnd()

/** Copies what the user asked for; it stays on the clipboard. */
export async function writeClipboardForUser(
  text: string,
  clipboard: Pick<Clipboard, 'readText' | 'writeText'>,
): Promise<ClipboardWriteResult> {
  if (!text.trim()) return refused('empty')
  if (text.length > DELIBERATE_COPY_MAX_CHARS) return refused('too-long')
  return withClipboardBorrow(async () => {
    try {
      await clipboard.writeText(text)
    } catch {
      return refused('write-failed')
    }
    const held = await clipboard.readText().catch(() => '')
    return { ok: true, verified: comparable(held) === comparable(text) }
  })
}
