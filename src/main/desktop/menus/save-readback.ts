import { pause } from '../../../shared/util/pause.ts'

const SAVE_READBACK_MS = 2500
const SAVE_READBACK_POLL_MS = 250

/** How applications mark a document that has changes: "Letter — Edited", "● Letter", "*Letter". */
const EDITED_TITLE_RE = /[—–-]\s*edited\s*$|^\s*[●•*]|[●•*]\s*$/i

/** What can be seen of a document from outside; what isn't known is absent. */
export interface DocumentState {
  /** When its file was last written. */
  mtimeMs?: number
  /** The title of its window. */
  title?: string
}

/** "clean": it had no changes before, and has none now. */
export type SaveVerdict = 'saved' | 'not-saved' | 'clean' | 'unverified'

export function saveReadback(
  before: DocumentState | null | undefined,
  after: DocumentState | null | undefined,
): SaveVerdict {
  if (!before || !after) return 'unverified'
  if (before.mtimeMs !== undefined && after.mtimeMs !== undefined && after.mtimeMs > before.mtimeMs)
    return 'saved'
  const [was, is] = [before.title, after.title]
  if (was === undefined || is === undefined || !(was.trim() || is.trim())) return 'unverified'
  if (EDITED_TITLE_RE.test(is)) return 'not-saved'
  return EDITED_TITLE_RE.test(was) ? 'saved' : 'clean'
}

/** Polls until the document is saved, for as long as an application may take to write it. */
export async function awaitSave(
  before: DocumentState | null | undefined,
  read: () => Promise<DocumentState | null | undefined>,
  sleep: (ms: number) => Promise<unknown> = pause,
): Promise<SaveVerdict> {
  for (let waited = 0; ; waited += SAVE_READBACK_POLL_MS) {
    const verdict = saveReadback(before, await read())
    if (verdict !== 'not-saved' || waited + SAVE_READBACK_POLL_MS > SAVE_READBACK_MS) return verdict
    await sleep(SAVE_READBACK_POLL_MS)
  }
}
