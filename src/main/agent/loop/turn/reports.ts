import { closesApp, type LoopPlan } from '../../../../shared/loop/plan/loop-plan.ts'
import { isActingTool, type StepResult, type StepState } from '../../../../shared/loop/steps.ts'
import { pastOfProgress, pastOfRequest } from '../../../../shared/loop/wording/past-tense.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { countOf, listWords } from '../../../../shared/util/words.ts'
import { canonicalBrowserApp } from '../../../desktop/focus/browsers.ts'
import { namesSameApp } from '../../names/similarity.ts'
import type { ReceiptData } from '../tool-contract.ts'
import type { Ask } from './ask.ts'
import { withNames } from './speech/say.ts'
import type { Report } from './state.ts'

/** A verified step of these tools has only handed its work over. */
const HANDING_OVER: readonly string[] = ['delegate', 'session']
/** Except with these actions, which are done when the step ends. */
const DONE_AT_ONCE: readonly string[] = ['apply', 'undo', 'stop', 'job']
/** With these, "delegate" only tells how work stands. Any other begins some, also when the work itself only reads. */
const LOOKS_AT_WORK: readonly string[] = ['status', 'changes']
/** For a plan that gives no line of its own: "Done" would be untrue of work that has only begun. */
const BEGUN_LINE = 'It runs in the background now'
const UNCHECKED = ", though I couldn't check it"
const CHANGES_NAMED_MAX = 3
const LABEL_MAX = 60

/** The app in which a step acts; empty when it only names the front. */
function appOf({ windows, tabs }: Ask['situation'], target = ''): string {
  const name = target.trim()
  const row = [...windows, ...tabs].find(({ id }) => id === name)
  return row?.app ?? (/^(?:[wts]\d+|front)$/i.test(name) ? '' : name)
}

/** Notes how to report the plan's steps. The spoken lines would not do, because a repetition is never spoken. */
export function noteReports({ state, situation }: Ask, { steps }: LoopPlan): void {
  const answers = steps.some(({ tool }) => tool === 'answer')
  // The later answer takes the place of the earlier one, and knows what was done before it.
  if (answers) for (const report of state.reports.values()) report.besideAnswer = false
  const besideAnswer =
    answers || state.all.some((step) => step.tool === 'answer' && step.state === 'verified')
  for (const step of steps) {
    const { id, tool, action, target, effect, say } = step
    const opens = tool === 'open' && !closesApp(step)
    const delegates = tool === 'delegate' && !LOOKS_AT_WORK.includes(action ?? '')
    if (!opens && !delegates && (!isActingTool(tool) || effect === 'read')) continue
    const line = withNames(situation, say ?? '')
    const handsOver = HANDING_OVER.includes(tool) && !DONE_AT_ONCE.includes(action ?? '')
    const ended = pastOfProgress(line) ?? pastOfRequest(line)
    // "Reminding you at eight" comes true only then.
    const isForLater = target === 'reminder_set' && /^\S+ you\b/i.test(line)
    const past = handsOver || isForLater ? undefined : ended
    const begins = tool === 'delegate' && (!action || action === 'task' || action === 'parallel')
    const text = past ?? (line || (begins ? BEGUN_LINE : ''))
    const sendsIn = tool === 'computer' && effect === 'send' ? appOf(situation, target) : undefined
    state.reports.set(id, { text, opens, handsOver, ended, besideAnswer, sendsIn })
  }
}

const textsOf = (reports: readonly Report[]): string[] => [
  ...new Set(reports.map(({ text }) => text).filter(Boolean)),
]

/**
 * A command in a terminal has mostly ended with its step. Without an exit code, only its output tells how, and the answer
 * that was written after it.
 */
function withEnd(report: Report, data: ReceiptData = {}, isAnswered: boolean): Report {
  const { task_state: state, is_running: isRunning, exit_code: code } = data
  if (data.report) return { ...report, text: data.report, isToolsOwn: true }
  if (!report.handsOver || state !== 'read' || isRunning) return report
  if (code === null) return isAnswered && !report.besideAnswer ? { ...report, text: '' } : report
  const text = code ? `${report.text} failed (exit code ${code})` : (report.ended ?? report.text)
  return { ...report, text, handsOver: false }
}

/** Whether one of the steps has sent the mail that waited in the app. */
const haveSent = (steps: readonly StepResult[], reports: Ask['state']['reports'], app: string): boolean =>
  steps.some(({ id, state }) => {
    const sendsIn = state === 'verified' ? reports.get(id)?.sendsIn : undefined
    if (!sendsIn || namesSameApp(sendsIn, app)) return sendsIn !== undefined
    // Outlook is mostly used on the web, and the Mac's Mail never.
    return app !== 'Mail' && !!canonicalBrowserApp(sendsIn)
  })

function reportsIn({ all, reports, receipts }: Ask['state'], wanted: StepState) {
  const isAnswered = all.some(({ tool, state }) => tool === 'answer' && state === 'verified')
  const done = all.flatMap(({ id, state }, at) => {
    const report = state === wanted && reports.get(id)
    if (!report) return []
    const receipt = receipts.get(id)?.data
    const isSent = receipt?.unsent_in && haveSent(all.slice(at + 1), reports, receipt.unsent_in)
    const data = isSent ? { ...receipt, report: undefined } : receipt
    const pressed = wanted === 'unverified' ? data?.pressed : undefined
    return { ...withEnd(report, data, isAnswered), ...(pressed && { pressed }) }
  })
  return { changes: done.filter(({ opens }) => !opens), opens: done.filter(({ opens }) => opens) }
}

