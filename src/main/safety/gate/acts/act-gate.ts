import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { FocusedElement } from '../../../desktop/accessibility/focused-element.ts'
import { isCredentialApp } from '../../../desktop/apps/app-classes.ts'
import type { AppRef } from '../../../desktop/focus/same-app.ts'
import type { LoopGateInput } from '../act-request.ts'
import { type DangerHold, enforcedOutcome, type GateRefusal, heldByLabel } from '../enforced-outcome.ts'
import { isAddressLabel, isInPage } from '../facts/address-bar.ts'
import { draftPress, mayOpenDraft } from '../facts/draft-press.ts'
import { conversationName, messageRecipient, openDraft, openTexts } from '../facts/open-conversation.ts'
import { fieldKind } from '../facts/roles.ts'
import { type GateControl, isCommitEffect } from '../facts/vocabulary.ts'
import { type LoopGate, TARGET_CHANGED } from '../loop-gate.ts'
import type { GateDecision } from '../rules/request.ts'
import type { ActWindow, DangerConsents } from './danger-consent.ts'
import type { ObservationMemory } from './observation-memory.ts'
import { outgoingOfTyped } from './outgoing-typed.ts'
import { detectPromptFacts } from './prompt-facts.ts'
import { recipientsOnScreen } from './recipients-on-screen.ts'

export interface ScreenFacts {
  front: AppRef
  window: string
  url: string
}

export interface ActGateDeps {
  loopGate(): Pick<LoopGate, 'mode' | 'current' | 'judge' | 'passed' | 'dropToken' | 'inputEnded'>
  memory: Pick<ObservationMemory, 'freshRows'>
  consents: DangerConsents
  screenFacts(): Promise<ScreenFacts>
  frontWindow(): Promise<ActWindow>
  /**
   * Reads the focused window's rows now; with `scrolled`, also those that are scrolled out of view. With `whole`, it returns
   * no rows if it could read only some.
   */
  readWindowRows(options?: { scrolled?: boolean; whole?: boolean }): Promise<readonly GuideElement[]>
  readFocus(): Promise<Partial<FocusedElement> | null>
  protectedPathCheck(path: string): object | null
}

export interface ActInput extends LoopGateInput {
  target_paths?: readonly string[]
  /** Started by `readScreen`. Without it, the screen is read when the act is judged. */
  screen?: Promise<ScreenFacts>
}

interface HoldOptions {
  /** Names the act when its control has no label. */
  fallback: string
  /** What the control's label and surroundings say of it. */
  oldHold?: DangerHold
}

const STALE_TARGET = {
  ok: false,
  error: 'layout-shifted: the target changed while the action was judged, so nothing was done.',
  captureRequired: true,
} as const

const denial = (rules: string[], why: string): GateDecision => ({
  decision: 'deny',
  rules,
  effect: 'change',
  why,
  ask_judge: false,
})

/** The control that keys go to. */
export function ofFocus(focus: Partial<FocusedElement> | null): GateControl | undefined {
  if (!focus || focus.none || !focus.role) return undefined
  const { role, subrole, label, value, editable } = focus
  const in_field = fieldKind({ role, subrole, label, value }) ?? (editable ? 'text' : null)
  return { role, ...presentFields({ subrole, label, value }), in_field }
}

export type ActGate = ReturnType<typeof createActGate>

