import { createHash } from 'node:crypto'
import type { ContentSource, StopBefore } from '../../../shared/loop/plan/vocabulary.ts'
import { MEETING_PASSCODE } from '../../../shared/redaction/scrub/shapes.ts'
import type { OneShotApproval } from '../../../shared/safety/approvals.ts'
import { looksLikeSecret } from '../../../shared/safety/secret-shape.ts'
import { presentFields } from '../../../shared/util/present.ts'
import type { Outgoing } from '../outflow/outflow.ts'
import type { Commit, EffectLedgerRow } from './effect-ledger.ts'
import { COMMIT_OF, type DangerHold } from './enforced-outcome.ts'
import {
  type ActFacts,
  namedCommit,
  type ResolvedEffect,
  resolveEffect,
  structuralEffect,
} from './facts/effects.ts'
import { mayEndForm } from './facts/form-buttons.ts'
import { fieldOf } from './facts/roles.ts'
import {
  type GateAct,
  type GateControl,
  type GateDestination,
  type GateEffect,
  isCommitEffect,
} from './facts/vocabulary.ts'
import type { AskedAct } from './rules/confirm-question.ts'
import type { FoundForm } from './rules/found-form.ts'
import type { OldDecision } from './rules/log-fields.ts'
import type { GatePrompt, GateRequest } from './rules/request.ts'

/** What is known of a plan step before it runs. */
export interface StepFacts {
  ask_id: string
  step_id: string
  plan_effect?: GateEffect
  unplanned?: boolean
  /** `contentHash` of the step's text. */
  content_hash?: string
  content_from?: ContentSource
  /** What the step sends, where the plan has it. */
  message?: string
  /** The plan names no message, so this is the longest text that the step types, which may also be a setting. */
  message_is_guess?: boolean
  stop_before?: StopBefore
  destination?: GateDestination
  meeting_host_opened_by_ask?: boolean
  known_folders?: readonly string[]
  /** The user has approved a card of the whole step, which said this. */
  confirmed?: boolean
  approved_text?: string
  /** How many items the card said that the step deletes. */
  count?: number
  /** The step sends into an AI assistant of the user's, which reaches no other person. */
  own_assistant?: boolean
  /** The sites of the tabs that were open when the ask began. */
  open_hosts?: readonly string[]
}

/** The step that is running. */
export interface LoopGateAct extends StepFacts {
  approved: OneShotApproval[]
  /** How many commits the step has made. */
  commits: number
  /** The step has typed into a field that a button press would submit. */
  filled: boolean
  fills: number
  /** A digest of the text that was typed last. */
  typed_hash?: string
  /** The commit that waits for the user's yes. */
  pending?: Commit
  /** The form that waits for the user's yes, and the one that has it until it is sent. */
  asked_form?: FoundForm
  approved_form?: FoundForm
  /** The private text that waits for the user's yes. */
  held_text?: Outgoing
  /** The commit that was recorded last, until its input has been sent. */
  unsent?: EffectLedgerRow
  /** The approval that the user's yes gave. It covers one commit. */
  token?: OneShotApproval
}

/** One concrete action inside the running step. */
export interface LoopGateInput {
  act: GateAct
  site?: string
  key?: string
  control?: GateControl
  navigation?: boolean
  content?: { text: string; from?: ContentSource }
  /** What the action sends to a web site. */
  outgoing?: Outgoing
  /** The clipboard's text, when the action pastes it. */
  pasted?: string
  /** The path check found one of the action's paths inside a protected folder. */
  protected_path?: boolean
  /** `folder` is the one that a folder-trust prompt asks about. */
  prompt?: { kind: GatePrompt['kind']; folder?: string }
  /** What the control's label and the texts around it say that the act does. */
  hold?: DangerHold
  /** An earlier step has typed into the form. */
  filled?: boolean
  /** No field of the page holds a text, and nothing is chosen that the press would post in its place. */
  empty_page?: boolean
  /** The press opens a draft, or sends what is chosen or to whoever is chosen. */
  opens_draft?: boolean
  /** What is chosen on the page where such a press is made. */
  chosen?: string
  /** For a Return: the text that is typed right before it. */
  adds?: string
  /** What the caller has typed into the form, for a window that does not show it. */
  typed?: string
  /** The caller only wants to know the decision. The act is neither recorded nor logged. */
  preview?: boolean
  /** The user has just been asked about the act, so what the question tells is read again. */
  asked?: boolean
  /** Overrides members of the step's destination. */
  destination?: GateDestination
  /** Only the user can tell whom the act reaches: no field of the draft names its recipient, or it isn't open yet. */
  unseen?: boolean
  old?: OldDecision
  /** The user's danger consent already covers this control. */
  consented?: boolean
  /** Whether the action would still reach the judged control. Called when the judgement took long. */
  isTargetUnchanged?(): Promise<boolean>
  front?: { name?: string; bundle?: string }
  credential_app?: boolean
  url_host?: string
  url?: string
  window_title?: string
  observed?: string
  /** Reads which conversation a message would reach. Empty when the window does not name it. */
  conversation?(): Promise<string>
  /** Reads what the user has to know of the act. */
  about?(): Promise<AskedAct & { recipient?: string; fields?: readonly string[] }>
}

