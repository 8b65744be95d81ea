import { isSubmitChord } from '../../../shared/desktop/keys.ts'
import { isAssistantApp } from '../../../shared/loop/plan/own-assistant.ts'
import type { OrderedEffect } from '../../../shared/loop/plan/vocabulary.ts'
import type { StandingGrant } from '../../../shared/loop/standing-grant.ts'
import { type OneShotApproval, orderedApprovals } from '../../../shared/safety/approvals.ts'
import { searches } from '../../../shared/safety/press/press-effect.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { Outflow } from '../outflow/outflow.ts'
import { actRequest, type LoopGateAct, type LoopGateInput, type StepFacts } from './act-request.ts'
import { createBegunTexts } from './begun-texts.ts'
import type { Commit, EffectLedger } from './effect-ledger.ts'
import { recipientOf } from './facts/destination.ts'
import { confirmsPart, mayEndForm, turnsPage } from './facts/form-buttons.ts'
import { type GateEffect, isCommitEffect } from './facts/vocabulary.ts'
import { confirmQuestionOf, removedItem, withSentText } from './rules/confirm-question.ts'
import { type ControlVerdict, effectAfterJudge } from './rules/control-verdict.ts'
import { decide } from './rules/decide.ts'
import {
  formQuestion,
  formToFill,
  formYesCoversSend,
  formYesCoversTyping,
  onlyWritesMessage,
} from './rules/found-form.ts'
import { type GateLogRecord, gateLogFields } from './rules/log-fields.ts'
import { destinationKey, type GateDecision, type GateRequest } from './rules/request.ts'
import { stepYesCovers } from './rules/step-yes.ts'
import { createUnsentTexts } from './unsent-texts.ts'

const VERDICT_WAIT_MS = 3000
/** After a longer wait for the verdict and the conversation, the caller's checks of the screen are out of date. */
const RECHECK_AFTER_MS = 100

/** A card has no room for more behind a long message. */
const BEGUN_SHOWN_MAX = 40
/** The card of a step with such an effect shows the text that would be sent. */
const SHOWS_TEXT: readonly (GateEffect | undefined)[] = ['send', 'publish']
/** What stands there was copied in one of the user's apps. */
const CLIPBOARD = 'the clipboard'

/** The `why` of a denial whose target changed while the action was judged. */
export const TARGET_CHANGED = 'target_changed'

/** In "watch", decisions are logged while the callers' own checks decide. */
type GateMode = 'off' | 'watch' | 'enforce'

export type GateLogEntry = { ask_id: string; at: number; step: string } & (
  | { t: 'gate'; gate: GateLogRecord }
  | { t: 'confirm'; effect: string; phase: 'resolved'; answer: 'yes' }
)

type ControlDescription = ReturnType<typeof describeControl>

export interface LoopGateDeps {
  mode: GateMode
  ledger: Pick<EffectLedger, 'has' | 'append' | 'remove'>
  standingApprovals(): readonly StandingGrant[]
  log(entry: GateLogEntry): void
  /** What the ask has read, which may leave this computer only when the user wants it. */
  outflow?(askId: string): Pick<Outflow, 'read' | 'wrote' | 'check' | 'allow'>
  /** Asks the hosted service what pressing a control does. */
  judge?(control: ControlDescription, mode: GateMode, act: LoopGateAct): Promise<ControlVerdict | null>
  now?(): number
}

function describeControl({ act, key, control = {}, host, plan_effect }: GateRequest, filled: boolean) {
  const { role, subrole, label, is_default_button } = control
  return {
    act,
    role,
    subrole,
    label,
    key,
    host: host?.url_host,
    app: host?.app,
    is_default_button,
    filled,
    plan_effect,
  }
}

