import type { StopBefore } from '../../../../shared/loop/plan/vocabulary.ts'
import { isStandingGrantAllowed, type StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import { isSerious, pressEffect } from '../../../../shared/safety/press/press-effect.ts'
import { destinationMismatch } from '../facts/destination.ts'
import { confirmsPart, turnsPage } from '../facts/form-buttons.ts'
import { type GateEffect, isCommitEffect } from '../facts/vocabulary.ts'
import { destinationKey, type GateDecision, type GateRequest, type Verdict } from './request.ts'

type Outcome = readonly [decision: Verdict, why: string, ...rules: string[]]

/** An undeclared commit is gated as "publish", so any stop covers that; a send and a post are told apart by wording only. */
function isRuledOut({ effect, effect_from, user_said: { stop_before: stop } }: GateRequest): boolean {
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

/** "Continue" leads to the next page of a long form, and "Confirm date" completes a part. "Continue and send" does more. */
const mayTurnPage = ({ act, control: { label = '', role } = {}, user_said }: GateRequest) =>
  act === 'click' &&
  user_said.stop_before === 'submit' &&
  (turnsPage(label) || confirmsPart(label)) &&
  !isSerious(pressEffect({ label, tag: role }))

/** Shops lead on to the site of a payment service, and clubs to a form at another site. The user is asked about each. */
const isLedOnFromTab = ({ effect, destination }: GateRequest) =>
  destination?.kind === 'tab' && (effect === 'money' || (effect !== 'delete' && !!destination.url_host))

/** Only the user can tell whether such a mail goes to the right person. */
const isUnseen = ({ effect, destination }: GateRequest) =>
  !!destination?.unseen && (effect === 'send' || effect === 'publish')

/** The refusals that no approval overrides. */
function floorRefusal(request: GateRequest): Outcome | undefined {
  const { act, control, content } = request
  if (request.protected_path) return ['deny', 'protected_path', 'P10']
  if (request.credential_app) return ['deny', 'credential_app', 'P10']
  if (control?.in_field === 'secure' && (act === 'type' || act === 'key'))
    return ['deny', 'secure_field', 'P5']
  const mayAsk = isLedOnFromTab(request) || isUnseen(request)
  if (isCommitEffect(request.effect) && !mayAsk && destinationMismatch(request.destination))
    return ['deny', 'wrong_destination', 'P2']
  if (isRuledOut(request) && !mayTurnPage(request)) return ['deny', 'user_said_stop', 'P4']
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

/**
 * The reasons of questions that only a yes to the act itself answers. Earlier approvals were meant for something else, or
 * don't show what is paid.
 */
export const ASKED_EACH_TIME = ['money', 'ruled_out', 'other_site', 'unseen_recipient']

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
  if (isRuledOut(request)) return ['confirm', 'ruled_out', 'P4', 'P1']
  if (isUnseen(request)) return ['confirm', 'unseen_recipient', 'P2', 'P1']
  if (isCommitEffect(effect) && destinationMismatch(request.destination))
    return ['confirm', 'other_site', 'P2', 'P1']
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
