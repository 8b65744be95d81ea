/** Decides whether a press that may send, submit or pay goes ahead, and asks the user where needed. */
import { isAssistantApp } from '../../../../shared/loop/plan/own-assistant.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { LoopGateInput } from '../../../safety/gate/act-request.ts'
import { ofFocus } from '../../../safety/gate/acts/act-gate.ts'
import { labelHold } from '../../../safety/gate/acts/label-hold.ts'
import type { DangerHold } from '../../../safety/gate/enforced-outcome.ts'
import { isAddressLabel } from '../../../safety/gate/facts/address-bar.ts'
import { structuralEffect } from '../../../safety/gate/facts/effects.ts'
import { conversationName, openDraft } from '../../../safety/gate/facts/open-conversation.ts'
import { withPayment } from '../../../safety/gate/facts/payment.ts'
import { fieldKind } from '../../../safety/gate/facts/roles.ts'
import { type GateControl, isCommitEffect } from '../../../safety/gate/facts/vocabulary.ts'
import { removedItem } from '../../../safety/gate/rules/confirm-question.ts'
import { isNamedIn } from './approved-deletion.ts'
import type { Halt, KeysDeps, KeysFront, KeysRunOptions, KeysWindow } from './deps.ts'
import { describeFocused, type FocusedField, fieldId, isSameField, isSameText, POLL_MS } from './read-back.ts'

const TEXT_SHOWN = 300
const REFRONT_TRIES = 10
const REFOCUS_TRIES = 10
/** "How did you find us?" is a field of a form, which Return submits. */
const NAVIGATION_LABEL = /\b(?:search|jump to|go to)\b|^find\b/i

const OUTCOMES = {
  publish: 'may send or submit',
  destructive: 'may delete or replace something',
  money: 'may pay',
}

/** What a question showed of the open message, which must not have changed after the yes. */
interface ShownMessage {
  conversation?: string
  draft?: string
}

interface CommitDecision {
  ok: boolean
  asked?: boolean
  /** The step's earlier confirmation covers this press. */
  covered?: boolean
  /** The loop gate decides, and asks `question` if it wants one. */
  deferred?: boolean
  question?: string
}

export interface Press {
  /** Names the press in questions and stop lines. */
  what: string
  act: LoopGateInput
  field: FocusedField | null
  /** The press sends what the field holds. */
  composer: boolean
  navigation: boolean
  control?: GateControl
  /** What the control's label and the texts around it say that the press does. */
  danger?: DangerHold['danger']
  /** The press deletes what is selected, which the loop gate cannot tell from the key. */
  deletes?: boolean
  /** The press is a mail program's chord for sending, which the loop gate cannot tell either. */
  sends?: boolean
}

export function isNavigationField(field: FocusedField | null): boolean {
  const { role, subrole, label = '' } = field ?? {}
  return (
    fieldKind(role, subrole) === 'search' ||
    (role === 'AXTextField' && (NAVIGATION_LABEL.test(label) || isAddressLabel(label)))
  )
}

