/** Shows the gate's question about a held act, and performs the act after a yes. One yes serves one act. */
import { TASK_FOCUS_REFUSAL_PREFIX } from '../../../desktop/focus/task-focus-verdict.ts'
import { openDraft } from '../../../safety/gate/facts/open-conversation.ts'
import type { HandsQuestion, HeldQuestion } from '../../tools/hands-contract.ts'
import { isSameText } from '../keys/read-back.ts'
import { execFailureText } from '../toolset/failure-texts.ts'
import type { ActOutcome } from './deps.ts'
import type { Run } from './run.ts'

/** The user can't approve a command of which the card shows only the start. */
const SHOWN_COMMAND_MAX = 400

type Danger = NonNullable<HeldQuestion['danger']>
const DANGERS: readonly unknown[] = ['money', 'destructive', 'publish']

export const isDanger = (danger: unknown): danger is Danger => DANGERS.includes(danger)

/** The question for a held terminal command. */
export function commandQuestion({
  consentHash,
  command = '',
  label = '',
  reason,
}: ActOutcome): string | null {
  return consentHash && command.length <= SHOWN_COMMAND_MAX
    ? `Should I run "${command.trim()}" in ${label}? I am asking because ${reason}.`
    : null
}

/** The message that still stands in its box after the user's no. */
export async function draftLeft({ screen, held }: Run): Promise<{ text: string; app: string } | undefined> {
  const { app, elements } = await screen.fresh()
  const text = openDraft(elements)
  // Another field may be the lowest one now, such as the browser's own.
  return text && isSameText(text, held?.text) ? { text, app } : undefined
}

/** Anything but a yes ends the run on the question. `text` is the message that it shows. */
export async function askUser(
  run: Run,
  question: HandsQuestion,
  { danger, text }: Pick<HeldQuestion, 'danger' | 'text'> = {},
): Promise<boolean> {
  const askedAt = run.deps.now()
  const yes = await run.attempt(() => run.questions.ask(question), false)
  run.waitedMs += run.deps.now() - askedAt
  if (!yes) run.held = { ...question, ...(danger && { danger }), ...(text && { text }) }
  return yes
}

/** Withdraws what is left of the user's last yes. */
export function endConsent({ deps: { computerAct, loopGate } }: Run): void {
  computerAct.endDangerConsent()
  loopGate.dropToken()
}

/** These refusals come before any input. After another failure, the act may have run all the same. */
const didNotRun = (outcome?: ActOutcome) =>
  !!(outcome?.captureRequired || outcome?.voided || outcome?.systemDialog || outcome?.error === 'no-capture')

/**
 * Performs an act. When the executor holds it, asks the user and performs it once more. `approved` is the question that
 * the user has already answered for this act.
 */
export async function performWithConsent<Result>(
  run: Run,
  perform: () => Promise<Result>,
  outcomeOf: (result: Result) => ActOutcome | undefined,
  approved?: HandsQuestion,
): Promise<Result> {
  const { deps } = run
  const answered = approved ? [approved] : []
  let result: Result | undefined
  try {
    result = await perform()
    const outcome = outcomeOf(result)
    const { danger, label = '', consentHash, kind = '', question: asked, message } = outcome ?? {}
    const toRun = outcome && commandQuestion(outcome)
    if (consentHash && toRun) {
      const question = { kind: 'command', question: toRun }
      if (!(await askUser(run, question))) return result
      answered.push(question)
      deps.computerAct.commandConsent(consentHash)
      result = await perform()
      return result
    }
    if (!isDanger(danger) || !asked) return result
    if (approved?.kind !== kind) {
      const question = { kind, question: asked }
      if (!(await askUser(run, question, { danger, text: message?.text }))) return result
      answered.push(question)
    }
    await run.attempt(
      () => deps.computerAct.dangerConsent(label, { allowMoney: danger === 'money' }),
      undefined,
    )
    // After a yes to private text, the Return behind it may be held next.
    result = await (kind === 'private_text'
      ? performWithConsent(run, perform, outcomeOf, approved)
      : perform())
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
  const wasElsewhere = outcome.error?.startsWith(TASK_FOCUS_REFUSAL_PREFIX)
  if (outcome.focusChanged && !outcome.expectedFront && !wasElsewhere) run.lostFront = true
  return execFailureText(outcome)
}
