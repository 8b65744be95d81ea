import { AX_TEXT_TAGS, type GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { isForeignReply } from '../../../../shared/safety/press/label-words.ts'
import { searches } from '../../../../shared/safety/press/press-effect.ts'
import { axRowStateOf } from '../../../desktop/accessibility/row-state.ts'
import { controlOfElement, rowOfControl } from './observed.ts'
import { columnOf, isAbove } from './open-conversation.ts'
import { roleOf } from './roles.ts'
import { isChatSurface, isForwardLabel, isReplyLabel, opensReply } from './surfaces.ts'
import type { GateControl, GateHost } from './vocabulary.ts'

const TAGS_WITH_CHOICE = /^(?:popupbutton|combobox|stepper|slider)$/
/** Each of these may also be the mail's own, such as its star, and answers only right above the button or beside it. */
const TOGGLES = /^(?:checkbox|switch|toggle|button)$/
const BUTTON = /^ax(?:menu)?button$/

const fieldIn = (row: GuideElement) => controlOfElement(row)?.in_field
/** Whether the row holds the words of a search. A list to choose from does only if its name says so. */
const isSearch = (row: GuideElement) =>
  TAGS_WITH_CHOICE.test(row.tag) ? searches(row.label) : fieldIn(row) === 'search'

/** What is chosen with the control, or else "". A selected tab is no choice. */
function choiceIn(row: GuideElement): string {
  const value = row.value?.trim()
  if ((TAGS_WITH_CHOICE.test(row.tag) || isSearch(row)) && value)
    return row.label === value ? value : `${row.label}: ${value}`
  const { checked, selected } = axRowStateOf(row) ?? {}
  return row.tag !== 'tab' && (checked || selected || row.ax?.selected) ? row.label || row.tag : ''
}

/** Many boxes have no name of their own, but a text in the same line. */
function textsBeside(box: GuideElement, rows: readonly GuideElement[]): string {
  const isBeside = ({ bbox: { y, h } }: GuideElement) => y < box.bbox.y + box.bbox.h && y + h > box.bbox.y
  return columnOf(rows, box)
    .filter((row) => AX_TEXT_TAGS.has(row.tag) && isBeside(row))
    .map(({ label }) => label)
    .join(' ')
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
  /** What is chosen: for "Reply" the answer that it may post, for "Forward" all on the page, which may be its recipients. */
  chosen: string
  /** Nothing is chosen that the press would post. */
  isEmpty: boolean
  /** The press opens a draft, or sends what is chosen or to whoever is chosen. Chats have no drafts. */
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
  const inPage = rows.filter(({ target }) => target?.document)
  if (inPage.length === 0 || inPage.some((row) => fieldIn(row) === 'text' && row.value?.trim()))
    return undefined
  const isForward = !isReply(control)
  const press = pressedIn(inPage, control)
  const answers = (press ? answersTo(press, inPage) : inPage).filter((row) => !isSearch(row))
  // The people may stand anywhere. A long question is cut at its end, and a dialog is the last part of its page.
  const chosen = (isForward ? inPage.toReversed() : answers).filter(choiceIn)
  return {
    chosen: chosen
      .map((row) => choiceIn(row.label ? row : { ...row, label: textsBeside(row, inPage) }))
      .join(', '),
    isEmpty: isForward || chosen.length === 0,
    opensDraft: !isChatSurface(host),
    isAnswered: !isForward && chosen.some(givesAnswer),
  }
}
