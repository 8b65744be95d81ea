import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { isForeignReply } from '../../../../shared/safety/press/label-words.ts'
import { axRowStateOf } from '../../../desktop/accessibility/row-state.ts'
import { controlOfElement, rowOfControl } from './observed.ts'
import { columnOf, isAbove } from './open-conversation.ts'
import { isNamedSearch, roleOf } from './roles.ts'
import { isChatSurface, isForwardLabel, isReplyLabel, opensReply } from './surfaces.ts'
import type { GateControl, GateHost } from './vocabulary.ts'

const TAGS_WITH_CHOICE = /^(?:popupbutton|combobox|stepper|slider)$/
/** Each of these may also be the mail's own, such as its star, and answers only right above the button or beside it. */
const TOGGLES = /^(?:checkbox|switch|toggle|button)$/
const BUTTON = /^ax(?:menu)?button$/

/** What the control says if the user has answered with it in place of a text, or else "". A selected tab is no answer. */
function choiceIn(row: GuideElement): string {
  const value = row.value?.trim()
  if (TAGS_WITH_CHOICE.test(row.tag) && value) return row.label === value ? value : `${row.label}: ${value}`
  const { checked, selected } = axRowStateOf(row) ?? {}
  return row.tag !== 'tab' && (checked || selected || row.ax?.selected) ? row.label || row.tag : ''
}

/** Whether the control gives one of several answers. It may stand anywhere above the button that posts it. */
const givesAnswer = ({ tag }: GuideElement): boolean => TAGS_WITH_CHOICE.test(tag) || tag === 'radio'

/** What may be an answer that the button posts. Other columns are the page's own, such as a list of mails. */
function answersTo(press: GuideElement, rows: readonly GuideElement[]): GuideElement[] {
  const column = columnOf(rows, press)
  const middle = press.bbox.y + press.bbox.h / 2
  const isBeside = (row: GuideElement) =>
    row.bbox.y < middle &&
    (givesAnswer(row) || (TOGGLES.test(row.tag) && row.bbox.y + row.bbox.h > middle)) &&
    column.includes(row)
  return rows.filter((row) => isAbove(row, press) || (row !== press && isBeside(row)))
}

/** The foreign words also stand in the subjects of mails, whose rows are no buttons. */
const isReply = (control: GateControl) =>
  isReplyLabel(control.label) || (BUTTON.test(roleOf(control)) && isForeignReply(control.label ?? ''))

/** Whether a press on a page opens a draft or posts something, and only the page can tell which. */
export const mayOpenDraft = (control: GateControl | undefined, host: GateHost): control is GateControl =>
  !!control &&
  !opensReply(control, host) &&
  (isReply(control) || (isForwardLabel(control.label) && !isChatSurface(host)))

/** A control that a script in the page has read has another id here, and is found by its label if no other one has it. */
function pressedIn(rows: readonly GuideElement[], control: GateControl): GuideElement | undefined {
  const isAlike = (row: GuideElement) => {
    const { role, label } = controlOfElement(row) ?? {}
    return role === control.role && label === control.label
  }
  const [only, ...others] = rows.filter(isAlike)
  return rowOfControl(rows, control) ?? (others.length === 0 ? only : undefined)
}

/** What the page tells of such a press. */
export interface DraftPress {
  /** What is chosen beside the button, in place of a text. */
  chosen: string
  /** The press may post `chosen`, and otherwise only opens a draft. */
  opensDraft: boolean
  /** One of several answers is chosen, and not only a mail in a list or its star. */
  isAnswered: boolean
}

/** Undefined when a field of the page holds a text, and when the page couldn't be read. */
export function draftPress(
  rows: readonly GuideElement[],
  control: GateControl,
  host: GateHost,
): DraftPress | undefined {
  const inPage = rows.filter((row) => row.target?.document && !isNamedSearch(controlOfElement(row)))
  const holdsText = (row: GuideElement) => controlOfElement(row)?.in_field === 'text' && !!row.value?.trim()
  if (inPage.length === 0 || inPage.some(holdsText)) return undefined
  const press = pressedIn(inPage, control)
  const chosen = (press ? answersTo(press, inPage) : inPage).filter(choiceIn)
  return {
    chosen: chosen.map(choiceIn).join(', '),
    // What else is chosen may be the people to whom "Forward" sends a message.
    opensDraft: !isChatSurface(host) && (isReply(control) || chosen.every(givesAnswer)),
    isAnswered: isReply(control) && chosen.some(givesAnswer),
  }
}
