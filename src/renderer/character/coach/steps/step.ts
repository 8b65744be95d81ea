/*
 * Turns the backend's untyped reply into a CoachStep and classifies it. coachStepOf reads the
 * fields one by one, so the functions after it can count on a lower-case action and an instruction
 * that is not empty. They then tell what the learner must do to pass the step, and whether it just
 * waits for something to load.
 */
import { type Frame, validFrame } from '../../../../shared/desktop/frame.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, numberOr } from '../../../../shared/util/json.ts'
import { listOf } from '../../../../shared/util/present.ts'
import type { GuideEdgeReply } from '../guide-edge.ts'

const TYPING_RE = /^\s*(?:now |then |next,? )?(?:type|enter|paste|search for|fill in|write)\b/i
const LOADING_RE =
  /^(?:please )?wait (?:for|while|until|a)\b.*\b(?:load|loads|loading|finish|finishes|moment)\b/i

/** One instruction of a walkthrough, as the backend wrote it. */
export interface CoachStep {
  /**
   * An open string, since the backend may send a value this code does not know. Such a value ends
   * up as "confirm" in coachRequiredActionOf.
   */
  action: string
  say: string
  detail?: string
  typeText?: string
  navigateUrl?: string
  /** The `index` of one of the observation's elements. */
  targetIndex?: number
  targetLabel?: string
  /** In fractions of the active display. */
  targetRegion?: Frame
  choices?: string[]
  answer?: string
  planProgress?: number
}

export type RequiredAction = 'click' | 'type' | 'key' | 'confirm'

/** Returns null when the reply has no instruction. */
export function coachStepOf(reply: GuideEdgeReply): CoachStep | null {
  // Anything but a literal true for success counts as no step.
  const given = reply.success === true ? asObject(reply.step) : null
  const say = trimmedText(given?.say, 600)
  if (!given || !say) return null
  return {
    action: trimmedText(given.action).toLowerCase(),
    say,
    detail: trimmedText(given.detail, 600),
    typeText: trimmedText(given.typeText),
    navigateUrl: trimmedText(given.navigateUrl),
    targetIndex: numberOr(given.targetIndex, undefined),
    targetLabel: trimmedText(given.targetLabel),
    targetRegion: validFrame(given.targetRegion) ?? undefined,
    choices: listOf(given.choices).map((choice) => trimmedText(choice)),
    answer: trimmedText(given.answer),
    planProgress: numberOr(given.planProgress, undefined),
  }
}

/**
 * The wording can overrule a click: action "click" with "Type your name in the box" gives "type",
 * because clicking the field would not complete the step.
 */
export function coachRequiredActionOf({ action, say }: CoachStep): RequiredAction {
  if (action === 'click' || action === 'point') return TYPING_RE.test(say) ? 'type' : 'click'
  return action === 'type' || action === 'key' ? action : 'confirm'
}

export const coachStepSaysLoading = ({ action, say }: CoachStep): boolean =>
  action === 'wait' || LOADING_RE.test(say)