export const contentHash = (text: string): string =>
  createHash('sha256').update(text).digest('hex').slice(0, 16)

function promptOf(act: LoopGateAct, { kind, folder }: NonNullable<LoopGateInput['prompt']>): GatePrompt {
  const known_folder = !!folder && !!act.known_folders?.includes(folder)
  return { kind, known_folder, meeting_host_opened_by_ask: act.meeting_host_opened_by_ask }
}

function effectOf(
  act: LoopGateAct,
  { act: kind, control, hold }: LoopGateInput,
  facts: ActFacts,
): ResolvedEffect {
  const named = namedCommit(
    act.plan_effect,
    kind === 'click' ? control : undefined,
    hold && COMMIT_OF[hold.danger],
  )
  const structural = structuralEffect(facts)
  const isInForm = facts.filled && !!facts.host?.url_host
  // "Apply" and "Finish" store a choice or a setting, and some forms are submitted by them.
  const maySubmit = structural === 'keep' && isInForm && mayEndForm(control?.label)
  const isRuledOut = maySubmit && act.stop_before === 'submit'
  const resolved = resolveEffect(act.plan_effect, isRuledOut ? 'commit' : structural, kind)
  // In a step that sends, some buttons only open a draft.
  const isNamed = named && (hold || named !== act.plan_effect)
  return isNamed
    ? { effect: named, from: 'structure', ask_judge: !isCommitEffect(act.plan_effect) }
    : resolved
}

/** Puts an action's facts together with its step's. The effect is the one known without the hosted verdict. */
export function actRequest(
  act: LoopGateAct,
  input: LoopGateInput,
): { request: GateRequest; ask_judge: boolean } {
  const { key, content, prompt, url, url_host, observed, unseen, navigation } = input
  const control = input.control && { ...input.control, in_field: fieldOf(input.control) }
  const host = presentFields({
    app: input.front?.name,
    bundle: input.front?.bundle,
    url,
    url_host,
    window: input.window_title,
  })
  const filled = act.filled || input.filled
  const empty_page = input.empty_page && !filled
  const { effect, from, ask_judge }: ResolvedEffect = prompt
    ? { effect: 'grant', from: 'structure', ask_judge: false }
    : effectOf(
        act,
        { ...input, control },
        { act: input.act, key, control, host, navigation, filled, empty_page },
      )
  // What the step's approvals name is the step's own destination, not one that was read later.
  const approved = input.destination?.from === 'read' ? [] : act.approved
  const destination = (act.destination || input.destination) && {
    ...act.destination,
    ...input.destination,
    ...presentFields({ observed, url_host, unseen }),
  }
  const request: GateRequest = {
    act: input.act,
    effect,
    effect_from: from,
    plan_effect: act.plan_effect,
    unplanned: act.unplanned,
    channel: 'gui',
    key,
    control,
    host,
    content: {
      hash: content ? contentHash(content.text) : (act.typed_hash ?? act.content_hash),
      // A meeting's passcode belongs into the calendar.
      looks_like_secret: looksLikeSecret(content?.text.replace(MEETING_PASSCODE, '')),
      from: content?.from ?? act.content_from,
    },
    destination,
    protected_path: input.protected_path,
    credential_app: input.credential_app,
    user_said: { stop_before: act.stop_before, approved: [...approved, ...(act.token ? [act.token] : [])] },
    prompt: prompt && promptOf(act, prompt),
  }
  return { request, ask_judge }
}