/** What the verified steps did. Something that was opened is reported only when nothing was changed. */
export function reportsOf(state: Ask['state']): string[] {
  const { changes, opens } = reportsIn(state, 'verified')
  return textsOf(changes.length > 0 ? changes : opens)
}

/**
 * What the changes in the answer's own plan and in later ones did. The answer was written before they ran. Where nothing was
 * changed, what a tool reports of something that it opened, such as a mail that the user still has to send.
 */
export function reportsBesideAnswer(state: Ask['state']): string[] {
  const isBeside = ({ besideAnswer }: Report) => besideAnswer
  if (hasChanged(state)) return textsOf(reportsIn(state, 'verified').changes.filter(isBeside))
  const openedIn = (wanted: StepState) =>
    textsOf(reportsIn(state, wanted).opens.filter((report) => report.isToolsOwn && isBeside(report)))
  return [...openedIn('verified'), ...openedIn('unverified').map((text) => `${text}${UNCHECKED}`)]
}

function listed(changes: readonly string[]): string {
  const named = changes.slice(-CHANGES_NAMED_MAX).map((text) => text.replace(/[\s.…]+$/, ''))
  const others = changes.length - named.length
  return [...named, ...(others > 0 ? [`And ${countOf(others, 'other change')}`] : [])].join('. ')
}

const hasChanged = (state: Ask['state']): boolean =>
  [reportsIn(state, 'verified'), reportsIn(state, 'unverified')].some(({ changes }) => changes.length > 0)

/** What a tool says of something that it only opened, such as a message that the user still has to send. */
export const reportOfOpened = ({ reports, receipts }: Ask['state'], id: string): string | undefined =>
  reports.get(id)?.opens ? receipts.get(id)?.data?.report : undefined

/** What to say of a finished step. The plan's "Texted Ben" would claim too much of a message that was only opened. */
export function spokenReport(state: Ask['state'], id: string): string {
  const opened = reportOfOpened(state, id)
  const data = state.receipts.get(id)?.data
  if (!opened) return (data?.unsent_in && data.report) || (state.reports.get(id)?.text ?? '')
  // A change after it, such as the sending, is told itself.
  return hasChanged(state) ? '' : opened
}

/**
 * The changes that were seen, and those that were not. A change that was repeated until it was seen counts as seen.
 * `pressed` are the labels of the presses whose changes were not seen: the plan's words would claim more than that.
 * Something that was opened counts only when its tool reports it and nothing was changed.
 */
function changesOf(state: Ask['state'], isWanted = (_report: Report) => true) {
  const done = textsOf(reportsIn(state, 'verified').changes.filter(isWanted))
  const { changes, opens } = reportsIn(state, 'unverified')
  const others = (hasChanged(state) ? changes : opens.filter(({ isToolsOwn }) => isToolsOwn)).filter(
    (report) => isWanted(report) && (report.text || report.pressed) && !done.includes(report.text),
  )
  const pressed = [...new Set(others.flatMap((report) => report.pressed ?? []))]
  return { done, unseen: textsOf(others.filter((report) => !report.pressed)), pressed }
}

/** "I pressed “Book this room”, and couldn't see what came of it." */
function pressedLine(labels: readonly string[]): string[] {
  const named = labels.slice(-CHANGES_NAMED_MAX).map((label) => `“${ellipsize(oneLine(label), LABEL_MAX)}”`)
  return named.length > 0 ? [`I pressed ${listWords(named)}, and couldn't see what came of it.`] : []
}

/** The closing line of an ask that did not finish. It names the changes that were made, so that nobody repeats them. */
export function unfinishedLine(line: string, state: Ask['state']): string {
  const { done, unseen, pressed } = changesOf(state, ({ handsOver }) => !handsOver)
  const started = changesOf(state, ({ handsOver = false }) => handsOver)
  const parts: [string, string[]][] = [
    ['Done so far', done],
    ['Done, but not checked', unseen],
    ['Started', [...started.done, ...started.unseen]],
  ]
  const lines = parts.flatMap(([label, changes]) =>
    changes.length > 0 ? [`${label}: ${listed(changes)}.`] : [],
  )
  return [line, ...lines, ...pressedLine([...new Set([...pressed, ...state.pressedBeforeNo])])].join(' ')
}

/** What an ask did some of whose changes could not be seen; empty when every change was seen. */
export function uncheckedLine(state: Ask['state']): string {
  const { done, unseen, pressed } = changesOf(state)
  const presses = pressedLine(pressed)
  if (unseen.length === 0)
    return presses.length > 0 && done.length > 0 ? `${listed(done)}. ${presses[0]}` : presses.join('')
  const others =
    done.length > 0
      ? `${listed(done)}. I couldn't check the rest: ${listed(unseen)}.`
      : unseen.length > 1
        ? `${listed(unseen)}. I couldn't check these changes.`
        : `${listed(unseen)}${UNCHECKED}.`
  return [others, ...presses].join(' ')
}
