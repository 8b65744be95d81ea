import { AX_TEXT_TAGS } from '../../../../../shared/desktop/guide-element.ts'
import { isCalled } from '../../../../../shared/desktop/label-match.ts'
import { maskScreenSecrets } from '../../../../../shared/redaction/scrub/screen.ts'
import { searches } from '../../../../../shared/safety/press/press-effect.ts'
import { presentFields } from '../../../../../shared/util/present.ts'
import { ofFocus } from '../../../../safety/gate/acts/act-gate.ts'
import { BUTTON_ROLE_RE, labelHold } from '../../../../safety/gate/acts/label-hold.ts'
import { detectPromptFacts } from '../../../../safety/gate/acts/prompt-facts.ts'
import { isOtherThanBar } from '../../../../safety/gate/facts/address-bar.ts'
import { controlOfElement } from '../../../../safety/gate/facts/observed.ts'
import { pressedRow } from '../../../../safety/gate/facts/pressed-row.ts'
import { NAV_ROLES, roleOf } from '../../../../safety/gate/facts/roles.ts'
import { looksLikeUrl } from '../../../names/url-key.ts'
import { passGate } from '../gated-input.ts'
import type { KeysMatch } from '../grammar/records.ts'
import {
  describeFocused,
  type ExpectResult,
  type FocusedField,
  fieldId,
  isAddressBarOf,
  isLikeField,
  isOtherField,
  POLL_MS,
} from '../read-back.ts'
import { halted, inputHalt, type KeysRun, type OpOutcome, send } from '../run.ts'
import { containsText, isField, type KeysElement, pickElement, tagsOfOthers } from '../selectors.ts'
import { comesAfterField, hasLikeControl, repeatsForm } from './like-control.ts'
import { messageShown, readView, toggleChange, viewChange } from './watch-effect.ts'

const ELEMENT_WAIT_MS = 1500

interface FoundElement {
  element: KeysElement
  /** The window's elements, whose texts say what a button such as "OK" does. */
  rows: readonly KeysElement[]
}

/** Waits for an element that `isWanted`, and returns another one of those `among` only when none comes. */
async function listedElement(
  { deps, options }: KeysRun,
  match: KeysMatch,
  {
    isWanted = () => true,
    among = () => true,
  }: { isWanted?(found: FoundElement): boolean; among?(element: KeysElement): boolean } = {},
): Promise<FoundElement | undefined> {
  for (const deadline = deps.now() + ELEMENT_WAIT_MS; ; await deps.sleep(POLL_MS, options.signal)) {
    const rows = (await deps.desktop.elements()) ?? []
    const element = pickElement(rows.filter(among), match)
    const found = element && { element, rows }
    if ((found && isWanted(found)) || deps.now() >= deadline || options.signal.aborted) return found
  }
}

/** A page lists only the elements in sight, so one that is missing may be further down. */
async function elementInPage(run: KeysRun, match: KeysMatch): Promise<FoundElement | undefined> {
  const { label_has: label } = match
  const found = await listedElement(run, match)
  /** A form's field "Address" may be further down too, while the browser's own is always in sight. */
  const isBarInstead = ({ element, rows }: FoundElement) =>
    isOtherThanBar(element, label!) && rows.some(({ target }) => target?.document) && !looksLikeUrl(run.next)
  const isHidden = label && (!found || isBarInstead(found)) && !run.options.signal.aborted
  return isHidden && (await run.deps.desktop.scrollTo(label))
    ? listedElement(run, match, { isWanted: (each) => !isBarInstead(each) })
    : found
}