/** Adds the question for the user, and the message that it shows. `begun` is what the message box held before. */
async function withQuestion(
  decided: GateDecision,
  request: GateRequest,
  { act, hold, prompt, adds = '', typed = '', about: read }: LoopGateInput,
  begun?: string,
): Promise<GateDecision> {
  const { effect, question, why } = decided
  const { recipient, text, ...about } = (await read?.()) ?? {}
  const sent = SHOWS_TEXT.includes(effect) ? `${text || typed}${adds}` : ''
  const message = presentFields({ recipient, text: sent })
  if (question || why === 'wrong_destination') return { ...decided, message: decided.message ?? message }
  const { control, host, destination } = request
  // A commit that the plan did not declare counts as a publication, but a message to somebody is sent.
  const isMessage = effect === 'publish' && !!recipient
  const asked = confirmQuestionOf(isMessage ? { ...decided, effect: 'send' } : decided, {
    app: host?.app,
    ...about,
    prompt: prompt && request.prompt,
    label: act === 'click' || prompt ? control?.label : hold?.label,
    destination: recipient || recipientOf(destination) || host?.url_host,
    site: destination?.from === 'read' ? host?.url_host : undefined,
    text: sent,
  })
  // Without a colon before the last quotation: the voice would take it for a command and leave it out.
  return {
    ...decided,
    message,
    question: begun
      ? withSentText(`${asked} The box already held`, ellipsize(begun, BEGUN_SHOWN_MAX))
      : asked,
  }
}

/** "Find flights", or Return in a search field. */
const isSearch = ({ act, key = '', control }: LoopGateInput, { effect }: GateRequest): boolean =>
  effect === 'read' &&
  (act === 'click' ? searches(control?.label ?? '') : act === 'key' && isSubmitChord(key))

function acceptForm(act: LoopGateAct): void {
  act.approved_form = act.asked_form ?? act.approved_form
  act.asked_form = undefined
}

/** In a form that is not to be submitted, "Confirm date" sends nothing yet, and a form may have several. */
const completesPart = ({ stop_before }: StepFacts, label?: string) =>
  stop_before === 'submit' && confirmsPart(label)

export type LoopGate = ReturnType<typeof createLoopGate>

