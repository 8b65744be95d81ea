import type { MemoryRow, Situation, TrimmedList } from '../../../../shared/loop/situation.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { meansId } from './compact-means.ts'

export const SITUATION_MAX_BYTES = 32 * 1024

type Cut = (situation: Situation) => void
type OptionalField = {
  [Key in keyof Situation]-?: undefined extends Situation[Key] ? Key : never
}[keyof Situation]

const isTrajectory = ({ id, text }: MemoryRow): boolean =>
  id.startsWith('traj-') || text.startsWith('PRIOR WORKING PATH')

/** The rows of a list, in the order in which they deserve to stay. */
function rowsToKeep(situation: Situation, list: TrimmedList, count: number): unknown[] {
  const { thread, memory } = situation
  if (list === 'thread') return thread.slice(thread.length - count)
  if (list !== 'memory') return situation[list].slice(0, count)
  return [...memory.filter(isTrajectory), ...memory.filter((row) => !isTrajectory(row))].slice(0, count)
}

const keep =
  (counts: Partial<Record<TrimmedList, number>>): Cut =>
  (situation) => {
    for (const [list, count] of Object.entries(counts) as [TrimmedList, number][]) {
      const dropped = situation[list].length - count
      if (dropped <= 0) continue
      Object.assign(situation, { [list]: rowsToKeep(situation, list, count) })
      situation.more = { ...situation.more, [list]: (situation.more?.[list] ?? 0) + dropped }
    }
  }

const remove =
  (...fields: OptionalField[]): Cut =>
  (situation) => {
    for (const field of fields) delete situation[field]
  }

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
    situation.thread = situation.thread.map((row) => withCut(row, 'answer', max))
  }

function keepMeansIds(situation: Situation): void {
  const { means } = situation
  const idOnly = (line: string) =>
    meansId(line) ? line.slice(0, line.indexOf(':') + 1) : cutCharsSafe(line, 32)
  if (means) situation.means = { ...means, read: means.read.map(idOnly), act: means.act.map(idOnly) }
}

function emptyCalendar(situation: Situation): void {
  situation.calendar = {}
}

function keepFrontAppOnly(situation: Situation): void {
  situation.front = { app: cutCharsSafe(situation.front.app, 120) }
  situation.manifest = []
}

/** From what the planner misses least to what it needs most. The size is measured before each row. */
const STAGES: readonly Cut[][] = [
  [keepMeansIds],
  [remove('bg_apps'), keep({ memory: 4 })],
  [keep({ tabs: 8, windows: 8, sessions: 6, services: 6, apps: 10 })],
  [cutAsk('reading', 1500)],
  [cutAnswers(400)],
  [keep({ thread: 4 })],
  [remove('habits', 'threads')],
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
  for (const cuts of STAGES) {
    if (Buffer.byteLength(JSON.stringify(situation)) <= maxBytes) break
    for (const cut of cuts) cut(situation)
  }
  return situation
}
