/*
 * Turns logged asks into a plain-text account for the planner. The ids of the last asks are read
 * from the log, each ask's entries are folded into a record, and every record is written as a
 * headline followed by its turns, their steps, what was said and any refused plans. Long fields
 * are cut one by one, and the whole text is cut once more at the end.
 */
import { cutCharsSafe, ellipsize } from '../../../../shared/util/cut-text.ts'
import { agoPhrase } from '../../../projects/git/latest-commit-lines.ts'
import type { ActionLog } from '../../loop/action-log/action-log.ts'
import { type AskRecord, foldRecord, type RecordedStep } from '../../loop/history/ask-record.ts'

const ASKS_MAX = 5
const STEPS_MAX = 6
const TEXT_MAX = 8000

/**
 * The output is added only when the step was not verified, as in "open Mail: failed (error:
 * not_found) -> no such app".
 */
function stepLine({ target, result }: RecordedStep): string {
  const { tool, state, error, out } = result
  return [
    `     - ${tool}`,
    target && ` ${cutCharsSafe(target, 80)}`,
    `: ${state}`,
    error && ` (error: ${cutCharsSafe(error, 100)})`,
    out && state !== 'verified' && ` -> ${cutCharsSafe(out, 100)}`,
  ]
    .filter(Boolean)
    .join('')
}

function turnLines({ steps }: AskRecord, of: AskRecord['turns'][number]): string[] {
  const { turn, model, lane, reading, why, ask, error } = of
  const about = [
    reading && `reading: ${cutCharsSafe(reading, 220)}`,
    why && `why: ${cutCharsSafe(why, 220)}`,
    ask && `asked: ${cutCharsSafe(ask, 160)}`,
    error && `plan error: ${cutCharsSafe(error, 80)}`,
  ].filter(Boolean)
  // Steps are stored on the record, not on the turn, so they are matched by turn number.
  const ran = steps.filter((step) => step.turn === turn)
  // Zero or negative when all steps fit, and then no "more" line is added.
  const more = ran.length - STEPS_MAX
  return [
    `   turn ${turn}${model ? `, model ${model}` : ''}${lane ? `, ${lane} planner` : ''}${about.length > 0 ? `: ${about.join(' | ')}` : ''}`,
    ...ran.slice(0, STEPS_MAX).map(stepLine),
    ...(more > 0 ? [`     - …${more} more step(s)`] : []),
  ]
}

function recordLines(record: AskRecord, index: number, now: number): string[] {
  const { said, started_at, via, outcome, turns, spoken, refusals = [] } = record
  const status = outcome.status === 'done' ? `done/${outcome.done_basis}` : outcome.status
  // Acknowledgements say nothing about the result, so they are not quoted.
  const lines = spoken.filter(({ kind }) => kind !== 'ack').map(({ text }) => text)
  const length = `${outcome.turns} turn(s), ${(outcome.ms / 1000).toFixed(1)}s`
  return [
    `${index + 1}. "${cutCharsSafe(said, 200)}" (${agoPhrase(started_at, now)}, ${via}) ended ${status}, ${length}`,
    ...turns.flatMap((turn) => turnLines(record, turn)),
    ...(lines.length > 0 ? [`   Jarn said: ${cutCharsSafe(lines.join(' / '), 240)}`] : []),
    ...(refusals.length > 0
      ? [
          `   refused plans: ${refusals
            .slice(0, 3)
            .map((refusal) => cutCharsSafe(refusal, 60))
            .join(', ')}`,
        ]
      : []),
  ]
}

/** How the earlier asks went and why, for a planner that has to explain itself. The newest record comes first. */
export function recentAsksText(records: readonly AskRecord[], now: number): string {
  if (records.length === 0) return 'No earlier asks are on record on this Mac.'
  const head = `The last ${records.length} ask(s) before this one, newest first. This is the whole record: explain only from it.`
  // The newest record comes first, so the cut drops the oldest ones.
  return ellipsize(
    [head, ...records.flatMap((record, index) => recordLines(record, index, now))].join('\n'),
    TEXT_MAX,
  )
}

/** The record of the asks before this one. */
export async function recentAsksFromLog(
  log: Pick<ActionLog, 'thread' | 'entries'>,
  askId: string,
): Promise<string> {
  // One extra ask is read because the current one may be among them, and it is removed below.
  // Without the extra, only four earlier asks would remain.
  const thread = await log.thread(ASKS_MAX + 1)
  const ids = thread.map(({ ask_id }) => ask_id).filter((id) => id !== askId)
  // Taking the last five and then reversing gives newest first only if the thread runs from oldest
  // to newest. An id whose entries fold to null is dropped afterwards.
  const records = await Promise.all(
    ids
      .slice(-ASKS_MAX)
      .reverse()
      .map(async (id) => foldRecord(await log.entries(id))),
  )
  return recentAsksText(
    records.filter((record) => record !== null),
    Date.now(),
  )
}