/** Another control may only have the words in its label, while the one that is called so has been scrolled away. */
async function findElement(run: KeysRun, match: KeysMatch): Promise<FoundElement | undefined> {
  const { label_has: label = '' } = match
  const { desktop } = run.deps
  const found = await elementInPage(run, match)
  const isSure = !found || !label || isOtherThanBar(found.element, label) || run.options.signal.aborted
  const tags = isSure ? [] : tagsOfOthers(found.element, match)
  if (!found || tags.length === 0) return found
  // Another form may have a field of that name, too.
  const beside = isField(found.element) && found.element.label
  if (!(await desktop.scrollTo(label, { kinds: tags, ...presentFields({ beside }) }))) return found
  const named = await listedElement(run, match, {
    among: (each) => tags.includes(each.tag) && isCalled(each.label, label),
  })
  if (named) return named
  // It belongs to a part of the page that is hidden.
  await desktop.scrollTo(found.element.label)
  return listedElement(run, match)
}

/** Some fields take the focus only from a click. */
async function clickUntilFocused(
  run: KeysRun,
  element: KeysElement,
  match: KeysMatch,
  old: FocusedField,
): Promise<OpOutcome | undefined> {
  const { desktop, input } = run.deps
  let field = await desktop.focused()
  if (field && isLikeField(field, element) && fieldId(field) === fieldId(old)) {
    const clicked = await send(run, () => input.pressElement(element, match))
    if (clicked.halt) return clicked
    field = await desktop.focused()
  }
  const hasStayed = field && fieldId(field) === fieldId(old) && isOtherField(field, element)
  return hasStayed
    ? halted('focus_moved', `focus stayed in ${describeFocused(field)} instead of ${nameOf(element)}`)
    : undefined
}

const nameOf = ({ label }: KeysElement) => `"${maskScreenSecrets(label).slice(0, 60)}"`

const severalOf = (name: string) =>
  `the page has several controls ${name}, some of them perhaps scrolled away, so none was pressed. Give the goal in \`text\` without \`do\`, and say what stands beside the right one`

/** Whether a press only places the caret. A number field of a page is one, too. */
const takesText = (element: KeysElement) =>
  isField(element) || (element.tag === 'stepper' && !!element.target?.document)

/** The control that the found element presses, and the danger that its label and the texts around it name. */
function pressOf({ element, rows }: FoundElement) {
  const pressed = pressedRow(rows, element)
  const control = controlOfElement(pressed)
  const hold = labelHold(pressed, rows)
  // Focusing presses the element too, so only a field or a link that leads to a page is safe from the gate.
  const isSafe = !!control?.in_field || takesText(element) || (NAV_ROLES.has(roleOf(control)) && !hold)
  return { pressed, control, hold, isSafe }
}

/**
 * Whether the focus shows that the form which the element ends was just filled in. Many forms end with a box such as
 * "I agree". A search is no form.
 */
function endsForm({ element, rows }: FoundElement, field: FocusedField | null): boolean {
  const control = ofFocus(field)
  if (roleOf(control) === 'axcheckbox') return true
  const { in_field, label = '', value = '' } = control ?? {}
  const isFilled = in_field === 'text' && value.trim() !== '' && !searches(label)
  return isFilled && !isAddressBarOf(field!, element) && comesAfterField(element, value, rows)
}

/** Stops a press that can't be undone where the page has another control of the same name. */
async function severalHalt(
  run: KeysRun,
  found: FoundElement,
  field: FocusedField | null,
): Promise<OpOutcome | undefined> {
  const { element, rows } = found
  const { hold, isSafe } = pressOf(found)
  const { effect } = run.options
  const deletes = effect === 'delete' || hold?.danger === 'destructive'
  const isOneOfSeveral = async () =>
    effect === 'money' &&
    repeatsForm(element, field?.label, (await run.deps.desktop.elements({ scrolled: true })) ?? [])
  // The button of a form is meant although another form has a like one, unless the wrong one of two bills may be paid.
  const isGuarded =
    deletes || (hold && (run.hasSubmitted || !endsForm(found, field) || (await isOneOfSeveral())))
  return !isSafe && isGuarded && (await hasLikeControl(run, element, rows))
    ? halted('several_elements', severalOf(nameOf(element)))
    : undefined
}

