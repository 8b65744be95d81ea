import { isClippedTitle, TITLE_FALLBACK, taskDisplayTitle } from '../../../shared/asks/display-title.ts'
import type { LoopOutcome, SpokenLine } from '../../../shared/loop/outcome.ts'
import { isActingTool } from '../../../shared/loop/steps.ts'
import { isWorkingPhrase } from '../../../shared/loop/wording/phrases.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { isAnnouncement, pastOfImperative, pastOfProgress } from './past-tense.ts'

export const UNFINISHED_LINE = "I couldn't finish that."
const UNVERIFIED_LINE = "Finished the step, though I couldn't double-check it from here."
const RECEIPT_MAX = 90

const GENERIC_HOWTO_FILLER_RE =
  /^(?:(?:sure|okay|ok)[,.!]? )?(?:here(?:['’]s| is) how(?: to do (?:it|that))?|here you go|let me show you(?: how)?|i(?:['’]ll| will) (?:show you(?: how)?|walk you through it))[.:!…]*$/i

const TOOL_RECEIPTS: ReadonlyMap<string, string> = new Map([
  ['open', 'Opened.'],
  ['session', 'Sent to session.'],
  ['files', 'Updated files.'],
])

export const isSubstantive = (text: string) =>
  text.trim() !== '' && !GENERIC_HOWTO_FILLER_RE.test(text.trim())

const wordsOf = (line: SpokenLine) => (line.shown ?? line.text).trim()
/** An acknowledgement, or a line such as "Still on it." that only filled a wait. */
const isFiller = (line: SpokenLine) => line.kind === 'ack' || isWorkingPhrase(wordsOf(line))
const newestSubstantive = (outcome: LoopOutcome | undefined) =>
  outcome?.spoken.findLast((line) => !isFiller(line) && isSubstantive(wordsOf(line)))

function endPeriod(line: string): string {
  const text = line.replace(/(?:\.{2,}|…)$/, '').trim()
  return /[.!?]$/.test(text) ? text : `${text}.`
}

const asReceipt = (line: string) => endPeriod(line).slice(0, RECEIPT_MAX)

export function closingLine(outcome: LoopOutcome | undefined, answer: string): string {
  if (isSubstantive(answer)) return answer.trim()
  const substantive = newestSubstantive(outcome)
  if (substantive) return wordsOf(substantive)
  if (answer.trim()) return answer.trim()
  if (!outcome) return UNFINISHED_LINE
  const { spoken, status } = outcome
  const line = spoken.findLast((line) => !isFiller(line)) ?? (status === 'done' ? spoken.at(-1) : undefined)
  return line ? (line.shown ?? line.text) : ''
}

/** The newest line that tells what was done. Opening an app only prepares the change that follows it. */
function reportLine({ spoken, steps }: LoopOutcome): SpokenLine | undefined {
  const lastChange = steps.findLastIndex(
    ({ tool, state }) => isActingTool(tool) && tool !== 'open' && state === 'verified',
  )
  const onlyPrepares = ({ step }: SpokenLine) =>
    steps.slice(0, lastChange + 1).some(({ id, tool }) => id === step && tool === 'open')
  return spoken.findLast(
    (line) =>
      !isFiller(line) &&
      isSubstantive(wordsOf(line)) &&
      !isAnnouncement(wordsOf(line)) &&
      !onlyPrepares(line),
  )
}

const HESITANT_RE = /^(?:h+m+|no|nah|oh|wait|actually|sorry|well)\b/i
/** After a change of mind, the ask's first words no longer tell what was done. */
const CHANGE_OF_MIND_RE = /\b(?:actually|instead|rather|i mean|wait|oh no)\b/i
const toUser = (text: string) =>
  text.replace(/\b(my|mine|me|I)\b/g, (word) => ({ my: 'your', mine: 'yours' })[word] ?? 'you')

function receiptOfTitle(title: string, ask: string): string {
  if (isClippedTitle(title, ask) || HESITANT_RE.test(title) || CHANGE_OF_MIND_RE.test(ask)) return 'Done.'
  const past = pastOfImperative(title)
  return asReceipt(past ? toUser(past) : `Done: ${title}`)
}

/** The short receipt of an ask that acted. It uses the past tense only for work that was verified. */
export function doOutcomeReceipt(outcome: LoopOutcome | undefined, answer: string, ask = ''): string {
  if (isSubstantive(answer)) return answer.trim()
  if (!outcome) return UNFINISHED_LINE
  const isDone = outcome.status === 'done'
  const isUnverified = isDone && outcome.done_basis === 'unverified'

  const line = isDone ? reportLine(outcome) : newestSubstantive(outcome)
  if (line) {
    const words = wordsOf(line)
    const past = pastOfProgress(words)
    if (isUnverified && (past || line.kind === 'step')) return UNVERIFIED_LINE
    return asReceipt((isDone && outcome.done_basis === 'verified' && past) || words)
  }
  if (!isDone) return closingLine(outcome, answer)
  // An ask whose steps only read has done nothing that its title could be reported as.
  if (outcome.done_basis !== 'verified') return UNVERIFIED_LINE

  const title = taskDisplayTitle(ask)
  if (title !== TITLE_FALLBACK) return receiptOfTitle(title, ask)
  const step = outcome.steps.findLast(
    ({ tool, state }) => isActingTool(tool) && (state === 'verified' || state === 'unverified'),
  )
  return TOOL_RECEIPTS.get(step?.tool ?? '') ?? 'Done.'
}

/** The line that the conversation record keeps of an ask. */
export function historyOutcome(outcome: LoopOutcome | undefined, answer: string, ask = ''): string {
  if (outcome?.status === 'needs_user' && outcome.question?.trim()) return outcome.question.trim()
  const isSilentlyDone = outcome?.status === 'done' && !answer.trim() && !reportLine(outcome)
  const line = oneLine(isSilentlyDone ? doOutcomeReceipt(outcome, '', ask) : closingLine(outcome, answer))
  if (line) return line
  if (outcome?.status === 'stopped') return 'stopped before finishing'
  return outcome?.status === 'done' ? 'done' : "didn't finish"
}

const ACTION_ROUTES: readonly string[] = ['workspace', 'loop:do', 'coach', 'tour']
const ACTION_RECEIPT_RE = /^(?:done|opened|closed|saved|sent|deleted|moved|started|switched)\b/i

/** The answer that a user who asked by voice has not heard yet; empty when none is owed. */
export function unheardAnswerLine(answer: {
  message: string
  source: string
  route: string
  muted: boolean
}): string {
  const { route, source, muted } = answer
  const message = answer.message.trim()
  const isAction = route
    ? ACTION_ROUTES.includes(route) || route.startsWith('recipe:')
    : ACTION_RECEIPT_RE.test(message)
  return muted || source !== 'voice' || isAction ? '' : message
}
