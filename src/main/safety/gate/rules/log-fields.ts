/*
 * Flattens one gate request and the verdict on it into a record for the action log, next to the
 * verdict of an older check if there is one. Conversation and destination texts go through
 * redaction first, and the two destination texts are passed on only for a wrong-destination
 * verdict.
 */
import { redactText } from '../../../../shared/redaction/scrub/scrub.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { GateDecision, GateRequest, Verdict } from './request.ts'

/** What the caller's own check decided for the same action. */
export interface OldDecision {
  decision: Verdict
  kind?: string
}

export type GateLogRecord = ReturnType<typeof gateLogFields>

/**
 * Redaction sees the whole text before the limit of 120 is applied, so a cut cannot split a secret
 * and hide its shape.
 */
const cleanGateDest = (text = '') => oneLine(redactText(text), 120)

/** One judgement for the action log. It holds no label and no typed text. */
export function gateLogFields(
  site: string,
  mode: string,
  request: GateRequest,
  decided: GateDecision,
  old?: OldDecision,
) {
  const { control = {}, destination } = request
  const { decision, rules, why, effect } = decided
  const wasWrongDestination = why === 'wrong_destination' || rules.includes('P2')
  // Without an old decision, `agree` is true. An `in_field` of false is still logged; only
  // undefined drops it.
  return {
    site,
    mode,
    act: request.act,
    effect,
    effect_from: request.effect_from ?? 'plan',
    ...presentFields({ plan_effect: request.plan_effect }),
    old: old?.decision ?? 'n/a',
    ...presentFields({ old_kind: old?.kind }),
    new: decision,
    rules,
    why,
    agree: !old || old.decision === decision,
    ...presentFields({ role: control.role, subrole: control.subrole }),
    ...(control.in_field !== undefined && { in_field: control.in_field }),
    ...presentFields({
      app: request.host?.app,
      conversation: cleanGateDest(request.conversation),
      is_default: control.is_default_button,
      url_host: request.host?.url_host,
      dest_expect: wasWrongDestination && cleanGateDest(destination?.expect),
      dest_observed: wasWrongDestination && cleanGateDest(destination?.observed),
    }),
  }
}
