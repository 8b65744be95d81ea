/*
 * Decides which standing approval, if any, a finished ask gives reason to offer. The steps are
 * filtered by effect, gate result and destination, one of the rest is chosen, and its fields
 * become the proposal.
 */
import type { AskReceipt, ReceiptStep } from '../../../../shared/loop/controls.ts'
import { isHandleId } from '../../../../shared/loop/plan/ids.ts'
import { channelOf } from '../../../../shared/loop/plan/loop-plan.ts'
import {
  HARD_FLOOR_RULES,
  isStandingGrantAllowed,
  type ProposedGrant,
} from '../../../../shared/loop/standing-grant.ts'

/**
 * A list of what is allowed: an effect that is not named here, such as "delete", is never
 * proposed.
 */
const PROMOTABLE_EFFECTS = ['change', 'send', 'publish']
const UNPROMOTABLE_REASONS = ['destination_from_read', 'money', 'irreversible_change']
const DESTINATION_MAX = 200
/**
 * Shorter than the limit above: a destination of 60 characters stays whole in `destination` but
 * enters `classId` as its first 48.
 */
const CLASS_DESTINATION_MAX = 48

type JudgedReceipt = Pick<AskReceipt, 'steps' | 'standingEligible'>

/** A handle names something only within its ask. */
const isLastingDestination = (id = ''): boolean => id.trim() !== '' && !isHandleId(id.trim().toLowerCase())

/** Whether steps like this one may run without a question from now on. */
export const isReceiptStepPromotable = (
  { state, effect, gateRules = [], gateWhy = '', destinationId }: ReceiptStep,
  { standingEligible }: JudgedReceipt,
): boolean =>
  standingEligible &&
  state !== 'declined' &&
  PROMOTABLE_EFFECTS.includes(effect) &&
  !gateRules.some((rule) => HARD_FLOOR_RULES.includes(rule)) &&
  !UNPROMOTABLE_REASONS.includes(gateWhy) &&
  isLastingDestination(destinationId) &&
  isStandingGrantAllowed({ effect })

export type StandingProposal = ProposedGrant & { destination: string }

/** Returns the approval that the user could give after this ask, or null when there is none. */
export function standingGrantForReceipt(receipt: JudgedReceipt, maxRung: number): StandingProposal | null {
  const steps = receipt.steps.filter((step) => isReceiptStepPromotable(step, receipt))
  // Prefers the first step that is not a mere change. After a change and then a send, the send is
  // chosen; with changes only, the first of them; with no steps left, undefined, which gives null
  // below.
  const step = steps.find(({ effect }) => effect !== 'change') ?? steps[0]
  if (!step) return null
  // The assertion holds because the filter has dropped steps whose destination is missing or
  // blank.
  const destination = step.destinationId!.trim().slice(0, DESTINATION_MAX)
  return {
    classId: `loop:${step.tool}:${destination.slice(0, CLASS_DESTINATION_MAX)}`,
    effect: step.effect,
    destination,
    ...(step.destinationApp && { app: step.destinationApp }),
    channel: channelOf({ tool: step.tool, input: {} } as Parameters<typeof channelOf>[0]),
    maxRung,
  }
}