/** Puts each click, Return and typed text to the loop gate, with what the screen shows. */
export function createActGate(deps: ActGateDeps) {
  const { memory, consents } = deps

  function judges(): boolean {
    const gate = deps.loopGate()
    return gate.mode !== 'off' && gate.current() !== undefined
  }

  async function withScreenFacts(input: LoopGateInput, screen = deps.screenFacts()): Promise<LoopGateInput> {
    const { front, window, url } = await screen
    const url_host = URL.parse(url)?.hostname
    let read: Promise<readonly GuideElement[]> | undefined
    let readAll: typeof read
    const windowRows = () => (read ??= deps.readWindowRows().catch(() => []))
    const allRows = () => (readAll ??= deps.readWindowRows({ scrolled: true }).catch(() => []))
    const host = { app: front.name, url_host }
    const wholePage = () => deps.readWindowRows({ scrolled: true, whole: true }).catch(() => [])
    const draft =
      input.act === 'click' && url_host && mayOpenDraft(input.control, host)
        ? draftPress(await wholePage(), input.control, host)
        : undefined
    const { chosen, isEmpty: empty_page, opensDraft: opens_draft } = draft ?? {}
    const opening = { empty_page, opens_draft, chosen }
    const recipients = await recipientsOnScreen(
      { ...input, ...opening },
      input.destination ?? deps.loopGate().current()?.destination,
      {
        host,
        window,
        rows: windowRows,
        allRows,
        earlierRows: memory.freshRows,
      },
    )
    const label = input.act === 'click' ? input.control?.label : undefined
    const prompt = input.prompt ?? (label ? detectPromptFacts(label, memory.freshRows()) : undefined)
    const typed = input.act === 'type' && (input.pasted ?? input.content?.text)
    const field = input.control?.label
    const inPage = !!typed && isAddressLabel(field) && isInPage(await windowRows(), field)
    const outgoing = typed ? outgoingOfTyped(typed, url, input.control, inPage) : undefined
    const facts = { url, url_host, window_title: window, ...recipients, ...opening, prompt, outgoing }
    async function readAbout() {
      const focus = input.act === 'key' ? input.control : ofFocus(await deps.readFocus().catch(() => null))
      const rows = await windowRows()
      const selected = rows.filter(({ ax }) => ax?.selected)
      return {
        window: { rows, app: front.name, url },
        recipient: url_host ? '' : messageRecipient(rows, window, front.name),
        text: openDraft(rows, focus),
        fields: openTexts(rows, focus),
        // A browser's tab is selected whatever its page deletes.
        item: selected.length === 1 && selected[0]!.tag !== 'tab' ? selected[0]!.label : '',
      }
    }
    let about: ReturnType<typeof readAbout> | undefined
    return {
      ...input,
      ...presentFields(facts),
      front,
      // The press may post the answer like a typed text, whatever the plan takes it for.
      filled: input.filled || (!!opens_draft && !!draft?.isAnswered),
      credential_app: isCredentialApp(front),
      conversation: async () => conversationName(await windowRows(), window, front.name),
      about: () => (about ??= readAbout()),
    }
  }

  /** Never rejects: an act that cannot be judged is denied. Resolves to null when no step is open. */
  async function judgeAct({ target_paths = [], screen, ...input }: ActInput): Promise<GateDecision | null> {
    try {
      if (!judges()) return null
      if (target_paths.some((path) => deps.protectedPathCheck(path))) return denial(['P10'], 'protected_path')
      const facts = await withScreenFacts(input, screen)
      // A chord that pastes is an ordinary key, except where the text leaves this computer.
      if (input.pasted !== undefined && !facts.outgoing) return null
      return await deps.loopGate().judge(facts)
    } catch (error) {
      console.warn('[jarn-danger] an act could not be judged:', error)
      return denial([], 'gate_error')
    }
  }

  /**
   * Judges an act and spends the user's consent to it. Null means that the act may run.
   * A commit that passes is recorded as done, so this must be the last check before the input.
   */
  async function gatedHold(
    input: ActInput,
    { fallback, oldHold }: HoldOptions,
  ): Promise<DangerHold | GateRefusal | null> {
    const gate = deps.loopGate()
    // The user's yes also approved a commit of the step, which would let the changed message pass.
    const isPending = consents.isPending()
    if (isPending && consents.withdrawIfChanged(await deps.frontWindow())) gate.dropToken()
    // The wait for the window has aged a screen that was read before it.
    const screen = isPending ? undefined : input.screen
    const old = oldHold
      ? ({ decision: 'confirm', kind: oldHold.danger } as const)
      : ({ decision: 'allow' } as const)
    const judged = await judgeAct({ old, hold: oldHold, ...input, screen })
    if (judged?.why === TARGET_CHANGED) return STALE_TARGET
    const decided = gate.mode === 'enforce' ? judged : null
    const label = trimmedText(input.control?.label)
    const outcome = enforcedOutcome(decided, label, fallback)
    if (outcome && 'error' in outcome) return outcome

    if (decided?.decision === 'allow' && isCommitEffect(decided.effect)) {
      // An approved commit must not leave a consent behind for a second one.
      consents.clear()
      return null
    }
    // Where no step is open, a control that is named like a commit is held all the same.
    const hold = outcome ?? (decided ? undefined : oldHold && heldByLabel(oldHold))
    if (!hold) return null
    const window = await deps.frontWindow()
    if (consents.takeDangerConsent({ ...hold, ...window })) {
      if (outcome) gate.passed()
      return null
    }
    consents.noteHeld({ ...hold, ...window })
    return hold
  }

  /** Lets a caller read the screen beside its own reads. Undefined when no act is judged. */
  function readScreen(): Promise<ScreenFacts> | undefined {
    if (!judges()) return undefined
    const screen = deps.screenFacts()
    // A failure is handled when the act is judged, which may not come about.
    screen.catch(() => {})
    return screen
  }

  return { judgeAct, gatedHold, readScreen }
}
