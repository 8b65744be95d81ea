import { chordOf, isSubmitChord } from '../../../../shared/desktop/keys.ts'
import { isPasswordField } from '../../../../shared/safety/password-fields.ts'
import { isTerminalTarget } from '../../../desktop/focus/app-keys.ts'
import { ofFocus } from '../../../safety/gate/acts/act-gate.ts'
import { BUTTON_ROLE_RE, labelHold, returnHold } from '../../../safety/gate/acts/label-hold.ts'
import { isAddressLabel, isInPage } from '../../../safety/gate/facts/address-bar.ts'
import { deletesSelection } from '../../../safety/gate/facts/delete-keys.ts'
import { controlOfElement } from '../../../safety/gate/facts/observed.ts'
import { isPasteChord } from '../../../safety/gate/facts/paste-chords.ts'
import { pressedRow } from '../../../safety/gate/facts/pressed-row.ts'
import { NAV_ROLES, roleOf } from '../../../safety/gate/facts/roles.ts'
import { isSendChord } from '../../../safety/gate/facts/send-chords.ts'
import { terminalTyping } from '../../../safety/terminal/input-kinds.ts'
import { typedPart, typeInPieces } from '../executor/actions/type-in-pieces.ts'
import { createCommitGates, isNavigationField } from './commit-gates.ts'
import type { Halt, KeysDeps, KeysFront, KeysReply, KeysRunOptions } from './deps.ts'
import { type Before, pollExpect } from './expectations.ts'
import { type KeysAction, type KeysMatch, opOf } from './grammar/records.ts'
import {
  describeFocused,
  type ExpectResult,
  type FocusedField,
  fieldId,
  isLikeField,
  isOtherField,
  isSameText,
  POLL_MS,
  readBack,
} from './read-back.ts'
import { containsText, type KeysElement, pickElement } from './selectors.ts'
import type { KeysRunResult } from './trace.ts'

const EXPECT_MS = 1500
const UNTIL_MS = 8000
const ELEMENT_WAIT_MS = 1500
const NEW_PAGE_WAIT_MS = 1500
const VIEW_CHANGE_WAIT_MS = 3000

