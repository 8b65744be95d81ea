/** Gets the user's yes for a held act. One yes serves one act. */
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { ofFocus } from '../../../safety/gate/acts/act-gate.ts'
import { recipientOf } from '../../../safety/gate/facts/destination.ts'
import { openDraft } from '../../../safety/gate/facts/open-conversation.ts'
import { withPayment } from '../../../safety/gate/facts/payment.ts'
import type { GateEffect } from '../../../safety/gate/facts/vocabulary.ts'
import type { HandsQuestion, HeldQuestion } from '../../tools/hands-contract.ts'
import { isSameText } from '../keys/read-back.ts'
import { execFailureText } from '../toolset/failure-texts.ts'
import { dangerQuestion } from './built-in-gate.ts'
import type { ActOutcome } from './deps.ts'
import type { Run } from './run.ts'

const SHOWN_TEXT_MAX = 400

type Danger = NonNullable<HeldQuestion['danger']>

/** The kind of a question whether text may go to a web site. No yes to the step covers it. */
export const PRIVATE_TEXT = 'private_text'
export const KIND_OF_DANGER = { publish: 'post', destructive: 'delete', money: 'money' } as const

export const questionKindOf = (effect: GateEffect): string =>
  effect === 'send' || effect === 'publish' ? 'post' : effect

/** The question for a held terminal command. The user can't approve one of which the card shows only the start. */
export function commandQuestion({
  consentHash,
  command = '',
  label = '',
  reason,
}: ActOutcome): string | null {
  return consentHash && command.length <= SHOWN_TEXT_MAX
    ? `Should I run "${command.trim()}" in ${label}? I am asking because ${reason}.`
    : null
}

const quoted = (text: string) => `"${ellipsize(oneLine(text), SHOWN_TEXT_MAX)}"`

/** Adds the text that would be sent, so that the user sees what the yes is for. */
export const withSentText = (question: string, text = '', recipient?: string): string =>
  text.trim() ? `${question}${recipient ? ` To ${recipient}:` : ''} ${quoted(text)}` : question

/** The window in front, for what it says of a payment. */
export function windowOf({ screen }: Run) {
  const { elements: rows, app, url } = screen.current()
  return { rows, app, url }
}

/** What a press of Send would send. */
export async function readDraft({ attempt, deps, screen }: Run): Promise<string> {
  const focused = await attempt(deps.accessibility.readFocusedElement, null)
  return openDraft(screen.isFresh() ? screen.current().elements : [], ofFocus(focused))
}

/** The message that still stands in its box after the user's no. */
export async function draftLeft({ screen, held }: Run): Promise<{ text: string; app: string } | undefined> {
  const { app, elements } = await screen.fresh()
  const text = openDraft(elements)
  // Another field may be the lowest one now, such as the browser's own.
  const isAskedAbout = text && held?.question.includes(quoted(text))
  return isAskedAbout ? { text, app } : undefined
}

/** Anything but a yes ends the run on the question. */
export async function askUser(run: Run, question: HandsQuestion, danger?: Danger): Promise<boolean> {
  const askedAt = run.deps.now()
  const yes = await run.attempt(() => run.questions.ask(question), false)
  run.waitedMs += run.deps.now() - askedAt
  if (!yes) run.held = { ...question, ...(danger && { danger }) }
  return yes
}

/** Withdraws what is left of the user's last yes. */
export function endConsent({ deps: { computerAct, loopGate } }: Run): void {
  computerAct.endDangerConsent()
  loopGate.dropToken()
}

export const isDanger = (danger = ''): danger is Danger => Object.hasOwn(KIND_OF_DANGER, danger)

/** These refusals come before any input. After another failure, the act may have run all the same. */
const didNotRun = (outcome?: ActOutcome) =>
  !!(outcome?.captureRequired || outcome?.voided || outcome?.systemDialog || outcome?.error === 'no-capture')

/**
 * Performs an act. When the executor holds it, asks the user and performs it once more.
 * `approved` is the question that the user has already answered for this act, and `typed` the text that it adds. With
 * `shown`, the draft of that question, the user is asked again if the draft has changed since.
 */
export async function performWithConsent<Result>(
  run: Run,
  perform: () => Promise<Result>,
  outcomeOf: (result: Result) => ActOutcome | undefined,
  { approved, shown, typed }: { approved?: HandsQuestion; shown?: string; typed?: string } = {},
): Promise<Result> {
  const { deps } = run
  const answered = approved ? [approved] : []
  let result: Result | undefined
  try {
    // Without the approval that the yes gave the step, the executor holds the act once more.
    if (approved && shown !== undefined) endConsent(run)
    result = await perform()
    const outcome = outcomeOf(result)
    const { danger, label = '', consentHash } = outcome ?? {}
    const toRun = outcome && commandQuestion(outcome)
    if (consentHash && toRun) {
      const question = { kind: 'command', question: toRun }
      if (!(await askUser(run, question))) return result
      answered.push(question)
      deps.computerAct.commandConsent(consentHash)
      result = await perform()
      return result
    }
    if (!isDanger(danger)) return result
    if (outcome?.question) {
      const question = { kind: PRIVATE_TEXT, question: outcome.question }
      if (!(await askUser(run, question, danger))) return result
      answered.push(question)
      await run.attempt(
        () => deps.computerAct.dangerConsent(label, { allowMoney: danger === 'money' }),
        undefined,
      )
      // A Return after the text may be held next.
      result = await performWithConsent(run, perform, outcomeOf, { approved, shown, typed })
      return result
    }
    const kind = KIND_OF_DANGER[danger]
    const draft = danger === 'publish' ? await readDraft(run) : ''
    if (approved?.kind !== kind || !isSameText(shown ?? draft, draft)) {
      const sent = `${draft}${typed ?? ''}`
      const recipient = recipientOf(run.request.step?.destination)
      const asked = dangerQuestion(danger, label)
      const question = {
        kind,
        question:
          danger === 'money' ? withPayment(asked, windowOf(run)) : withSentText(asked, sent, recipient),
      }
      if (!(await askUser(run, question, danger))) return result
      answered.push(question)
    }
    await run.attempt(
      () => deps.computerAct.dangerConsent(label, { allowMoney: danger === 'money' }),
      undefined,
    )
    result = await perform()
    return result
  } finally {
    if (answered.length > 0) endConsent(run)
    if (!didNotRun(result && outcomeOf(result)))
      for (const question of answered) run.questions.spend(question)
  }
}

/** Updates what the run knows of the screen after an act, and returns the act's error text if it failed. */
export function noteOutcome(run: Run, action: string, outcome: ActOutcome): string | undefined {
  run.screen.noteAct(action, outcome.repliedAt)
  if (outcome.ok) return undefined
  if (outcome.focusStopLine) run.held ??= { question: outcome.focusStopLine }
  if (outcome.focusChanged && !outcome.expectedFront) run.lostFront = true
  return execFailureText(outcome)
}
