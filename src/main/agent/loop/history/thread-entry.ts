import type { ThreadEntry, ThreadStep } from '../../../../shared/loop/situation.ts'
import { isWorkingPhrase } from '../../../../shared/loop/wording/phrases.ts'
import { closeUntrusted } from '../../../../shared/safety/untrusted.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { ActionLogEntry } from '../action-log/entries.ts'
import { cutBytes } from '../fitting/byte-cuts.ts'
import { type AskRecord, foldRecord, type RecordedStep } from './ask-record.ts'

const THREAD_SENT_MAX = 300
const THREAD_OUTPUT_MAX = 600
/** Of all asks together, with some room for the "…" of texts that were cut. */
const OUTPUTS_BYTES = 6100
/** What their steps returned helps a later ask. What a look saw may have been closed since. */
const KEEPS_OUTPUT = ['files', 'run', 'session', 'projects', 'service', 'docs_fetch']
const THREAD_SAID_MAX = 300
const THREAD_ANSWER_MAX = 1200
const THREAD_VISUALS_MAX = 1200
/** In bytes, since the Situation has a limit in bytes and some scripts take three for a character. */
const LATEST_TEXT_BYTES = 6000
const LATEST_VISUALS_BYTES = 3000
const LATEST_OUTPUT_BYTES = 2000
const THREAD_LINKS_MAX = 4

const short = (text: string | undefined, max: number): string => ellipsize(text?.trim() ?? '', max)

function shortBytes(text = '', max: number): string {
  const kept = cutBytes(text.trim(), max)
  return kept.length < text.trim().length ? `${kept.trimEnd()}…` : kept
}

function threadStepOf(
  { result: { tool, state, out }, target, sent, effect }: RecordedStep,
  isWaiting: boolean,
): ThreadStep {
  const isKept = KEEPS_OUTPUT.includes(tool) || (isWaiting && effect === 'read' && tool !== 'answer')
  const output = isKept && state === 'verified' ? closeUntrusted(shortBytes(out, LATEST_OUTPUT_BYTES)) : ''
  return {
    tool,
    ...presentFields({ target: short(target, 80) }),
    state,
    ...presentFields({
      sent: (state === 'verified' || state === 'unverified') && short(sent, THREAD_SENT_MAX),
      read: effect === 'read' && output,
      did: effect !== 'read' && output,
    }),
  }
}

/** An earlier ask as later planners see it. */
export function threadEntryOf(record: AskRecord): ThreadEntry {
  const { status } = record.outcome
  const lastLine = (...kinds: string[]) =>
    record.spoken.findLast((line) => kinds.includes(line.kind) && !isWorkingPhrase(line.text))
  const stepLine = lastLine('step')
  const isWaiting = status === 'needs_user' || status === 'budget'
  // Until an ask is done, its step lines only announce work.
  const endLine = status === 'done' ? lastLine('step', 'fail') : lastLine('fail', 'decline')
  return {
    ask_id: record.ask_id,
    at: new Date(record.started_at).toISOString(),
    said: shortBytes(record.said, LATEST_TEXT_BYTES),
    status,
    steps: [...record.steps.map((step) => threadStepOf(step, isWaiting)), ...record.openSteps],
    outputs: record.artifacts.map((output) => ({ ...output, title: short(output.title, 80) })),
    ...presentFields({
      own: shortBytes(record.own, LATEST_TEXT_BYTES),
      spoken: short(stepLine?.text, 160),
      answer: shortBytes(record.answer?.trim() || endLine?.shown || endLine?.text, LATEST_TEXT_BYTES),
      visuals: shortBytes(record.visuals, LATEST_VISUALS_BYTES),
      links: record.links?.slice(0, THREAD_LINKS_MAX),
      follows: record.follows,
      question: isWaiting && lastLine('question')?.text,
      unfinished: status === 'needs_user' && record.turns.at(-1)?.continues,
      offered: record.offered?.slice(),
      focus: record.focus?.map((item) => ({ ...item })),
    }),
  }
}

export const withShortTexts = (entry: ThreadEntry): ThreadEntry => ({
  ...entry,
  said: short(entry.said, THREAD_SAID_MAX),
  steps: entry.steps.map((step) => ({
    ...step,
    ...presentFields({
      read: closeUntrusted(short(step.read, THREAD_OUTPUT_MAX)),
      did: closeUntrusted(short(step.did, THREAD_OUTPUT_MAX)),
    }),
  })),
  ...presentFields({
    own: short(entry.own, THREAD_SAID_MAX),
    answer: short(entry.answer, THREAD_ANSWER_MAX),
    visuals: short(entry.visuals, THREAD_VISUALS_MAX),
  }),
})

/**
 * Leaves out what the user looked at for an ask that is over: it may have been closed since. How the background work stands
 * that the ask began stays.
 */
export const withoutLooks = (entry: ThreadEntry): ThreadEntry => ({
  ...entry,
  steps: entry.steps.map((step) => (KEEPS_OUTPUT.includes(step.tool) ? step : withoutRead(step))),
})

const withoutRead = ({ read: _read, ...step }: ThreadStep): ThreadStep => step
const withoutOutput = ({ read: _read, did: _did, ...step }: ThreadStep): ThreadStep => step

/** Leaves out what the steps of earlier asks returned, but not what an ask read that waits for the user. */
export const withoutOutputs = (entry: ThreadEntry): ThreadEntry =>
  entry.question ? entry : { ...entry, steps: entry.steps.map(withoutOutput) }

/** Keeps the outputs of the latest steps, as many as a later ask can use. */
export function withFewOutputs(thread: readonly ThreadEntry[]): ThreadEntry[] {
  let room = OUTPUTS_BYTES
  const fitted = thread.toReversed().map((entry) => ({
    ...entry,
    steps: entry.steps
      .toReversed()
      .map((step) => {
        room -= Buffer.byteLength(step.read ?? step.did ?? '')
        return room < 0 ? withoutOutput(step) : step
      })
      .reverse(),
  }))
  return fitted.reverse()
}

/** The action log's `toThread`. */
export function threadEntryOfLog(entries: readonly ActionLogEntry[]): ThreadEntry | null {
  const record = foldRecord(entries)
  return record && threadEntryOf(record)
}
