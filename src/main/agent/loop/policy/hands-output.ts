import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { StepResult } from '../../../../shared/loop/steps.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { isCommitEffect } from '../../../safety/gate/facts/vocabulary.ts'

const NON_MUTATING_HAND_ACTIONS = ['screenshot', 'zoom', 'wait', 'scroll', 'mouse_move', 'cursor_position']
const FRAMES_LINE = /\n\(read on frames [^)]+\)$/
/** The rules that no later act of the same step can make up for. */
const HARD_DENY = /^gate-deny\s+P(?:1|4|5|6|10)\b/i

/** Ends the output of a run that gave up after it had acted. */
export const ACTS_RAN = '(some of its acts ran)'

/** The error of a run that stopped where only the user can sign in. */
export const NEEDS_SIGN_IN = 'needs_sign_in'

interface HandsAct {
  action: string
  error: string
  verified: boolean
}

/** Null when the text is not the JSON output of a finished computer step. */
function parseHandsOutput(output: string): { acts: HandsAct[]; unresolved: boolean } | null {
  const parsed = asObject(parseJson(output.trim().replace(FRAMES_LINE, '')))
  if (!parsed || !Array.isArray(parsed.receipts)) return null
  const acts = objectsOf(parsed.receipts).map(({ action, error, verified }) => ({
    action: trimmedText(action).toLowerCase(),
    error: trimmedText(error),
    verified: verified === true,
  }))
  return { acts, unresolved: parsed.unresolved === true }
}

const worked = ({ verified, error }: HandsAct) => verified && !error
const changes = ({ action }: HandsAct) => action !== '' && !NON_MUTATING_HAND_ACTIONS.includes(action)

/** Whether a computer step failed because the gate refused it. */
export function detectComputerGateDeny(output: string): boolean {
  const acts = parseHandsOutput(output)?.acts
  if (!acts) return /\bgate-deny\s+P\d*\b/i.test(output) || output.includes('gate-deny P')
  if (acts.some(({ error }) => HARD_DENY.test(error))) return true
  return (
    acts.some(({ error }) => /^gate-deny\b/i.test(error)) && !acts.some((act) => worked(act) && changes(act))
  )
}

/** Whether the hands gave up on a send or a payment after they had acted, so that it may have gone through. */
export const mayHaveCommitted = (step: LoopStep, { error, out = '' }: StepResult): boolean =>
  step.tool === 'computer' &&
  isCommitEffect(step.effect) &&
  error === 'hands_unresolved' &&
  out.endsWith(ACTS_RAN)

/** Whether the hands did the work and looked at the result, and only the plan's own text checks missed. */
export function handsSawOutcome(step: LoopStep, result: StepResult): boolean {
  if (step.tool !== 'computer' || step.effect === 'money' || result.state !== 'failed' || result.error)
    return false
  const missed = result.checks.filter(({ pass }) => pass !== true)
  if (missed.length === 0 || !missed.every(({ owner, kind }) => owner === 'plan' && kind === 'text_visible'))
    return false
  const output = parseHandsOutput(result.out ?? '')
  if (!output || output.unresolved || !output.acts.every(worked)) return false
  const lastChange = output.acts.findLastIndex(changes)
  return lastChange >= 0 && output.acts.slice(lastChange).some(({ action }) => action === 'screenshot')
}
