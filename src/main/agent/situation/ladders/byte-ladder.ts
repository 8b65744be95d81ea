/*
 * Holds the ordered list of cuts that brings a situation under a hard limit in bytes. Each stage
 * gives up something worth more than the stage before, from old thread entries and background apps
 * to the words of the ask. The cuts change the situation they are given, and the query matters in
 * just one of them, the choice of memory rows.
 */
import type { Situation } from '../../../../shared/loop/situation.ts'
import { bm25Rank } from '../../../../shared/ranking/bm25.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { cutBytes } from '../../loop/fitting/byte-cuts.ts'
import {
  type Cut,
  cutUntilFits,
  emptyCalendar,
  isTrajectory,
  keep,
  keepMeansIds,
  narrow,
  remove,
} from '../../loop/fitting/cuts.ts'
import { withShortTexts } from '../../loop/history/thread-entry.ts'
import { LIMITS } from '../limits.ts'

const MEMORY_KEPT = 2

const cutAsk =
  (field: 'said' | 'reading', bytes: number): Cut =>
  ({ ask }) => {
    // A missing or empty field is left as it is, so the cut never adds one.
    if (ask[field]) ask[field] = cutBytes(ask[field], bytes)
  }

function removeReading({ ask }: Situation): void {
  delete ask.reading
}

function shortenThread(situation: Situation): void {
  situation.thread = situation.thread.map(withShortTexts)
}

/** "Make it shorter" is about the latest answer, seldom about the text that was pasted before it. */
function shortenAllButAnswers(situation: Situation): void {
  // The full answer is spread last and so replaces the shortened one.
  situation.thread = situation.thread.map((entry) => ({
    ...withShortTexts(entry),
    ...presentFields({ answer: entry.answer }),
  }))
}

/** Every remembered working path stays; the best other rows fill what room is left. */
const keepBestMemory =
  (query: string): Cut =>
  (situation) => {
    if (situation.memory.length <= MEMORY_KEPT) return
    const paths = situation.memory.filter(isTrajectory)
    const others = situation.memory.filter((row) => !isTrajectory(row))
    // The matches come first in order of score, then the other rows in their own order. The set
    // drops the second copy of a match.
    const ranked = new Set([
      ...bm25Rank(query, others, ({ text }) => text).map(({ item }) => item),
      ...others,
    ])
    // With one path, one other row fits. With three paths the difference is -1, and without the
    // floor of 0 `slice` would keep all but the last of the others.
    narrow(situation, 'memory', [...paths, ...[...ranked].slice(0, Math.max(0, MEMORY_KEPT - paths.length))])
  }

function keepFrontAppOnly(situation: Situation): void {
  // Replacing the whole object also drops the window and anything else known about the front app.
  situation.front = { app: cutCharsSafe(situation.front.app, LIMITS.title) }
}

/** Cuts the situation in place until it is within the limit, whatever the ask is about. */
export function fitBytes(situation: Situation, query = '', limit: number = LIMITS.situationBytes): Situation {
  // The order is the policy, so moving a stage changes what is lost first. A field may come up
  // more than once, each time with less left: `reading` goes to 4000 bytes, then 1500, then away.
  // `said` is cut late, and its last cut, to 256 bytes, is in the final stage.
  const stages: Cut[][] = [
    [keep({ thread: 4 })],
    [shortenAllButAnswers],
    [shortenThread],
    [remove('bg_apps'), keep({ tabs: 1, windows: 1, sessions: 2, services: 0, apps: 10 })],
    [cutAsk('reading', 4000)],
    [cutAsk('reading', 1500)],
    [removeReading],
    [keep({ tabs: 0, windows: 0, sessions: 0, apps: 0 }), emptyCalendar],
    [keepBestMemory(query)],
    [remove('habits', 'threads', 'saved')],
    [keepMeansIds],
    [remove('near_names', 'focus', 'places', 'installed_apps', 'recent_links')],
    [remove('user_skills')],
    [remove('knowledge')],
    [remove('skills')],
    [keep({ memory: 0 })],
    [cutAsk('said', 4000)],
    [keep({ thread: 0 })],
    [remove('git')],
    [remove('terminal_tail')],
    [remove('meta', 'location')],
    [remove('screen_text')],
    [remove('frame')],
    [cutAsk('said', 1000)],
    [cutAsk('said', 256), keepFrontAppOnly],
  ]
  return cutUntilFits(situation, stages, limit)
}
