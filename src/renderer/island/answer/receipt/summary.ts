/*
 * Puts a receipt into words: one line for the ask as a whole, and an action, a state and a check
 * count for each step. The summary tries its forms in order, from automatic runs over verified
 * steps and unverified steps to a bare status, and the first that fits wins.
 */
import type { AskReceipt, ReceiptStep } from '../../../../shared/loop/controls.ts'
import type { StepState } from '../../../../shared/loop/steps.ts'
import { countOf } from '../../../../shared/util/words.ts'

/** The trust rungs at which an ask runs on its own. */
const AUTOMATIC: Record<number, string> = { 3: 'Runs & reports', 4: 'Runs quietly' }

type Summarized = Pick<AskReceipt, 'status' | 'steps' | 'apps' | 'effectsCount'> & { trustRung?: number }

/** Says in one line what an ask did, how much of it was checked, and in which apps. */
export function receiptSummaryLabel({
  status,
  steps,
  apps,
  effectsCount,
  trustRung = 0,
}: Summarized): string {
  // Undefined for a rung without an entry, as for the default 0, which leads on to the longer
  // forms.
  const automatic = AUTOMATIC[trustRung]
  // Zero effects fall back to the number of steps. This form leaves out status and apps.
  if (automatic) return `Auto (${automatic}) · ${countOf(effectsCount || steps.length, 'action')}`
  // Two apps are named and the rest counted: Mail, Safari and Notes give "Mail, Safari +1".
  const more = apps.length > 2 ? ` +${apps.length - 2}` : ''
  const inApps = apps.length > 0 ? ` · ${apps.slice(0, 2).join(', ')}${more}` : ''
  const isDone = status === 'done'
  const verified = steps.filter(({ state }) => state === 'verified').length
  // One verified step is enough for this form, and the others go uncounted: one verified and one
  // unverified step of a failed ask give "1 step verified (failed)".
  if (verified > 0) {
    const count = `${countOf(verified, 'step')} verified`
    return `${isDone ? `✓ ${count}` : `${count} (${status})`}${inApps}`
  }
  if (steps.length > 0) return `${countOf(steps.length, 'step')} (${status})${inApps}`
  return `${isDone ? '✓ Done' : status}${inApps}`
}

/**
 * Typed by `StepState`, so a new state without words here fails to compile.
 */
const STATE_WORDS: Record<StepState, string> = {
  verified: 'Checked',
  unverified: 'Not checked',
  failed: 'Failed',
  skipped: 'Skipped',
  cancelled: 'Stopped',
  declined: 'You said no',
  blocked: 'Blocked',
}

/** What a step's effect did to its target. */
const EFFECT_VERBS: Record<string, string> = {
  read: 'Read',
  change: 'Changed',
  send: 'Sent to',
  publish: 'Published to',
  delete: 'Deleted',
  money: 'Paid',
  grant: 'Allowed',
}

export function stepLines({ tool, target, effect, state, ...checks }: ReceiptStep) {
  const { checksPassed: passed, checksFailed: failed, checksUnread: unread } = checks
  // Unread checks count towards the total: 2 passed, 1 failed and 1 unread give "2 of 4 checks
  // passed".
  const all = passed + failed + unread
  return {
    action: target ? `${EFFECT_VERBS[effect] ?? 'Used'} ${target}` : `Used ${tool.replaceAll('_', ' ')}`,
    state: STATE_WORDS[state],
    checks: all > 0 ? `${passed} of ${countOf(all, 'check')} passed` : '',
  }
}
