import { centreOf, type Frame } from '../../../../shared/desktop/frame.ts'
import { AX_TEXT_TAGS, type GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { comparableText } from '../../../../shared/desktop/label-match.ts'
import { isAddressLabel } from './address-bar.ts'
import {
  controlOfElement,
  EMAIL_ADDR_RE,
  NON_RECIPIENT_HEADER_RE,
  RECIPIENT_ROW_LABEL_RE,
  rowOfControl,
} from './observed.ts'
import { columnOf, isAbove, isMailHeader, recipientsBeside } from './open-conversation.ts'
import type { GateControl } from './vocabulary.ts'

type Row = Pick<GuideElement, 'tag' | 'label' | 'value' | 'bbox' | 'target'>

const isRecipientLabel = ({ label }: Row) => RECIPIENT_ROW_LABEL_RE.test(label.trim())
const isLong = ({ tag }: Row) => tag === 'textarea'

/** "To" has another name in other languages. */
function holdsOnlyAddresses({ label, value = '' }: Row): boolean {
  const rest = value.replace(EMAIL_ADDR_RE, '')
  return rest !== value && !/[\p{L}\p{N}]/u.test(rest) && !NON_RECIPIENT_HEADER_RE.test(label)
}

const isCaptionOf = (field: Row, { tag, label }: Row) =>
  AX_TEXT_TAGS.has(tag) && comparableText(label) === comparableText(field.label)

/**
 * Between the recipient and the text there is only the subject. The sender's address has the recipient below it, too, who may
 * stand there without a field.
 */
function isNextToSubject(field: Row, text: Row, rows: readonly Row[]): boolean {
  const below = rows.filter(
    (row) =>
      row !== field && row !== text && row.bbox.y > field.bbox.y - field.bbox.h / 2 && isAbove(row, text),
  )
  const [subject, ...others] = below.filter((row) => controlOfElement(row)?.in_field)
  if (!subject) return true
  const isBetween = (row: Row) => {
    const { y } = centreOf(row.bbox)
    return y > field.bbox.y + field.bbox.h && y < subject.bbox.y && !isCaptionOf(subject, row)
  }
  return others.length === 0 && !below.some(isBetween)
}

/** A journey or a period has a "From" beside its "To" as well, but no subject, and neither holds an address. */
function isJourney(rows: readonly Row[], to: readonly string[]): boolean {
  const from = rows.filter(
    (row) =>
      /^from\s*:?$/i.test(row.label.trim()) && (controlOfElement(row)?.in_field || row.tag === 'popupbutton'),
  )
  const hasSubject = rows.some((row) => isMailHeader(row.label) && !isRecipientLabel(row))
  return (
    from.length > 0 && !hasSubject && ![...to, ...from.map(({ value = '' }) => value)].join().includes('@')
  )
}

const gap = (start: number, size: number, at: number) => Math.max(start - at, at - start - size, 0)

function distance(field: Frame, press: Frame): number {
  const { x, y } = centreOf(press)
  return Math.hypot(gap(field.x, field.w, x), gap(field.y, field.h, y))
}

const onlyOne = (rows: readonly Row[]) => (rows.length === 1 ? rows[0] : undefined)

/** The text that a press sends: the field that gets the key, or the one beside the button. */
function textOf(fields: readonly Row[], rows: readonly Row[], pressed: GateControl): Row | undefined {
  const { in_field, label, role } = pressed
  if (in_field)
    return onlyOne(fields.filter((row) => row.label === label && controlOfElement(row)?.role === role))
  const press = rowOfControl(rows, pressed)
  if (!press) return onlyOne(fields.filter(isLong))
  const isBeside = ({ bbox }: Row) => gap(bbox.y, bbox.h, centreOf(press.bbox).y) === 0
  const [nearest] = fields
    .filter((row) => !isMailHeader(row.label) && (isLong(row) || isBeside(row)))
    .sort((one, other) => distance(one.bbox, press.bbox) - distance(other.bbox, press.bbox))
  return nearest
}

/** What a toolbar consists of. */
const TOOL_TAG = /button$|^(?:checkbox|radio|switch|toggle|combobox)$/

/**
 * The texts of the nearest line above the draft. Its captions are none, and neither are the pressed button and those of a
 * toolbar.
 */
function lineAbove(text: Row, rows: readonly Row[], fields: readonly Row[], press?: Row): Row[] {
  const isInLine = ({ bbox }: Row, { bbox: { y, h } }: Row) =>
    bbox.y < y + h / 2 && bbox.y + bbox.h > y + h / 2
  // A short name may end left of the draft.
  const above = columnOf(rows, text).filter(
    (row) => centreOf(row.bbox).y < text.bbox.y && /\p{L}/u.test(row.label),
  )
  // A single button may name the recipient.
  const isSingle = (row: Row) =>
    !above.some((other) => other !== row && TOOL_TAG.test(other.tag) && isInLine(other, row))
  const lines = above.filter(
    (row) =>
      (AX_TEXT_TAGS.has(row.tag) && !fields.some((field) => isCaptionOf(field, row))) ||
      row.tag === 'link' ||
      (row.tag === 'button' && row !== press && isSingle(row)),
  )
  const bottom = ({ bbox }: Row) => bbox.y + bbox.h
  const [nearest] = lines.toSorted((one, other) => bottom(other) - bottom(one))
  return nearest ? lines.filter((row) => isInLine(row, nearest)) : []
}

export interface MailDraft {
  /** It has a field "To", or two fields of one line right above its text. A chat has neither. */
  isMail: boolean
  /** What its own fields say of whom it goes to. Texts around it may quote other mails. */
  recipients: string[]
  /** Those of them that a field "To" has, or that stand beside it. Another field may hold the sender's address. */
  named: string[]
  /** The texts right above it. In a reply without fields, they say to whom it goes. */
  above: Pick<Row, 'tag' | 'label'>[]
}

/** Reads the draft that a press would send. */
export function mailDraft(rows: readonly Row[], pressed: GateControl = {}): MailDraft {
  const fields = rows.filter(
    (row) => controlOfElement(row)?.in_field && !(isAddressLabel(row.label) && !row.target?.document),
  )
  const text = textOf(fields, rows, pressed)
  const above = fields.filter((row) => !isLong(row) && (!text || isAbove(row, text)))
  const named = above.filter(isRecipientLabel)
  const chosen = text ? recipientsBeside(rows, text) : []
  const unnamed = text ? above.filter(holdsOnlyAddresses) : []
  const [only] = unnamed.length === 1 ? unnamed : []
  const namesIn = (values: readonly string[]) =>
    values.filter((name) => /\p{L}/u.test(name) && !RECIPIENT_ROW_LABEL_RE.test(name.trim()))
  const sure = namesIn([...named.map(({ value = '' }) => value), ...chosen])
  const isNamed = named.length > 0 || chosen.length > 0
  const recipients =
    !isNamed && text && only && isNextToSubject(only, text, rows) ? namesIn([only.value ?? '']) : sure
  const people = isJourney(rows, sure) ? [] : sure
  if (!text) return { isMail: false, recipients, named: people, above: [] }

  const lines = above.filter((row) => controlOfElement(row)?.in_field === 'text')
  const lastLine = Math.max(...lines.map(({ bbox }) => bbox.y + bbox.h))
  // A text may have a caption. A chat has the person's name and the messages above its box.
  const hasTextsAbove = rows.some(
    (row) =>
      AX_TEXT_TAGS.has(row.tag) && row.bbox.y >= lastLine && isAbove(row, text) && !isCaptionOf(text, row),
  )
  const isBelowLines = lines.length >= 2 && !hasTextsAbove
  const isMail = isLong(text) && (named.length > 0 || isBelowLines)
  return {
    isMail,
    recipients,
    named: people,
    above: lineAbove(text, rows, fields, rowOfControl(rows, pressed)),
  }
}
