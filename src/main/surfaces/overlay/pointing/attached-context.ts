import type { AttachedContext } from '../../../../shared/ipc/pointing.ts'
import type { Attachments } from '../../island/attachments.ts'
import type { PointingHold } from './hold.ts'
import { markDataUrl, pointingNote } from './mark.ts'

const CONTEXT_WAIT_MS = 1500
const PENDING_WAIT_MS = 1200

/** What goes with an ask: its pointing mark and the files that the user attached. */
export function createAttachedContext(hold: PointingHold, files: Attachments) {
  return {
    notePointingAskStart: hold.notePointingAskStart,
    hasMarkFor: hold.hasMarkFor,

    /** With `background`, the files alone. */
    async attachedContextSettled(askId: string | undefined, background = false): Promise<AttachedContext> {
      const mark = background ? undefined : await hold.markFor(askId, CONTEXT_WAIT_MS)
      const { text, images } = files.attachedFiles(askId)
      if (!mark) return { text, images }
      const pointing = markDataUrl(mark)
      return { text: `${pointingNote(mark)}\n\n${text}`, images: [pointing, ...images], pointing }
    },

    /** The attached files themselves, for background tasks, which read them whole. */
    files: { paths: files.paths, clear: files.clearAll },

    /** The marked picture as a data URL, for the live voice line, which asks before an ask has started. */
    async pointingMarkPending(): Promise<string | null> {
      const mark = await hold.pendingMark(PENDING_WAIT_MS)
      return mark ? markDataUrl(mark) : null
    },

    /** Removes the ask's mark and the files that it read. */
    clearAttachments(askId: string): void {
      files.clearReadBy(askId)
      hold.consume(askId)
    },

    /** For a change of account. */
    clearAll(): void {
      files.clearAll()
      hold.closeHold('the account changed')
    },
  }
}
