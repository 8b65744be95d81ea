import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { isForeignReply } from '../../../../shared/safety/press/label-words.ts'
import { axRowStateOf } from '../../../desktop/accessibility/row-state.ts'
import { controlOfElement, rowOfControl } from './observed.ts'
import { isAbove } from './open-conversation.ts'
import { roleOf } from './roles.ts'
import { isChatSurface, isForwardLabel, isReplyLabel, opensReply } from './surfaces.ts'
import type { GateControl, GateHost } from './vocabulary.ts'

const TAGS_WITH_CHOICE = /^(?:popupbutton|combobox|stepper|slider)$/
/** An answer may stand beside the button in one of these. A list beside it belongs to the page. */
const ANSWERS_IN_LINE = /^(?:popupbutton|combobox|stepper|slider|checkbox|switch|toggle|radio|button)$/
const BUTTON = /^ax(?:menu)?button$/

/** What the control says if the user has answered with it in place of a text, or else "". A selected tab is no answer. */
function choiceIn(row: GuideElement): string {
  const value = row.value?.trim()
  if (TAGS_WITH_CHOICE.test(row.tag) && value) return row.label === value ? value : `${row.label}: ${value}`
  const { checked, selected } = axRowStateOf(row) ?? {}
  return row.tag !== 'tab' && (checked || selected || row.ax?.selected) ? row.label || row.tag : ''
}

/** An answer stands above the button that posts it, or beside it. What lies elsewhere is the page's own. */
function isBesidePress(row: GuideElement, press: GuideElement): boolean {
  const middle = press.bbox.y + press.bbox.h / 2
  const isInLine = row !== press && row.bbox.y < middle && row.bbox.y + row.bbox.h > middle
  return isAbove(row, press) || (isInLine && ANSWERS_IN_LINE.test(row.tag))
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
}

/** Undefined when a field of the page holds a text, and when the page couldn't be read. */
export function draftPress(
  rows: readonly GuideElement[],
  control: GateControl,
  host: GateHost,
): DraftPress | undefined {
  const inPage = rows.filter(({ target }) => target?.document)
  const holdsText = (row: GuideElement) => controlOfElement(row)?.in_field === 'text' && !!row.value?.trim()
  if (inPage.length === 0 || inPage.some(holdsText)) return undefined
  const press = pressedIn(inPage, control)
  const chosen = inPage
    .filter((row) => !press || isBesidePress(row, press))
    .map(choiceIn)
    .filter(Boolean)
    .join(', ')
  // What is chosen may be the people to whom "Forward" sends a message.
  return { chosen, opensDraft: !isChatSurface(host) && (isReply(control) || !chosen) }
}
