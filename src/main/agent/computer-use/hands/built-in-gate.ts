/*
 * Turns one step of a sequence into a request for the gate's rules and returns their decision,
 * along with a function that words the question for the user. The step's op gives the act, and the
 * target row or the focus gives the control. From these and the page comes a structural effect,
 * which is weighed against the effect that the plan states. Approvals are gathered last, because
 * they depend on the resolved effect, and then `decide` rules on the whole.
 */
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { StopBefore } from '../../../../shared/loop/plan/vocabulary.ts'
import type { StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import type { OneShotApproval } from '../../../../shared/safety/approvals.ts'
import { looksLikeSecret } from '../../../../shared/safety/secret-shape.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { FocusedElement } from '../../../desktop/accessibility/focused-element.ts'
import { ofFocus } from '../../../safety/gate/acts/act-gate.ts'
import { recipientOf } from '../../../safety/gate/facts/destination.ts'
import { resolveEffect, structuralEffect } from '../../../safety/gate/facts/effects.ts'
import { controlOfElement } from '../../../safety/gate/facts/observed.ts'
import {
  type GateAct,
  type GateControl,
  type GateDestination,
  type GateEffect,
  isCommitEffect,
} from '../../../safety/gate/facts/vocabulary.ts'
import { confirmQuestionOf, nameInQuestion } from '../../../safety/gate/rules/confirm-question.ts'
import { decide } from '../../../safety/gate/rules/decide.ts'
import type { GateDecision } from '../../../safety/gate/rules/request.ts'
import type { SequenceStep } from './sequence/steps.ts'

/**
 * An op without an entry here is judged as a plain 'step', so a new op that clicks, types or
 * presses keys needs its own line to be judged as such.
 */
const GATE_ACTS: Partial<Record<SequenceStep['op'], GateAct>> = {
  ax_click: 'click',
  click: 'click',
  click_node: 'click',
  ax_type: 'type',
  type: 'type',
  fill_node: 'type',
  key: 'key',
  navigate_tab: 'focus',
  tile_window: 'focus',
}

/**
 * Each warning begins with a space because it is joined straight onto the question mark.
 */
const DANGER_WARNINGS = new Map([
  ['money', ' This may spend money or commit a financial action.'],
  ['destructive', ' This may delete or irreversibly alter items.'],
  ['publish', ' This may publish or send content externally.'],
])

export interface BuiltInGateInput {
  step: SequenceStep
  targetEl?: Pick<GuideElement, 'tag' | 'label' | 'ax'> | null
  focused?: FocusedElement | null
  app?: string
  url?: string
  destination?: GateDestination
  /** Whom a message would reach that is sent now. */
  conversation?: string
  /** What the screen shows as the destination. */
  observed?: string
  /** An earlier act of the sequence typed into a field. */
  filled?: boolean
  planEffect?: GateEffect
  approved?: readonly OneShotApproval[]
  standingApprovals?: readonly StandingGrant[]
  confirmed?: boolean
  stopBefore?: StopBefore
}

const stepToGateAct = ({ op }: SequenceStep): GateAct => GATE_ACTS[op] ?? 'step'

/** The target row wins over the focus, which may still be in another field. */
function controlOf({ step, targetEl, focused }: BuiltInGateInput): GateControl | undefined {
  // The step's label has a different weight in the two cases. It only fills in for a row that has
  // no label, but it replaces the label of the focused control.
  const stepLabel = textOr(step.label, '')
  if (targetEl) return controlOfElement({ ...targetEl, label: targetEl.label || stepLabel })
  const control = ofFocus(focused ?? null)
  return control && stepLabel ? { ...control, label: stepLabel } : control
}

/** Judges one structured act before it runs. It has no side effect; the loop gate judges the act again as it runs. */
export function evaluateBuiltInGate(
  input: BuiltInGateInput,
): GateDecision & { questionFor(recipient?: string): string } {
  const { step, planEffect, filled, observed } = input
  const act = stepToGateAct(step)
  const control = controlOf(input)
  const key = act === 'key' ? textOr(step.text ?? step.key, '') : undefined
  const typed = act === 'type' ? textOr(step.text, '') : undefined
  // A missing or malformed address parses to null, and some schemes have an empty host. Both end
  // as undefined, so later fallbacks pass over them.
  const url_host = URL.parse(input.url ?? '')?.hostname || undefined
  const host = presentFields({ app: input.app, url: input.url, url_host })
  const given = input.destination
  // Without an expected recipient, the display name stands in for it and is marked as loose. What
  // the screen shows and the page's host are laid over the given fields.
  const destination = given && {
    ...given,
    ...presentFields({ observed, url_host }),
    ...(!given.expect && given.display && { expect: given.display, loose: true }),
  }

  const structural = structuralEffect({
    act,
    key,
    control,
    navigation: step.navigation === true,
    filled,
    host,
  })
  const { effect, from, ask_judge } = resolveEffect(planEffect, structural, act)
  // A confirmation counts for the planned effect if there is one, and otherwise for the resolved
  // effect. It becomes an approval only for a commit effect other than money, so approval for
  // money has to come in through `approved`.
  const confirmedEffect = input.confirmed && (planEffect ?? effect)
  const approved = [
    ...(input.approved ?? []),
    ...(isCommitEffect(confirmedEffect) && confirmedEffect !== 'money' ? [{ effect: confirmedEffect }] : []),
  ]
  // The typed text enters `content` only as its length and a flag for the look of a secret:
  // "hello" gives `len:5`.
  const decided = decide(
    {
      act,
      effect,
      effect_from: from,
      plan_effect: planEffect,
      channel: 'gui',
      key,
      control,
      ...(typed !== undefined && {
        content: { from: 'jarn', hash: `len:${typed.length}`, looks_like_secret: looksLikeSecret(typed) },
      }),
      host,
      conversation: input.conversation,
      destination,
      reversible: effect === 'read' || effect === 'change',
      user_said: { stop_before: input.stopBefore, approved },
    },
    { ask_judge, standingApprovals: input.standingApprovals },
  )
  // This is the fallback for the question when the caller passes no recipient: first the recipient
  // of the given destination, then the page's host, then the display name.
  const place = recipientOf(given) ?? url_host ?? given?.display
  return {
    ...decided,
    /** `recipient` is the one that the screen shows. */
    questionFor: (recipient) =>
      confirmQuestionOf(decided, { label: control?.label, destination: recipient || place }),
  }
}

/**
 * A danger without an entry in the table gets the bare question, and an empty name gives "Confirm
 * this action?".
 */
export function dangerQuestion(danger: string, label = ''): string {
  const name = nameInQuestion(label)
  return `Confirm ${name ? `"${name}"` : 'this action'}?${DANGER_WARNINGS.get(danger) ?? ''}`
}