export function createCommitGates(deps: KeysDeps, options: KeysRunOptions, pin: KeysFront) {
  const { desktop, gate } = deps
  const { effect, confirm, signal } = options
  const app = pin.name
  const isGated = isCommitEffect(effect)
  let hasCovered = false
  /** Set when a question was put, until `backInFront` has checked that nothing moved meanwhile. */
  let answered: { window: KeysWindow | null; shown: ShownMessage } | undefined

  async function pinnedWindow(): Promise<KeysWindow | null> {
    const first = await desktop.frontWindowId()
    const second = first && (await desktop.pinInFront(pin)) ? await desktop.frontWindowId() : null
    return second?.id === first?.id && second?.pid === first?.pid ? second : null
  }

  async function openMessage(field: FocusedField | null): Promise<Required<ShownMessage>> {
    const [rows, title] = await Promise.all([desktop.elements(), desktop.title()])
    return {
      conversation: conversationName(rows ?? [], title ?? '', app),
      draft: openDraft(rows ?? [], ofFocus(field)),
    }
  }

  async function ask(question: string, shown: ShownMessage = {}): Promise<CommitDecision> {
    if (!confirm) return { ok: false }
    answered = { window: await pinnedWindow(), shown }
    return { ok: await confirm(question), asked: true }
  }

  const onlyPrepares = ({ act, danger }: Press) =>
    !danger &&
    effect !== 'delete' &&
    act.act === 'click' &&
    structuralEffect({ ...act, host: { app, bundle: pin.bundle } }) === 'prepare'

  function cover(): CommitDecision | undefined {
    if (!options.confirmed || !isGated || hasCovered) return undefined
    hasCovered = true
    return { ok: true, covered: true }
  }

  /** Whether the user has said "don't ask again" about messages to the person whose conversation is open. */
  async function isStandingSend({ act, danger, deletes }: Press): Promise<boolean> {
    if (deletes || (danger && danger !== 'publish') || (effect !== 'send' && effect !== 'publish'))
      return false
    const verdict = await gate.judge({ ...act, site: 'keys', preview: true })
    return verdict?.decision === 'allow' && verdict.why === 'standing_approved'
  }

  /** What the press deletes: the item that its button names, or else the selected one. */
  async function deletedItem({ deletes, field, control }: Press): Promise<string> {
    if (deletes) return field?.label ?? ''
    const named = removedItem(control?.label)
    if (named) return named
    const selected = ((await desktop.elements()) ?? []).filter(({ ax }) => ax?.selected)
    return selected.length === 1 ? selected[0]!.label : ''
  }

  async function mayCommit(press: Press): Promise<CommitDecision> {
    const { what, field, composer, navigation, control, deletes, sends } = press
    const inBrackets = (name = '', max: number) => (name ? ` (${name.slice(0, max)})` : '')
    if (options.ownAssistant && effect !== 'money' && isAssistantApp(app)) return { ok: true }
    if (!navigation && (await isStandingSend(press))) return { ok: true }
    if (composer) {
      if (field?.value === undefined) return { ok: false }
      const covered = effect !== 'money' && options.trusted ? cover() : undefined
      if (covered) return covered
      const { conversation } = await openMessage(field)
      // The field is mostly called "Message", which does not tell whom the message would reach.
      const name = conversation || options.recipient || field.label
      return ask(`Send this in ${app}${inBrackets(name, 60)}? "${ellipsize(field.value, TEXT_SHOWN)}"`, {
        conversation,
      })
    }
    if (effect === 'money') {
      const [rows, title] = await Promise.all([desktop.elements(), desktop.title()])
      const place = title && title !== app ? inBrackets(title, 60) : ''
      return ask(withPayment(`${what} in ${app}${place}? This may pay.`, { rows: rows ?? [] }))
    }
    if (options.trusted || navigation || onlyPrepares(press)) return { ok: true }
    // The question tells what the button does, also where the rows around it can't be read.
    const danger = press.danger ?? labelHold({ tag: control?.role, label: control?.label ?? '' }, [])?.danger
    const isSend = sends || danger === 'publish'
    // The yes to a deletion is none to a message or a payment, and the yes to a message none to a deletion.
    const isOther = danger === 'money' || (effect === 'delete' ? isSend : deletes || danger === 'destructive')
    const covered = isOther ? undefined : cover()
    if (covered) return covered
    const isDeletion = deletes || danger === 'destructive'
    const item = isDeletion ? await deletedItem(press) : ''
    if (!isOther && item && options.confirmed && isNamedIn(options.approvedText ?? '', item))
      return { ok: true, covered: true }

    const message = isSend ? await openMessage(field) : undefined
    // The title of another window, such as a page's, may change at any time.
    const conversation = options.chat ? message?.conversation : undefined
    const name = isDeletion ? item : conversation || options.recipient || field?.label
    // The focus may be in another item than the one that the button deletes.
    const text = message?.draft || (danger === 'destructive' ? undefined : field?.value)
    const about = `${inBrackets(name, 40)}${text ? `: "${ellipsize(text, TEXT_SHOWN)}"` : ''}`
    const outcome = deletes ? 'deletes what is selected' : OUTCOMES[danger ?? 'publish']
    const asked = `${what} in ${app}${about}? It ${outcome}.`
    const question =
      danger === 'money' ? withPayment(asked, { rows: (await desktop.elements()) ?? [] }) : asked
    const defers = gate.mode === 'enforce' && !deletes && !sends && !danger
    return defers
      ? { ok: true, deferred: true, question }
      : ask(question, { conversation, draft: message?.draft })
  }

  /** The app in front gets the keyboard back only some time after Jarn's question has closed. */
  async function focusedAgain(field: FocusedField | null): Promise<FocusedField | null> {
    for (let tries = 1; ; tries++) {
      const now = await desktop.focused()
      const isBack = !field || field.none || (now && fieldId(now) === fieldId(field))
      if (isBack || tries === REFOCUS_TRIES || signal.aborted) return now
      await deps.sleep(POLL_MS, signal)
    }
  }

  async function backInFront(field: FocusedField | null): Promise<Halt | undefined> {
    if (!answered) return undefined
    const { window, shown } = answered
    answered = undefined
    const moved = (why: string) => ({
      reason: 'focus_moved',
      observed: `after the yes ${why}; nothing was pressed`,
    })
    const isThere = async () =>
      (await desktop.pinInFront(pin)) && (!window || (await desktop.frontWindowId())?.id === window.id)
    let there = await isThere()
    if (!there && window) {
      await desktop.refront(window).catch(() => {})
      for (let tries = 0; !there && tries < REFRONT_TRIES && !signal.aborted; tries++) {
        if (tries > 0) await deps.sleep(POLL_MS, signal)
        there = await isThere()
      }
    }
    if (!there) return moved(`${app} was no longer in front and could not be brought back`)
    const now = await focusedAgain(field)
    if (field && !field.none) {
      if (!now)
        return moved(`the focus could not be read, so it is not known to be in ${describeFocused(field)}`)
      if (fieldId(now) !== fieldId(field))
        return moved(`focus was in ${describeFocused(now)}, not ${describeFocused(field)}`)
      if (!isSameText(now.value, field.value))
        return moved(`the text in ${describeFocused(field)} had changed`)
    }
    if (!shown.conversation && !shown.draft) return undefined
    const open = await openMessage(now)
    // Two conversations of a window have the same message box.
    if (shown.conversation && open.conversation && open.conversation !== shown.conversation)
      return moved(`the conversation was "${open.conversation}", not "${shown.conversation}"`)
    return shown.draft && !isSameText(open.draft, shown.draft) ? moved('the message had changed') : undefined
  }

  /** `decision` is absent for an act that only the loop gate judges, such as typing. */
  async function gateHolds(
    { what, act, field }: Pick<Press, 'what' | 'act' | 'field'>,
    decision?: CommitDecision,
  ): Promise<Halt | undefined> {
    const {
      asked,
      covered,
      deferred,
      question = `${what} in ${app}? It may send or submit.`,
    } = decision ?? {}
    const old =
      asked || deferred
        ? ({ decision: 'confirm', kind: 'commit' } as const)
        : ({ decision: 'allow' } as const)
    async function isTargetUnchanged(): Promise<boolean> {
      const [isInFront, now] = await Promise.all([desktop.pinInFront(pin), desktop.focused()])
      return isInFront && (!field || (!!now && isSameField(now, field)))
    }
    const verdict = await gate.judge({ ...act, site: 'keys', old, isTargetUnchanged })
    // The gate may have seen no commit in this press, and the yes must not cover the next one.
    if (asked) gate.dropToken()
    if (verdict ? verdict.decision === 'allow' : !deferred) return undefined
    if (verdict?.decision === 'deny')
      return { reason: 'gate_denied', observed: `${what} refused by the gate (${verdict.why})` }

    const isConfirmedStep =
      !decision && options.confirmed && isGated && effect !== 'money' && verdict?.why === 'commit'
    if (!asked && !covered && !isConfirmedStep) {
      const observed = verdict
        ? `${what} held by the gate (${verdict.why})`
        : `${what} held: pressing it may submit`
      const halt = (await ask(verdict?.question ?? question)).ok
        ? await backInFront(field)
        : { reason: 'held', observed }
      if (halt) return halt
    }
    gate.passed()
    // A yes to an act that the gate takes for no commit, such as typing, must not cover the send after it.
    gate.dropToken()
    return undefined
  }

  /** The gate would refuse the send to another person too, but only after the user's yes. */
  async function wrongRecipient(press: Press): Promise<Halt | undefined> {
    const { what, composer, sends, navigation } = press
    const isSend = effect === 'send' || effect === 'publish'
    if (!composer && !sends && (!isSend || navigation || onlyPrepares(press))) return undefined
    const { name, isWrong } = await gate.openRecipient()
    if (!isWrong) return undefined
    const open = name ? `"${name}" is open` : 'something else is open'
    const wanted = options.recipient ? `, not "${options.recipient}"` : ''
    const observed = `${what} not pressed: ${open}${wanted}. Delete the text there, open the right one and write it again`
    return { reason: 'wrong_recipient', observed }
  }

  return {
    gateHolds,

    async passCommit(press: Press): Promise<Halt | undefined> {
      const wrong = await wrongRecipient(press)
      if (wrong) return wrong
      const decision = await mayCommit(press)
      if ((decision.ok || decision.asked) && press.composer && press.field?.value)
        deps.refusedDrafts.noteAnswer(app, press.field.value, decision.ok)
      const why = decision.asked ? 'the user did not say yes' : 'it could not be shown to the user'
      if (!decision.ok) {
        const draft = decision.asked && press.composer ? press.field?.value : undefined
        return { reason: 'held', observed: `${press.what} held: ${why}`, ...presentFields({ draft }) }
      }
      return (await backInFront(press.field)) ?? gateHolds(press, decision)
    },
  }
}
