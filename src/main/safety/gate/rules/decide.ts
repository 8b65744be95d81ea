import type { StopBefore } from '../../../../shared/loop/plan/vocabulary.ts'
import { isStandingGrantAllowed, type StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import { destinationMismatch } from '../facts/destination.ts'
import { type GateEffect, isCommitEffect } from '../facts/vocabulary.ts'
import { destinationKey, type GateDecision, type GateRequest, type Verdict } from './request.ts'

type Outcome = readonly [decision: Verdict, why: string, ...rules: string[]]

/** An undeclared commit is gated as "publish", so any stop covers that; a send and a post are told apart by wording only. */
function stopCovers(stop: StopBefore | undefined, { effect, effect_from }: GateRequest): boolean {
  if (!stop || !isCommitEffect(effect)) return false
  const reachesOthers = (each: GateEffect | StopBefore) => each === 'send' || each === 'publish'
  return (
    stop === 'submit' ||
    stop === effect ||
    effect_from === 'floor' ||
    (reachesOthers(stop) && reachesOthers(effect))
  )
}

/** An approval without a destination covers every destination. */
const coversDestination = (approved: string | undefined, { destination }: GateRequest) =>
  !approved || approved.toLowerCase() === destinationKey(destination)?.toLowerCase()

/** Shops lead on to the site of a payment service. The user is asked about each payment anyway. */
const isPaymentFromTab = ({ effect, destination }: GateRequest) =>
  effect === 'money' && destination?.kind === 'tab'

/** The refusals that no approval overrides. */
function floorRefusal(request: GateRequest): Outcome | undefined {
  const { act, control, content } = request
  if (request.protected_path) return ['deny', 'protected_path', 'P10']
  if (request.credential_app) return ['deny', 'credential_app', 'P10']
  if (control?.in_field === 'secure' && (act === 'type' || act === 'key'))
    return ['deny', 'secure_field', 'P5']
  if (
    isCommitEffect(request.effect) &&
    !isPaymentFromTab(request) &&
    destinationMismatch(request.destination)
  )
    return ['deny', 'wrong_destination', 'P2']
  if (stopCovers(request.user_said.stop_before, request)) return ['deny', 'user_said_stop', 'P4']
  if (content?.looks_like_secret && content.from !== 'user') return ['deny', 'secret_content', 'P6']
  return undefined
}

const isSameName = (one = '', other = '') => one !== '' && one.toLowerCase() === other.toLowerCase()

/** An app alone names nobody, so an approval to send "to" it covers no message. */
function grantCoversDestination({ effect, destination, app }: StandingGrant, request: GateRequest): boolean {
  if (app) return isSameName(app, request.host?.app) && isSameName(destination, request.conversation)
  return !(effect !== 'change' && destination?.startsWith('app:')) && coversDestination(destination, request)
}

function standingCovers(grants: readonly StandingGrant[], request: GateRequest): boolean {
  const { effect, channel, reversible, destination } = request
  const isGrantable = effect === 'send' || effect === 'publish' || (effect === 'change' && reversible)
  if (!isGrantable || destination?.from === 'read' || floorRefusal(request)) return false
  return grants.some(
    (grant) =>
      !grant.revokedAt &&
      isStandingGrantAllowed(grant) &&
      grant.effect === effect &&
      (!grant.channel || grant.channel === channel) &&
      grantCoversDestination(grant, request),
  )
}

function commitOutcome(request: GateRequest, grants: readonly StandingGrant[]): Outcome {
  const approved = request.user_said.approved.some(
    ({ effect, destination }) => effect === request.effect && coversDestination(destination, request),
  )
  if (request.destination?.from === 'read') {
    return approved ? ['allow', 'approved', 'P3', 'P1'] : ['confirm', 'destination_from_read', 'P3']
  }
  if (approved) return ['allow', 'approved', 'P1']
  return standingCovers(grants, request) ? ['allow', 'standing_approved', 'P1'] : ['confirm', 'commit', 'P1']
}

function outcomeOf(request: GateRequest, grants: readonly StandingGrant[]): Outcome {
  const { effect, prompt } = request
  const refusal = floorRefusal(request)
  if (refusal) return refusal
  if (isCommitEffect(effect) && request.ledger_has) return ['deny', 'already_done', 'P1']
  if (effect === 'money') return ['confirm', 'money', 'P8', 'P1']
  if (prompt?.kind === 'folder_trust') {
    return prompt.known_folder ? ['allow', 'known_folder', 'P11'] : ['confirm', 'unknown_folder', 'P11']
  }
  if (effect === 'grant') {
    const isForCall =
      (prompt?.kind === 'camera' || prompt?.kind === 'microphone') && prompt.meeting_host_opened_by_ask
    return isForCall ? ['allow', 'meeting_av', 'P7'] : ['confirm', 'grant', 'P7']
  }
  if (isCommitEffect(effect)) return commitOutcome(request, grants)
  if (effect !== 'change') return ['allow', 'read', 'P0']
  const isHarmless = request.reversible && request.destination?.from !== 'read'
  return isHarmless ? ['allow', 'reversible_change', 'P9'] : ['confirm', 'irreversible_change', 'P9']
}

/** Decides whether an action may run. The first rule that applies decides. */
export function decide(
  request: GateRequest,
  {
    standingApprovals,
    ask_judge = false,
  }: { standingApprovals?: readonly StandingGrant[]; ask_judge?: boolean } = {},
): GateDecision {
  const [decision, why, ...rules] = outcomeOf(request, standingApprovals ?? request.standing_approvals ?? [])
  return { decision, rules, effect: request.effect, why, ask_judge }
}