/** Tells before the user is asked about a whole step whether its press would be stopped. */
export async function checkPress(run: KeysRun, match: KeysMatch): Promise<OpOutcome | undefined> {
  const found = await findElement(run, match)
  return found ? severalHalt(run, found, await run.deps.desktop.focused()) : undefined
}

interface AimOptions {
  /** Presses the element, also where it could only get the focus. */
  presses: boolean
  /** Waits for what a pressed link, row or switch shows, and for a message that was sent. */
  watches?: boolean
  /** The element has already been scrolled into view. */
  scrolled?: boolean
}

/** Presses an element or gives it the focus. */
export async function pressElement(
  run: KeysRun,
  match: KeysMatch,
  { presses, watches, scrolled }: AimOptions,
): Promise<OpOutcome> {
  const { desktop, input } = run.deps
  const { effect, chat, never = [] } = run.options
  const found = await findElement(run, match)
  if (!found) return halted('no_element', `nothing in the window matches ${JSON.stringify(match)}`)
  const { element, rows } = found
  // Before the question, so that the user sees what it is about.
  if (
    presses &&
    !scrolled &&
    (await desktop.isCovered(element, match)) &&
    (await desktop.scrollTo(element.label))
  )
    return pressElement(run, match, { presses, watches, scrolled: true })
  const name = nameOf(element)
  if (never.some((each) => containsText(element.label, each)))
    return halted('forbidden', `${name} is never pressed in this task`)
  const refusal = await inputHalt(run, 'click', element.label)
  if (refusal) return { halt: refusal }
  const { pressed, control, hold, isSafe } = pressOf(found)
  let message: FocusedField | null = null
  if (!isSafe) {
    const field = await desktop.focused()
    const several = await severalHalt(run, found, field)
    if (several) return several
    const sendsField = !!chat && /^send\b/i.test(element.label) && ofFocus(field)?.in_field === 'text'
    if (sendsField) message = field
    const act = { act: 'click', control, hold, prompt: detectPromptFacts(pressed.label, rows) } as const
    const halt = await passGate(run, { what: `Press ${name}`, act, field, sendsField })
    if (halt) return { halt }
  }
  const oldView = watches && effect === 'read' && NAV_ROLES.has(roleOf(control)) ? await readView(run) : null
  // Focusing may take two presses, of which a button would carry out both.
  const pressesOnce = presses || BUTTON_ROLE_RE.test(control?.role ?? '') || !!hold
  const oldField = presses || hold ? null : await desktop.focused()
  const sent = await send(run, () =>
    pressesOnce ? input.pressElement(element, match) : input.focusElement(element, match, oldField),
  )
  const stayed = oldField && !sent.halt && (await clickUntilFocused(run, element, match, oldField))
  if (stayed) return stayed
  // The centre of a field that is only partly in sight cannot be clicked. It may lie over another window.
  const isCovered =
    /^(?:occluded|action_mismatch)$/.test(sent.detail ?? '') &&
    (control?.in_field || takesText(element)) &&
    !scrolled
  if (isCovered && (await desktop.scrollTo(element.label)))
    return pressElement(run, match, { presses, watches, scrolled: true })
  let expect: ExpectResult | undefined
  if (watches && !sent.halt) {
    if (oldView) expect = await viewChange(run, oldView)
    else if (message) expect = await messageShown(run, message)
    else if (presses && effect === 'change') expect = await toggleChange(run, element)
  }
  if (hold && !sent.halt) run.hasSubmitted = true
  // A caption passes the focus on to its field, which may be out of sight. After a press of a button, the field that has the
  // focus may hold what the press has put there.
  const isAimed = takesText(element) || (!presses && AX_TEXT_TAGS.has(element.tag))
  run.aimedAt = !sent.halt && isAimed ? element : undefined
  const label = presses && !control?.in_field && !sent.halt && element.label
  return { detail: `${element.tag} ${name}`, ...sent, ...presentFields({ expect, pressed: label }) }
}