/** The chords with which mail programs send. */
const MAIL_SEND_CHORD = /^(?:cmd\+shift\+d|alt\+s)$/
const RETURN = /^(?:(?:cmd|ctrl)\+)?enter$/
/** In a text field it only deletes text. */
const TRASH_CHORD = /^cmd\+(?:.+\+)?(?:backspace|delete)$/
const BUTTON_KEY = /^(?:(?:alt\+)?(?:shift\+)?space|(?:alt|shift)\+enter)$/
const DELETE_KEY = /^(?:shift\+)?(?:backspace|delete)$/
const NEW_CHORD = /^(?:cmd|ctrl)\+[nt]$/
const CLOSE_CHORD = /^(?:(?:cmd|ctrl)\+w|cmd\+q)$/
/** Beside "Cancel", in the question that an app asks before it closes a window. */
const CLOSES_ANYWAY = /^(?:don['’]t save|discard(?: changes)?|delete|leave)$/i
const CARET_KEY = /(?:^|\+)(?:up|down|left|right|home|end)$/

/** The reason when nothing needs to be typed any more. */
const DONE = 'done'

interface FoundElement {
  element: KeysElement
  /** The window's elements, whose texts say what a button such as "OK" does. */
  rows: readonly KeysElement[]
}

interface OpOutcome {
  halt?: Halt
  detail?: string
  expect?: ExpectResult
}

const halted = (reason: string, observed: string): OpOutcome => ({ halt: { reason, observed } })

const isSecure = (field: FocusedField | null) =>
  isPasswordField({ role: field?.role, subrole: field?.subrole })

const SECURE_FIELD = halted(
  'secure_field',
  'the focus is in a password field, which is left to the user; nothing was typed',
)

function createOps(deps: KeysDeps, options: KeysRunOptions, pin: KeysFront) {
  const { desktop, input } = deps
  const { signal, effect, never = [] } = options
  const gates = createCommitGates(deps, options, pin)
  /** What was showing when a chord was meant to open a new page or document. */
  let madeNew: { title: string | null; field: string; value?: string } | undefined
  const inTerminal = isTerminalTarget(pin.name, pin.bundle)
  let hasRunCommand = false
  /** The text in which a key has placed the caret, so that the next text is added there. */
  let placedIn: string | undefined

  async function inputHalt(action: 'key' | 'type' | 'click', text: string): Promise<Halt | undefined> {
    if (!(await desktop.pinInFront(pin)))
      return {
        reason: 'focus_moved',
        observed: `${pin.name} is no longer in front; nothing more was pressed, typed or pasted`,
      }
    let isDeclined = false
    const refusal = await input.refusal(action, text, async (question) => {
      const answer = await options.confirm?.(question)
      isDeclined = answer === false
      return answer === true && desktop.pinInFront(pin)
    })
    if (isDeclined)
      return { reason: 'held', observed: 'the user did not say yes to this command; nothing was typed' }
    return refusal ? { reason: refusal.isDone ? DONE : 'refused', observed: refusal.why } : undefined
  }

  async function send(act: () => Promise<KeysReply>): Promise<OpOutcome> {
    if (signal.aborted) return halted('cancelled', 'the step was stopped')
    const { ok, error = 'no answer' } = await act()
    return ok ? {} : { ...halted('op_failed', error), detail: error }
  }

  async function intoOldPage(): Promise<OpOutcome | undefined> {
    const old = madeNew
    madeNew = undefined
    // An empty field loses nothing, and two new documents often share their title.
    if (!old?.title || old.value === '') return undefined
    for (const deadline = deps.now() + NEW_PAGE_WAIT_MS; ; await deps.sleep(POLL_MS, signal)) {
      const field = await desktop.focused()
      if (
        !field ||
        fieldId(field) !== old.field ||
        field.value !== old.value ||
        (await desktop.title()) !== old.title
      )
        return undefined
      if (deps.now() < deadline && !signal.aborted) continue
      const showing = `${pin.name} still shows "${old.title.slice(0, 60)}" with focus in ${describeFocused(field)}`
      return halted('nothing_new', `nothing new opened: ${showing}, so nothing was typed or pasted into it`)
    }
  }

  async function typeText(text: string): Promise<OpOutcome> {
    const replyOf = (halt: Halt | undefined) => ({ ok: !halt, error: halt?.observed, halt })
    const result = await typeInPieces(text, {
      // The whole text has been judged, so an empty key asks only for the checks that all input shares.
      refusal: async () => {
        const halt = await inputHalt('key', '')
        return halt && replyOf(halt)
      },
      type: async (piece) => replyOf((await send(() => input.type(piece))).halt),
      focused: desktop.focused,
      sleep: (ms) => deps.sleep(ms, signal),
    })
    if (result.ok) return {}
    const { typed, reply } = result
    const { reason, observed } = reply.halt!
    return halted(reason, typed === 0 ? observed : `${typedPart(typed)}; then ${observed}`)
  }

  /** A line typed too early would be input to the command before it. A program that stays, such as ssh, gets it. */
  async function waitForCommand(): Promise<void> {
    const deadline = deps.now() + UNTIL_MS
    while ((await desktop.terminalTabDone(pin)) === false && deps.now() < deadline && !signal.aborted)
      await deps.sleep(POLL_MS, signal)
  }

  async function listedElement(match: KeysMatch): Promise<FoundElement | undefined> {
    for (const deadline = deps.now() + ELEMENT_WAIT_MS; ; await deps.sleep(POLL_MS, signal)) {
      const rows = (await desktop.elements()) ?? []
      const element = pickElement(rows, match)
      if (element) return { element, rows }
      if (deps.now() >= deadline || signal.aborted) return undefined
    }
  }

  /** A page lists only the elements in sight, so one that is missing may be further down. */
  async function findElement(match: KeysMatch): Promise<FoundElement | undefined> {
    const found = await listedElement(match)
    const isHidden = !found && match.label_has && !signal.aborted
    return isHidden && (await desktop.scrollTo(match.label_has!)) ? listedElement(match) : found
  }

  async function navigates(field: FocusedField | null): Promise<boolean> {
    if (!isNavigationField(field)) return false
    return !isAddressLabel(field?.label) || !isInPage((await desktop.elements()) ?? [], field?.label)
  }

  async function buttonDanger(field: FocusedField | null, isReturn: boolean) {
    const rows = inTerminal ? [] : ((await desktop.elements()) ?? [])
    const { role, label = '' } = field ?? {}
    if (isReturn) return returnHold(field, rows)?.danger
    // The row has the button's place, so that a price elsewhere on the page does not count.
    const button = rows.find((row) => row.label === label && controlOfElement(row)?.role === role)
    return labelHold(button ?? { tag: role, label }, rows)?.danger
  }

  async function view() {
    const [title, rows] = await Promise.all([desktop.title(), desktop.elements()])
    return { title, rows: rows && JSON.stringify(rows.map(({ tag, label, value }) => [tag, label, value])) }
  }

  /** The planner cannot know what a link or a row will show, so any change of the view shows that it worked. */
  async function viewChange(old: Awaited<ReturnType<typeof view>>): Promise<ExpectResult | undefined> {
    for (const deadline = deps.now() + VIEW_CHANGE_WAIT_MS; ; await deps.sleep(POLL_MS, signal)) {
      const { title, rows } = await view()
      if (title && old.title && title !== old.title)
        return { pass: true, observed: `the window now shows "${title}"` }
      if (rows && old.rows && rows !== old.rows)
        return { pass: true, observed: 'the window shows something else' }
      if (deps.now() >= deadline || signal.aborted) return undefined
    }
  }

  async function closeQuestion(): Promise<OpOutcome | undefined> {
    const labels = ((await desktop.elements()) ?? []).map(({ label }) => label.trim())
    const anyway = labels.find((label) => CLOSES_ANYWAY.test(label))
    if (!anyway || !labels.some((label) => /^cancel$/i.test(label))) return undefined
    return halted(
      'asks_to_close',
      `the window is still open: the app asks first, with the buttons "Cancel" and "${anyway}"`,
    )
  }

  async function closes(press: () => Promise<OpOutcome>): Promise<OpOutcome> {
    const [old, oldTitle] = await Promise.all([desktop.frontWindowId(), desktop.title()])
    const sent = await press()
    if (!old || sent.halt) return sent
    for (const deadline = deps.now() + EXPECT_MS; ; await deps.sleep(POLL_MS, signal)) {
      const [isShown, window, title] = await Promise.all([
        desktop.isWindowShown(old),
        desktop.frontWindowId(),
        desktop.title(),
      ])
      // While the app asks whether to save, the window stays.
      if (isShown === false) return { ...sent, expect: { pass: true, observed: 'the window has closed' } }
      if (window?.id === old.id && title && oldTitle && title !== oldTitle)
        return { ...sent, expect: { pass: true, observed: `the window now shows "${title}"` } }
      if (deps.now() >= deadline || signal.aborted)
        return (isShown && window?.pid === old.pid && (await closeQuestion())) || sent
    }
  }

  return {
    async key(given: string, watches = false): Promise<OpOutcome> {
      const chord = chordOf(given)
      if (never.some((each) => chordOf(each) === chord))
        return halted('forbidden', `${given} is never pressed in this task`)
      const refusal = await inputHalt('key', given)
      if (refusal) return { halt: refusal }
      const field = await desktop.focused()
      if (isSecure(field) && !/^(?:(?:shift\+)?tab|escape)$/.test(chord)) return SECURE_FIELD
      const control = ofFocus(field)
      const pressesButton = BUTTON_KEY.test(chord) && roleOf(control) === 'axbutton'
      const isReturn = RETURN.test(chord) && !control?.in_field
      const deletes = deletesSelection(given, control)
      const isDeletion =
        deletes ||
        (effect === 'delete' && DELETE_KEY.test(chord)) ||
        (TRASH_CHORD.test(chord) && !control?.in_field)
      const maySend = isSubmitChord(given) || MAIL_SEND_CHORD.test(chord)
      if (maySend || pressesButton || isDeletion) {
        const navigation = chord === 'enter' && (await navigates(field))
        // A focus that could not be read may be in the message box.
        const composer =
          maySend &&
          !!(options.chat || options.composes) &&
          !navigation &&
          (!field || control?.in_field === 'text')
        const act = pressesButton
          ? ({ act: 'click', control } as const)
          : ({ act: 'key', key: chord, control, navigation } as const)
        const halt = await gates.passCommit({
          what: `Press ${given}`,
          act,
          field,
          composer,
          navigation,
          control,
          danger: pressesButton || isReturn ? await buttonDanger(field, isReturn) : undefined,
          deletes,
          sends: isSendChord(given, pin.name),
        })
        if (halt) return { halt }
      }
      if (isPasteChord(given)) {
        const act = { act: 'type', control, pasted: (await desktop.clipboard()) ?? '' } as const
        const halt = await gates.gateHolds({ what: `Press ${given}`, act, field })
        if (halt) return { halt }
      }
      if (NEW_CHORD.test(chord) && field)
        madeNew = { title: await desktop.title(), field: fieldId(field), value: field.value }
      if (CARET_KEY.test(chord)) placedIn = field?.value
      hasRunCommand ||= inTerminal && chord === 'enter'
      const press = () => send(() => input.key(given))
      return watches && CLOSE_CHORD.test(chord) ? closes(press) : press()
    },

    async write(given: string, pastes: boolean): Promise<OpOutcome> {
      const old = await intoOldPage()
      if (old) return old
      if (hasRunCommand) await waitForCommand()
      const refusal = await inputHalt('type', given)
      if (refusal?.reason === DONE) return { detail: refusal.observed }
      if (refusal) return { halt: refusal }
      // A terminal gets the one line that its gate has judged, and the Return that the gate counts on.
      const { text, submit } = inTerminal ? terminalTyping(given) : { text: given, submit: false }
      const field = await desktop.focused()
      if (isSecure(field)) return SECURE_FIELD
      const act = { act: 'type', control: ofFocus(field), content: { text } } as const
      const halt = await gates.gateHolds({ what: 'Type', act, field })
      if (halt) return { halt }
      const { value = '' } = field ?? {}
      const isAddition = /^[\s,;]/.test(text) || placedIn === value
      // The text would be added to the message that the user refused.
      const replaces = value !== '' && !isAddition && deps.refusedDrafts.take(pin.name, value)
      if (replaces) {
        const selected = await send(() => input.key('cmd+a'))
        if (selected.halt) return selected
      }
      // A typed line break would send the text, and a typed tab would move on to an unchecked field.
      const sent = await (pastes || /[\n\r\t]/.test(text) ? send(() => input.paste(text)) : typeText(text))
      if (sent.halt) return sent
      if (submit) {
        hasRunCommand = true
        const moved = await inputHalt('key', '')
        return moved ? { halt: moved } : send(() => input.key('return'))
      }
      const reader = { focused: desktop.focused, sleep: (ms: number) => deps.sleep(ms, signal) }
      const expect = await readBack(reader, text, await navigates(field))
      const now = (await desktop.focused())?.value ?? ''
      const isAllTyped =
        replaces ||
        (field && !value.trim()) ||
        isSameText(now, text) ||
        deps.refusedDrafts.isLastTyped(pin.name, value)
      if (isAllTyped) deps.refusedDrafts.noteTyped(pin.name, now)
      return { expect, ...(expect.pass === false && halted('not_typed', expect.observed)) }
    },

    /** `watches` waits for what a pressed link or row shows. */
    async aim(match: KeysMatch, presses: boolean, watches = false, scrolled = false): Promise<OpOutcome> {
      const found = await findElement(match)
      if (!found) return halted('no_element', `nothing in the window matches ${JSON.stringify(match)}`)
      const { element, rows } = found
      const name = `"${element.label.slice(0, 60)}"`
      if (never.some((each) => containsText(element.label, each)))
        return halted('forbidden', `${name} is never pressed in this task`)
      const refusal = await inputHalt('click', element.label)
      if (refusal) return { halt: refusal }
      const pressed = pressedRow(rows, element)
      const control = controlOfElement(pressed)
      // Focusing presses the element too, so only a field or a link that leads to a page is safe from the gates.
      const danger = labelHold(pressed, rows)?.danger
      const onlyLeads = NAV_ROLES.has(roleOf(control)) && !danger
      if (!control?.in_field && !onlyLeads) {
        const field = await desktop.focused()
        const composer =
          !!options.chat && /^send\b/i.test(element.label) && ofFocus(field)?.in_field === 'text'
        const act = { act: 'click', control } as const
        const halt = await gates.passCommit({
          what: `Press ${name}`,
          act,
          field,
          composer,
          navigation: false,
          control,
          danger,
        })
        if (halt) return { halt }
      }
      const oldView = watches && effect === 'read' && NAV_ROLES.has(roleOf(control)) ? await view() : null
      // Focusing may take two presses, of which a button would carry out both.
      const pressesOnce = presses || BUTTON_ROLE_RE.test(control?.role ?? '') || !!danger
      const oldField = presses || danger ? null : await desktop.focused()
      const sent = await send(() =>
        pressesOnce ? input.pressElement(element, match) : input.focusElement(element, match, oldField),
      )
      if (oldField && !sent.halt) {
        let field = await desktop.focused()
        if (field && isLikeField(field, element) && fieldId(field) === fieldId(oldField)) {
          const clicked = await send(() => input.pressElement(element, match))
          if (clicked.halt) return clicked
          field = await desktop.focused()
        }
        if (field && fieldId(field) === fieldId(oldField) && isOtherField(field, element))
          return halted('focus_moved', `focus stayed in ${describeFocused(field)} instead of ${name}`)
      }
      // The centre of a field that is only partly in sight cannot be clicked.
      if (
        sent.detail === 'occluded' &&
        control?.in_field &&
        !scrolled &&
        (await desktop.scrollTo(element.label))
      )
        return this.aim(match, presses, watches, true)
      const expect = oldView && !sent.halt ? await viewChange(oldView) : undefined
      return { detail: `${element.tag} ${name}`, ...sent, ...(expect && { expect }) }
    },

    send,
  }
}

/** Carries the actions out in order, against the app that is in front at the start. */
export async function runKeys(
  actions: readonly KeysAction[],
  deps: KeysDeps,
  options: KeysRunOptions,
): Promise<KeysRunResult> {
  const { desktop, dialogs } = deps
  const { signal } = options
  const result: KeysRunResult = { trace: [] }
  const sinceMs = deps.now()
  const pin = await desktop.front()
  if (!pin)
    return {
      ...result,
      stopped: { at: 0, reason: 'no_front', observed: 'no app is in front; nothing was pressed' },
    }
  const ops = createOps(deps, options, pin)

  async function runOp(action: KeysAction): Promise<OpOutcome> {
    if ('key' in action) return ops.key(action.key, !action.expect)
    if ('type' in action) return ops.write(action.type, false)
    if ('paste' in action) return ops.write(action.paste, true)
    if ('press' in action) return ops.aim(action.press, true, !action.expect)
    if ('focus' in action) return ops.aim(action.focus, false)
    if ('dialog_file' in action) return ops.send(() => dialogs.answerDialog(action.dialog_file, signal))
    if ('wait' in action) await deps.sleep(action.wait, signal)
    if (!('wait_download' in action)) return {}
    return ops.send(async () => {
      const reply = await dialogs.waitDownload({ ...action.wait_download, sinceMs, signal })
      result.downloadedPath = reply.path ?? result.downloadedPath
      return reply
    })
  }

  async function runAction(action: KeysAction, before: Before): Promise<OpOutcome> {
    const outcome = await runOp(action)
    const expected = 'until' in action ? action.until : action.expect
    if (outcome.halt || !expected) return outcome
    const ms = ('ms' in action ? action.ms : undefined) ?? ('until' in action ? UNTIL_MS : EXPECT_MS)
    const expect = await pollExpect(expected, deps, ms, signal, before)
    return { ...outcome, expect, ...(expect.pass === false && halted('expect_failed', expect.observed)) }
  }

  const watchesClipboard = JSON.stringify(actions).includes('"clipboard_changed":')
  const before: Before = {}
  for (const [i, action] of actions.entries()) {
    if (signal.aborted)
      return { ...result, stopped: { at: i, reason: 'cancelled', observed: 'the step was stopped' } }
    const op = opOf(action)
    const acts = !['wait', 'expect', 'until'].includes(op)
    // An expectation that stands alone compares with the clipboard from before the last act.
    if (watchesClipboard && (acts || i === 0)) before.clipboard = await desktop.clipboard()
    const { halt, ...entry } = await runAction(action, before)
    const focused = acts && !halt ? describeFocused(await desktop.focused()) : undefined
    result.trace.push({ i, op, ok: !halt, ...entry, ...(focused && { focused }) })
    if (halt) return { ...result, stopped: { at: i, ...halt } }
  }
  return result
}
