/*
 * Decides what a situation gives up, and in which order, when its JSON is over the byte limit. The
 * helpers here make cuts for texts, answers and the front app, and `STAGES` mixes them with the
 * list and field cuts from `cuts.ts`. A field can come up in several stages with ever smaller
 * limits, so `said` goes to 4000, 1000 and then 256 characters. When the stages run out, the
 * situation is returned at whatever size it has.
 */
import type { Situation } from '../../../../shared/loop/situation.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { withoutOutputs } from '../history/thread-entry.ts'
import { type Cut, cutUntilFits, emptyCalendar, keep, keepMeansIds, remove } from './cuts.ts'

/**
 * Counts UTF-8 bytes of the whole JSON, while the text limits in the stages count characters.
 */
const SITUATION_MAX_BYTES = 32 * 1024

const cutText =
  (field: 'knowledge' | 'screen_text', max: number): Cut =>
  (situation) => {
    const text = situation[field]
    if (text) situation[field] = cutCharsSafe(text, max)
  }

/** A copy with one text cut; a `max` of 0 removes it. */
function withCut<Row extends object>(row: Row, field: keyof Row, max: number): Row {
  const text = row[field]
  if (typeof text !== 'string') return row
  const copy = { ...row, [field]: cutCharsSafe(text, max) }
  // An empty text would still take room in the JSON, so the key goes too. It is deleted from the
  // copy, and the caller's row keeps its text.
  if (max === 0) delete copy[field]
  return copy
}

const cutAsk =
  (field: 'said' | 'reading', max: number): Cut =>
  (situation) => {
    situation.ask = withCut(situation.ask, field, max)
  }

const cutAnswers =
  (max: number): Cut =>
  (situation) => {
    // Visuals go at the first call, whatever `max` is; the later call with 0 removes the answers
    // as well.
    situation.thread = situation.thread.map(({ visuals: _, ...row }) => withCut(row, 'answer', max))
  }

function cutOutputs(situation: Situation): void {
  situation.thread = situation.thread.map(withoutOutputs)
}

function keepFrontAppOnly(situation: Situation): void {
  // A new object with the name alone, so whatever else was known about the front app is lost.
  situation.front = { app: cutCharsSafe(situation.front.app, 120) }
  situation.manifest = []
}

/** From what the planner misses least to what it needs most. The size is measured before each row. */
const STAGES: readonly Cut[][] = [
  [cutOutputs],
  [keepMeansIds],
  [remove('bg_apps'), keep({ memory: 4 })],
  [keep({ tabs: 8, windows: 8, sessions: 6, services: 6, apps: 10 })],
  [cutAsk('reading', 1500)],
  [cutAnswers(400)],
  [keep({ thread: 4 })],
  [remove('habits', 'threads', 'saved')],
  [cutAsk('reading', 0)],
  [keep({ tabs: 1, windows: 1, sessions: 2, services: 0, memory: 2 })],
  [remove('near_names', 'focus', 'places')],
  [cutText('knowledge', 1600)],
  [remove('user_skills', 'knowledge')],
  [remove('skills')],
  [keep({ tabs: 0, windows: 0, sessions: 0, apps: 0, memory: 0 }), emptyCalendar],
  [cutAsk('said', 4000)],
  [cutAnswers(0)],
  [keep({ thread: 0 })],
  [remove('git', 'terminal_tail')],
  [cutText('screen_text', 800)],
  [remove('screen_text')],
  [remove('frame')],
  [cutAsk('said', 1000)],
  [cutAsk('said', 256), keepFrontAppOnly],
]

/** Cuts the situation in place until its JSON fits, counting dropped rows in `more`. Nested values are replaced. */
export function fitSituationBytes(situation: Situation, maxBytes = SITUATION_MAX_BYTES): Situation {
  return cutUntilFits(situation, STAGES, maxBytes)
}
