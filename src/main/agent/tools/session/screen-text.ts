import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { printedByAgent } from '../../../coding/session-work/agent-screen.ts'
import type { SessionHandle } from '../../names/handles.ts'
import type { SessionToolDeps } from './deps.ts'

const ANCHORS = [400, 160, 60]
/** A question and the hints above the input box go away with the next text. */
const PASSING_LINES = 20
const ANCHOR_MIN = 20
export const OUT_MAX = 4000

/** The end of what a session printed, marked as data for the planner. */
export const printed = (id: string, text: string, max = OUT_MAX): string =>
  wrapUntrusted(`session ${id}`, cutCharsSafe(text.trimEnd().slice(-max), max))

/** What a session shows; null when it can't be read. */
export async function screenOf(
  { readTty, readText }: Pick<SessionToolDeps, 'readTty' | 'readText'>,
  handle: SessionHandle,
): Promise<string | null> {
  const text = handle.tty ? await readTty(handle.tty, handle.app).catch(() => null) : null
  return text ?? (await readText(handle).catch(() => null))
}

/** What a screen shows beyond an earlier one. */
export function newSince(before: string, after: string): string {
  const [old, now] = [before, after].map((screen) => printedByAgent(screen).trimEnd()) as [string, string]
  if (!now || old === now) return ''
  // The prompt of a cleared shell stands at the end again.
  if (now.startsWith(old)) return now.slice(old.length).trim()
  for (const length of ANCHORS) {
    let end = old
    for (let dropped = 0; dropped <= PASSING_LINES; dropped++) {
      const anchor = end.slice(-length)
      const at = dropped > 0 && anchor.length < ANCHOR_MIN ? -1 : now.lastIndexOf(anchor)
      if (at >= 0) return now.slice(at + anchor.length).trim()
      end = end.slice(0, Math.max(0, end.lastIndexOf('\n'))).trimEnd()
    }
  }
  return now.trim()
}
