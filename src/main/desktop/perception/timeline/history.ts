/*
 * Answers a query about earlier screens with text: the store's list is narrowed by recallEntries,
 * and each remaining state becomes one line through formatEntry.
 */
import type { TimelineQuery } from '../../../../shared/desktop/screen-timeline.ts'
import { formatEntry, privateSkipNote } from './describe.ts'
import { recallEntries } from './recall.ts'
import type { ScreenTimelineStore } from './store.ts'

const DIGEST_ITEMS = 24
const OFF =
  'SCREEN HISTORY: off. Jarn keeps no record of earlier screens. If the user asks what was on screen before, say that plainly, and that "Screen history" in the Profile tab switches it on.'

const joined = (...texts: string[]) => texts.filter(Boolean).join('\n')

export type ScreenHistory = ReturnType<typeof createScreenHistory>

/** What the planner reads of the screen's timeline. */
export function createScreenHistory(
  timeline: Pick<ScreenTimelineStore, 'enabled' | 'list' | 'lastPrivateSkip'>,
) {
  return {
    search(query: TimelineQuery, now = Date.now()): string {
      // Checked before anything is listed, so states still held while the timeline is off are not
      // shown.
      if (!timeline.enabled()) return OFF
      const states = recallEntries(timeline.list(), { ...query }, now)
      const lines = states.map((entry) => formatEntry(entry, now, DIGEST_ITEMS))
      // The private note is added whether or not anything matched; when it is empty, joined drops
      // it and leaves no blank line.
      return joined(
        ...(lines.length > 0 ? lines : ['nothing matches that']),
        privateSkipNote(timeline.lastPrivateSkip(), now),
      )
    },
  }
}
