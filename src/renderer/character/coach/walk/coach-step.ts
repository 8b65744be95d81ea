import type { ComputerObservation } from '../../../../shared/ipc/computer-acts.ts'
import { stepExplanation } from '../../../../shared/speech/instructions.ts'
import { stripEmphasis } from '../../../../shared/speech/markdown.ts'
import type { CoachRun } from '../run.ts'
import { takeThumb } from '../screen.ts'
import { coachPreTypeCandidate } from '../steps/pre-type.ts'
import { type CoachStep, coachRequiredActionOf } from '../steps/step.ts'
import type { AddressCheck } from './address-check.ts'
import { coachPreType, observeCoachApp } from './learner-app.ts'
import { ringStep } from './ring-step.ts'
import { awaitUserAction, type StepOutcome } from './step-wait.ts'
import { TextWatch } from './text-watch.ts'

const PRE_TYPED_DETAIL = 'I typed it for you. Check it, then press Enter.'

/** The spoken line drops markup such as "_" and "*", so exact text is shown apart from it. */
function detailOf(step: CoachStep, line: string): string {
  const { typeText } = step
  const detail = stripEmphasis(step.detail ?? '')
  if (!typeText || line.includes(typeText) || detail.includes(typeText)) return detail
  return [`Type: ${typeText}`, detail].filter(Boolean).join(' · ')
}

/**
 * Shows one instruction, with a ring on its target, and waits until the learner has carried it out. `typedCommands`
 * holds the commands that were typed for the learner in this walkthrough, and gets this step's.
 */
export async function coachStep(
  run: CoachRun,
  step: CoachStep,
  number: number,
  screen: ComputerObservation,
  { addresses, typedCommands }: { addresses: AddressCheck; typedCommands: Set<string> },
): Promise<StepOutcome> {
  const frontmostApp = screen.frontApp ?? ''
  const [learner, hasRing] = await Promise.all([
    observeCoachApp(run, frontmostApp),
    ringStep(run, step, screen),
  ])
  const candidate = coachPreTypeCandidate(step, { frontmostApp, hasRing })
  // After a question from the learner the step comes again, while its command may still stand at the prompt.
  const isPreTyped =
    candidate !== null &&
    !typedCommands.has(candidate.text) &&
    // A browser looks up what is typed into its address bar.
    (candidate.kind === 'command' || (await addresses.mayOpen(candidate.text))) &&
    (await coachPreType(run, candidate, learner))
  if (isPreTyped && candidate.kind === 'command') typedCommands.add(candidate.text)
  const requiredAction = isPreTyped ? 'key' : coachRequiredActionOf(step)
  const copies = hasRing && requiredAction === 'click' && /\bcopy\b/i.test(`${step.say} ${step.targetLabel}`)
  const windowText = new TextWatch(run, requiredAction, step.typeText)
  const [baseline, clipboardBefore] = await Promise.all([
    takeThumb(run),
    copies ? run.jarn.readClipboard().catch(() => '') : undefined,
    windowText.start(),
  ])
  if (run.stale()) return 'stop'

  const line = stepExplanation(step.say)
  const detail = isPreTyped ? [step.detail, PRE_TYPED_DETAIL].filter(Boolean).join(' ') : detailOf(step, line)
  const text = [line, detail].filter(Boolean).join(/[.!?]$/.test(line) ? ' ' : ' · ')
  run.stage.presentCoachStep({ mode: 'walk', step: number, text, ring: hasRing }, text, line)
  const passiveWait = !hasRing || requiredAction !== 'click'
  return awaitUserAction(run, { baseline, windowText, requiredAction, passiveWait, clipboardBefore, learner })
}
