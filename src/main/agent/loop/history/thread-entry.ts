import type { ThreadEntry, ThreadStep } from '../../../../shared/loop/situation.ts'
import { isWorkingPhrase } from '../../../../shared/loop/wording/phrases.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { ActionLogEntry } from '../action-log/entries.ts'
import { cutBytes } from '../fitting/byte-cuts.ts'
import { type AskRecord, foldRecord, type RecordedStep } from './ask-record.ts'

const THREAD_SENT_MAX = 300
const THREAD_READ_MAX = 600
const THREAD_DID_MAX = 600
const THREAD_SAID_MAX = 300
const THREAD_ANSWER_MAX = 1200
const THREAD_VISUALS_MAX = 1200
/** In bytes, since the Situation has a limit in bytes and some scripts take three for a character. */
const LATEST_TEXT_BYTES = 6000
const LATEST_VISUALS_BYTES = 3000
const LATEST_READ_BYTES = 2000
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
  const filesOut = tool === 'files' && state === 'verified' ? out : undefined
  const readFor =
    isWaiting && tool !== 'answer' && state === 'verified' ? shortBytes(out, LATEST_READ_BYTES) : undefined
  return {
    tool,
    ...presentFields({ target: short(target, 80) }),
    state,
    ...presentFields({
      sent: (state === 'verified' || state === 'unverified') && short(sent, THREAD_SENT_MAX),
      read: effect === 'read' && (readFor ?? short(filesOut, THREAD_READ_MAX)),
      did: effect !== 'read' && short(filesOut, THREAD_DID_MAX),
    }),
  }
}

/** An earlier ask as later planners see it. */
export function threadEntryOf(record: AskRecord): ThreadEntry {
  const { status } = record.outcome
  const lastLine = (kind: string) =>
    record.spoken.findLast((line) => line.kind === kind && !isWorkingPhrase(line.text))
  const stepLine = lastLine('step')
  // Until an ask is done, its step lines only announce work.
  const isWaiting = status === 'needs_user' || status === 'budget'
  const report = status === 'done' ? stepLine?.shown || stepLine?.text : undefined
  return {
    ask_id: record.ask_id,
    at: new Date(record.started_at).toISOString(),
    said: shortBytes(record.said, LATEST_TEXT_BYTES),
    status,
    steps: [...record.steps.map((step) => threadStepOf(step, isWaiting)), ...record.openSteps],
    outputs: record.artifacts.map((output) => ({ ...output, title: short(output.title, 80) })),
    ...presentFields({
      spoken: short(stepLine?.text, 160),
      answer: shortBytes(record.answer?.trim() || report, LATEST_TEXT_BYTES),
      visuals: shortBytes(record.visuals, LATEST_VISUALS_BYTES),
      links: record.links?.slice(0, THREAD_LINKS_MAX),
      follows: record.follows,
      question: isWaiting && lastLine('question')?.text,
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
    ...presentFields({ read: short(step.read, THREAD_READ_MAX) }),
  })),
  ...presentFields({
    answer: short(entry.answer, THREAD_ANSWER_MAX),
    visuals: short(entry.visuals, THREAD_VISUALS_MAX),
  }),
})

/** The action log's `toThread`. */
export function threadEntryOfLog(entries: readonly ActionLogEntry[]): ThreadEntry | null {
  const record = foldRecord(entries)
  return record && threadEntryOf(record)
}
