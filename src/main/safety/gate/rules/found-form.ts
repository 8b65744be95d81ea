/** A form on a page that was found by reading: the user is asked about the whole message, not about each field. */
import { oneLine } from '../../../../shared/util/one-line.ts'
import type { LoopGateInput, StepFacts } from '../act-request.ts'
import { recipientOf } from '../facts/destination.ts'
import { commitClass } from '../facts/effects.ts'
import { hostsAlign } from '../facts/hosts.ts'
import { EMAIL_ADDR_RE } from '../facts/observed.ts'
import { MENU_ITEM_ROLES, roleOf } from '../facts/roles.ts'
import { opensReply } from '../facts/surfaces.ts'
import { type GateDestination, isCommitEffect } from '../facts/vocabulary.ts'
import { confirmQuestionOf, withSentText } from './confirm-question.ts'
import type { GateRequest } from './request.ts'

export interface FoundForm {
  /** The host of the form's page. */
  site: string
  text: string
}

type Step = Pick<StepFacts, 'plan_effect' | 'stop_before' | 'message'>
type Input = Pick<LoopGateInput, 'act' | 'content'>

const holds = (text: string, part: string) => oneLine(text).includes(oneLine(part))
const isMessageBox = ({ control }: GateRequest) => roleOf(control) === 'axtextarea'

/** Typing, or a choice from a list, as of the subject. */
function fillsIn({ act }: Input, { control, effect }: GateRequest): boolean {
  const role = roleOf(control)
  const chooses = act === 'click' && (role === 'axpopupbutton' || MENU_ITEM_ROLES.has(role))
  return effect === 'change' && (act === 'type' || chooses)
}

const NAMED_ADDRESS = /^[^<>@\n]{0,60}<[^<>\s]+@[^<>\s]+>$/

/** Models also put the address that a step types into the plan as its content. */
function isOnlyRecipient(message: string, { id, display, expect }: GateDestination = {}): boolean {
  const rest = [id, display, expect].reduce<string>(
    (text, name) => (name ? text.replaceAll(name, '') : text),
    message.replace(EMAIL_ADDR_RE, ''),
  )
  return NAMED_ADDRESS.test(message.trim()) || (rest !== message && !/[\p{L}\p{N}]/u.test(rest))
}

const isToSend = ({ plan_effect, stop_before }: Step) =>
  (plan_effect === 'send' || plan_effect === 'publish') && !stop_before

/**
 * Whether the act only writes a message to a person or a group, or opens its draft. A page that was open in no tab when the
 * ask began may have been found by reading, so its form isn't filled in without a question.
 */
export function onlyWritesMessage(
  { message, message_is_guess, open_hosts = [] }: StepFacts,
  { act }: Input,
  { control = {}, destination, effect, host }: GateRequest,
  isPageEmpty = false,
): boolean {
  const site = host?.url_host
  const isKnown = !site || open_hosts.some((each) => hostsAlign(each, site))
  const drafts = act === 'type' || (act === 'click' && opensReply(control, host, isPageEmpty))
  const isMessage = !!message && !message_is_guess && !isOnlyRecipient(message, destination)
  return effect === 'change' && isMessage && !!recipientOf(destination) && isKnown && drafts
}

/** What the user is asked about before the act fills in such a form. Undefined for another act. */
export function formToFill(
  { message = '' }: Step,
  input: Input,
  request: GateRequest,
): FoundForm | undefined {
  const { host, destination } = request
  if (!host?.url_host || destination?.from !== 'read' || !fillsIn(input, request)) return undefined
  const typed = input.content?.text ?? ''
  const isOtherMessage = isMessageBox(request) && !holds(message, typed)
  const text = isOtherMessage ? typed : message || typed
  return text ? { site: host.url_host, text } : undefined
}

/** Asks for the whole step, as the press of Send does where the user has named the site. */
export function formQuestion(step: Step & Pick<StepFacts, 'destination'>, { site, text }: FoundForm): string {
  const { plan_effect = 'send', destination } = step
  return isToSend(step)
    ? confirmQuestionOf(
        { effect: plan_effect, rules: [], why: 'commit' },
        { destination: recipientOf(destination) || site, site, text },
      )
    : withSentText(`Should I fill this in on ${site}?`, text)
}

/** Whether the user's yes to `approved` covers the typing. Names and addresses belong to the message that they saw. */
export function formYesCoversTyping(
  approved: FoundForm | undefined,
  { message }: Step,
  { content }: Input,
  request: GateRequest,
): boolean {
  if (!approved || approved.site !== request.host?.url_host) return false
  return (!!message && !isMessageBox(request)) || holds(approved.text, content?.text ?? '')
}

/** Whether it covers the send of a form with these texts in its fields. */
export function formYesCoversSend(
  approved: FoundForm | undefined,
  { plan_effect }: Step,
  { effect, host }: GateRequest,
  texts: readonly string[],
): boolean {
  if (!approved || approved.site !== host?.url_host || !isCommitEffect(effect)) return false
  const isPlanned = !!plan_effect && commitClass(plan_effect) === commitClass(effect)
  return isPlanned && texts.some((text) => oneLine(text) === oneLine(approved.text))
}
