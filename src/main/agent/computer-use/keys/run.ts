import { isPasswordField } from '../../../../shared/safety/password-fields.ts'
import { isTerminalTarget } from '../../../desktop/focus/app-keys.ts'
import { isAddressLabel, isInPage } from '../../../safety/gate/facts/address-bar.ts'
import { fieldKind } from '../../../safety/gate/facts/roles.ts'
import type { Halt, KeysDeps, KeysFront, KeysReply, KeysRunOptions } from './deps.ts'
import type { ExpectResult, FocusedField } from './read-back.ts'
import type { KeysElement } from './selectors.ts'

/** "How did you find us?" is a field of a form, which Return submits. */
const NAVIGATION_LABEL = /\b(?:search|jump to|go to)\b|^find\b/i

/** The reason of a halt when the input is not needed any more. */
export const DONE = 'done'

/** The state of one run. */
export interface KeysRun {
  readonly deps: KeysDeps
  readonly options: KeysRunOptions
  /** The app that was in front at the start. */
  readonly pin: KeysFront
  readonly inTerminal: boolean
  /** What was showing when a chord was meant to open a new page or document. */
  madeNew?: { title: string | null; field: string; value?: string }
  hasRunCommand: boolean
  /** The text that the following actions write into the same field. */
  next: string
  /** The following action writes over the selection, or deletes it. */
  overwrites: boolean
  /** The text in which a key has placed the caret, so that the next text is added there. */
  placedIn?: string
  /** What got the focus, until something is typed or a key is pressed. */
  aimedAt?: KeysElement | undefined
  /** Since a text was last written, a button was pressed that sends, publishes, pays or deletes. */
  hasSubmitted?: boolean
}

export interface OpOutcome {
  halt?: Halt
  detail?: string
  /** The label of the button, link or row that was pressed. */
  pressed?: string
  expect?: ExpectResult
}

export const createKeysRun = (deps: KeysDeps, options: KeysRunOptions, pin: KeysFront): KeysRun => ({
  deps,
  options,
  pin,
  inTerminal: isTerminalTarget(pin.name, pin.bundle),
  hasRunCommand: false,
  next: '',
  overwrites: false,
})

export const halted = (reason: string, observed: string): OpOutcome => ({ halt: { reason, observed } })

export const SECURE_FIELD = halted(
  'secure_field',
  'the focus is in a password field, which is left to the user; nothing was typed',
)

export const isSecure = (field: FocusedField | null) =>
  isPasswordField({ role: field?.role, subrole: field?.subrole })

/** Sends one input, unless the run was stopped. */
export async function send({ options }: KeysRun, act: () => Promise<KeysReply>): Promise<OpOutcome> {
  if (options.signal.aborted) return halted('cancelled', 'the step was stopped')
  const { ok, error = 'no answer' } = await act()
  return ok ? {} : { ...halted('op_failed', error), detail: error }
}

/** Why no input of this kind may be sent now. */
export async function inputHalt(
  { deps: { desktop, input }, options, pin }: KeysRun,
  action: 'key' | 'type' | 'click',
  text: string,
): Promise<Halt | undefined> {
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

/** Whether Return in the field searches or opens an address. */
export async function navigates({ deps }: KeysRun, field: FocusedField | null): Promise<boolean> {
  const { role, label = '', value } = field ?? {}
  if (fieldKind(field ?? {}) === 'search') return true
  // A field without a name of its own is labelled with its text, such as "I have to go to work".
  if (role !== 'AXTextField' || label === value) return false
  if (!isAddressLabel(label)) return NAVIGATION_LABEL.test(label)
  return !isInPage((await deps.desktop.elements()) ?? [], label)
}