/** Judges each action of the running computer step. One step is open at a time. */
export function createLoopGate(deps: LoopGateDeps) {
  const { mode, ledger, now = Date.now } = deps
  let open: LoopGateAct | undefined
  const unsentTexts = createUnsentTexts()
  const begunTexts = createBegunTexts()

  function log(entry: GateLogEntry): void {
    try {
      deps.log(entry)
    } catch {
      // A failing log must not change a decision.
    }
  }

  function recordCommit(act: LoopGateAct, commit: Commit, confirmedByUser: boolean): void {
    const at = now()
    const row = { ...commit, at }
    ledger.append(row)
    if (confirmedByUser) {
      log({
        t: 'confirm',
        ask_id: act.ask_id,
        at,
        step: act.step_id,
        effect: commit.effect,
        phase: 'resolved',
        answer: 'yes',
      })
    }
    // What the user approved was this one commit.
    const spent = { approved: [], approved_form: undefined, pending: undefined, token: undefined }
    // The next page of a form still sends what was typed on the one before.
    const hasNextPage = turnsPage(commit.label)
    const mayStillOrder = hasNextPage && act.stop_before === 'money'
    const isPart = completesPart(act, commit.label)
    Object.assign(act, { ...spent, unsent: row, filled: isPart ? act.filled : mayStillOrder })
    act.commits++
    if (hasNextPage || isPart) return
    unsentTexts.sent()
    begunTexts.sent()
  }

  /** Stands beside the rules of `decide`, which do not know what the ask has read. */
  async function holdPrivateText(
    act: LoopGateAct,
    input: LoopGateInput,
    decided: GateDecision,
  ): Promise<GateDecision> {
    const { outgoing, content, pasted, consented } = input
    const outflow = deps.outflow?.(act.ask_id)
    act.held_text = undefined
    if (content) outflow?.wrote(content.text)
    if (!outflow || !outgoing || decided.decision === 'deny' || mode !== 'enforce') return decided
    if (pasted) outflow.read({ text: pasted, from: CLIPBOARD })
    if (consented || (act.confirmed && SHOWS_TEXT.includes(act.plan_effect))) outflow.allow(outgoing)
    const held = await outflow.check(outgoing)
    if (!held) return decided
    if (held.isRefused) return { ...decided, decision: 'deny', why: 'private_text' }
    act.held_text = outgoing
    return {
      ...decided,
      decision: 'confirm',
      why: 'private_text',
      question: `${held.question} "${held.text}"`,
    }
  }

  /** Whether an approval of the user that is older than this act covers it. */
  async function isApproved(act: LoopGateAct, input: LoopGateInput, request: GateRequest): Promise<boolean> {
    const { effect, host, control } = request
    const reachesOthers = SHOWS_TEXT.includes(effect)
    if (input.consented || (act.own_assistant && reachesOthers && isAssistantApp(host?.app ?? '')))
      return true
    if (act.approved_form) {
      const fields = (await input.about?.())?.fields ?? [input.typed ?? '']
      if (formYesCoversSend(act.approved_form, act, request, fields)) return true
    }
    if (!act.confirmed) return false
    const item = (input.act === 'click' && removedItem(control?.label)) || (await input.about?.())?.item
    return stepYesCovers(act, effect, item)
  }

  async function judgeInAct(act: LoopGateAct, input: LoopGateInput): Promise<GateDecision> {
    const unsent = unsentTexts.on(act.ask_id, input)
    const hasUnsent = unsent !== undefined
    const maySendIt = hasUnsent && act.stop_before === 'submit' && mayEndForm(input.control?.label)
    const filled = act.filled || (input.act === 'click' && maySendIt)
    const { request, ask_judge } = actRequest(act, {
      ...input,
      filled: input.filled || filled,
      empty_page: input.empty_page && !hasUnsent,
    })
    // A chord that pastes is an ordinary key, of which only the text is judged.
    if (input.pasted !== undefined) request.effect = 'read'
    const startedAt = now()
    if (ask_judge) {
      const ask = async () => deps.judge?.(describeControl(request, filled), mode, act)
      const { effect, from } = effectAfterJudge(request, await settledWithin(ask, VERDICT_WAIT_MS, null))
      // What a button says of itself counts, whatever the service thinks.
      if (!input.hold || isCommitEffect(effect)) Object.assign(request, { effect, effect_from: from })
    }
    const { effect, content, destination, user_said } = request
    const reachesOthers = effect === 'send' || effect === 'publish'
    const conversation = (reachesOthers && (await input.conversation?.())) || undefined
    // The heading of a page rarely names a person.
    if (!request.host?.url_host) request.conversation = conversation
    const commit = isCommitEffect(effect)
      ? {
          ask_id: act.ask_id,
          effect,
          destination: destinationKey(destination),
          conversation,
          label: input.act === 'click' ? request.control?.label : undefined,
          hash: content?.hash,
        }
      : undefined
    request.reversible = effect === 'read' || effect === 'change'
    // The press that opens a draft doesn't count as its send. If it may post an answer instead, it has to ask each time.
    const isBeforeSend =
      !!input.opens_draft && !filled && !hasUnsent && (!!input.empty_page || !!input.unseen)
    // A repeated deletion may mean the next item.
    const mayRepeat = isBeforeSend || turnsPage(commit?.label) || completesPart(act, commit?.label)
    request.ledger_has = commit && effect !== 'delete' && !mayRepeat && ledger.has(commit)
    if (commit && (await isApproved(act, input, request)))
      user_said.approved = [...user_said.approved, { effect: commit.effect }]

    const empty_page = input.empty_page && !hasUnsent && !act.filled
    // The send of the message asks.
    if (onlyWritesMessage(act, input, request, empty_page))
      request.destination = { ...destination, from: 'user' }
    const form = formToFill(act, input, request)
    if (input.consented) acceptForm(act)
    // By their yes the user has named the site themselves.
    if (form && formYesCoversTyping(act.approved_form, act, input, request))
      request.destination = { ...destination, from: 'user' }
    const begun = reachesOthers ? await begunTexts.partOf(act.ask_id, input) : undefined
    // What the user has begun to write was not meant by "Don't ask again".
    const ruled = decide(request, { standingApprovals: begun ? [] : deps.standingApprovals(), ask_judge })
    const asksForForm = form && ruled.why === 'irreversible_change'
    const judged = asksForForm
      ? { ...ruled, question: formQuestion(act, form), message: { recipient: form.site, text: form.text } }
      : ruled
    const decided = input.preview ? judged : await holdPrivateText(act, input, judged)
    // Checked before a commit is recorded and the user's yes is spent.
    if (now() - startedAt > RECHECK_AFTER_MS && (await input.isTargetUnchanged?.()) === false)
      return { decision: 'deny', rules: [], effect, why: TARGET_CHANGED, ask_judge }
    // "Reply" may post a text that the page doesn't show, or an answer. "Forward" may reach whoever is chosen.
    const typed = [input.chosen, input.typed || unsent].filter(Boolean).join(', ')
    const shown = input.opens_draft ? { ...input, typed } : input
    const needsWords = input.asked || judged.decision === 'confirm' || judged.why === 'wrong_destination'
    if (input.preview) return needsWords ? withQuestion(judged, request, shown, begun) : judged
    const gate = gateLogFields(input.site ?? input.act, mode, request, decided, input.old)
    log({ t: 'gate', ask_id: act.ask_id, at: now(), step: act.step_id, gate })

    act.asked_form = asksForForm && decided === judged ? form : undefined
    if (decided.decision === 'deny')
      return decided.why === 'wrong_destination' ? withQuestion(decided, request, shown) : decided
    if (input.act === 'type') {
      if (input.pasted === undefined) act.fills++
      if (input.pasted === undefined && request.control?.in_field !== 'search') {
        Object.assign(act, { filled: true, typed_hash: content?.hash })
        unsentTexts.typed(act.ask_id, input)
        begunTexts.typed(act, input)
      }
      act.pending = undefined
    } else if (decided.decision === 'confirm') {
      act.pending = isBeforeSend ? undefined : commit
    } else if (commit && !isBeforeSend && mode === 'enforce') {
      recordCommit(act, commit, !!act.pending && (!!act.token || !!input.consented))
    } else if (isSearch(input, request)) {
      unsentTexts.searched(input)
    }
    return decided.decision === 'confirm' ? withQuestion(decided, request, shown, begun) : decided
  }

  return {
    mode,
    current: (): Readonly<LoopGateAct> | undefined => open,

    /** `ordered` is the commit that the ask itself ordered, as in "fill it in and submit". */
    begin({ ordered, ...facts }: StepFacts & { ordered?: OrderedEffect }): void {
      const { stop_before, destination } = facts
      const approved = stop_before ? [] : orderedApprovals(ordered, destination?.from)
      open = { ...facts, approved, commits: 0, filled: false, fills: 0 }
    },

    /** A step that was replaced meanwhile does not close its successor. */
    end(askId: string, stepId: string): void {
      if (open?.ask_id === askId && open.step_id === stepId) open = undefined
    },

    /**
     * Never rejects: an action that cannot be judged is denied. An allowed commit goes into the ledger at once,
     * so judge it only when it is about to run. Resolves to null when the gate is off or no step is open.
     */
    async judge(input: LoopGateInput): Promise<GateDecision | null> {
      const act = open
      if (mode === 'off' || !act) return null
      try {
        return await judgeInAct(act, input)
      } catch (error) {
        console.warn(`[jarn-gate] an action could not be judged: ${messageOf(error)}`)
        return {
          decision: 'deny',
          rules: [],
          effect: act.plan_effect ?? 'change',
          why: 'gate_error',
          ask_judge: false,
        }
      }
    },

    grantToken(approval: OneShotApproval): void {
      if (open) open.token = approval
    },

    /** The approved act did not use the token, and no other act may. */
    dropToken(): void {
      if (open) open.token = undefined
    },

    /** Call after each input. A commit whose input was not sent may be tried again, after another yes. */
    inputEnded(wasSent: boolean): void {
      if (!wasSent && open?.unsent) ledger.remove(open.unsent)
      if (open) open.unsent = undefined
    },

    /** The user said yes to the commit or the private text that was held. */
    passed(): void {
      if (open?.held_text) deps.outflow?.(open.ask_id).allow(open.held_text)
      if (open) acceptForm(open)
      if (open?.pending) recordCommit(open, open.pending, true)
    },
  }
}
