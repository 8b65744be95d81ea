import { shownTaskTitle } from '../../../shared/asks/display-title.ts'
import type { LoopOutcome, SpokenLine } from '../../../shared/loop/outcome.ts'
import { isActingTool } from '../../../shared/loop/steps.ts'
import { isWorkingPhrase } from '../../../shared/loop/wording/phrases.ts'
import { sentencesOf } from '../../../shared/speech/sentences.ts'
import { clipAtSentence } from '../../../shared/speech/spoken-budget.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { mergeReports } from './merge-reports.ts'
import { receiptOfRequest } from './request-receipt.ts'

export const UNFINISHED_LINE = "I couldn't finish that."
const UNVERIFIED_LINE = "Finished the step, though I couldn't double-check it from here."
const UNSEEN_REST_LINE = "I couldn't double-check the rest from here."
const RECEIPT_MAX = 90
/** For a report of several sentences, such as that of a new job, whose later ones tell what the user has to do. */
const LONG_REPORT_MAX = 400
const REPORTS_MAX = 4

const TOOL_RECEIPTS: ReadonlyMap<string, string> = new Map([
  ['open', 'Opened'],
  ['session', 'Sent to session'],
  ['files', 'Updated files'],
])

/** What is not done once its tool is open, as in "make a mock-up". */
const NOT_BY_OPENING_RE =
  /^(?:added|booked|corrected|created|edited|filled|fixed|made|messaged|ordered|posted|saved|sent|shared|texted|told|typed|updated|wrote)\b/i

const GENERIC_HOWTO_FILLER_RE =
  /^(?:(?:sure|okay|ok)[,.!]? )?(?:here(?:['’]s| is) how(?: to do (?:it|that))?|here you go|let me show you(?: how)?|i(?:['’]ll| will) (?:show you(?: how)?|walk you through it))[.:!…]*$/i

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

const asReceipt = (line: string) => clipAtSentence(endPeriod(line), RECEIPT_MAX)

function asReport(line: string): string {
  const text = endPeriod(line)
  return clipAtSentence(text, sentencesOf(text).length > 1 ? LONG_REPORT_MAX : RECEIPT_MAX)
}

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

/** Names every change, so that an ask of two parts is not reported by its last one alone. */
function receiptOfReports(reports: readonly string[]): string {
  const merged = mergeReports(reports, RECEIPT_MAX - 1)
  const shown = merged.length > REPORTS_MAX ? merged.slice(1 - REPORTS_MAX) : merged
  const others = reports.length - shown.reduce((sum, { count }) => sum + count, 0)
  const receipts = shown.map(({ text }) => asReport(text))
  return [...receipts, ...(others > 0 ? [`${others} other changes are done too.`] : [])].join(' ')
}

/** Adds the changes that the answer could not report. */
export const withChangesBeside = (answer: string, { besideAnswer = [] }: LoopOutcome): string =>
  besideAnswer.length > 0 ? `${answer}\n\n${receiptOfReports(besideAnswer)}` : answer

/** For a change that neither the plan nor the ask puts into words. */
function receiptOfTool({ steps }: LoopOutcome): string {
  const last = steps.findLast(({ tool, state }) => isActingTool(tool) && state === 'verified')
  return TOOL_RECEIPTS.get(last?.tool ?? '') ?? 'Done'
}

/** The ask in the past, unless its steps did less. */
function receiptOfAsk({ steps, apps = [], links = [] }: LoopOutcome, ask: string): string | undefined {
  const receipt = receiptOfRequest(ask, apps)
  const acts = steps.filter(({ tool }) => isActingTool(tool))
  const onlyOpened = acts.length > 0 && acts.every(({ tool }) => tool === 'open')
  if (!onlyOpened || (receipt && !NOT_BY_OPENING_RE.test(receipt))) return receipt
  const opened = links.at(-1)?.label ?? apps.at(-1)
  return opened && `Opened ${opened}`
}

/** The short receipt of an ask that acted. It names only work that was verified. */
export function doOutcomeReceipt(outcome: LoopOutcome | undefined, answer: string, ask = ''): string {
  if (isSubstantive(answer)) return answer.trim()
  if (!outcome) return UNFINISHED_LINE
  if (outcome.status !== 'done') return closingLine(outcome, answer)

  const problem = outcome.spoken.findLast(({ kind }) => kind === 'fail')
  if (problem) return wordsOf(problem)
  if (outcome.unseen) return outcome.unseen
  const receipt = outcome.reports?.length ? receiptOfReports(outcome.reports) : ''
  if (outcome.done_basis === 'unverified' && receipt) return `${receipt} ${UNSEEN_REST_LINE}`
  // An ask whose steps only read has done nothing that could be reported.
  if (outcome.done_basis !== 'verified') return UNVERIFIED_LINE
  return receipt || asReceipt(receiptOfAsk(outcome, ask) ?? receiptOfTool(outcome))
}

/** The line that the conversation record keeps of an ask. */
export function historyOutcome(outcome: LoopOutcome | undefined, answer: string, ask = ''): string {
  if (outcome?.status === 'needs_user' && outcome.question?.trim()) return outcome.question.trim()
  const isSilentlyDone = outcome?.status === 'done' && !answer.trim()
  const line = oneLine(isSilentlyDone ? doOutcomeReceipt(outcome, '', ask) : closingLine(outcome, answer))
  if (line) return line
  return outcome?.status === 'stopped' ? 'stopped before finishing' : "didn't finish"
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

const LIST = new Intl.ListFormat('en')

/** Adds which asks the user's newest one has stopped, because their work was left unfinished. */
export function withReplacedLine(message: string, replaced: readonly string[]): string {
  if (replaced.length === 0) return message
  return `${message}\n\nI stopped ${LIST.format(replaced.map((ask) => `“${shownTaskTitle(ask)}”`))} for this.`
}
