import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { isAddressLabel, isInPage } from './address-bar.ts'
import { controlOfElement, RECIPIENT_ROW_LABEL_RE } from './observed.ts'
import { isMailSurface, isPublishSurface } from './surfaces.ts'
import type { GateControl } from './vocabulary.ts'

/** A selected row goes on with the last message, which may name other people. */
const SELECTED_NAME_WORDS = 3

const UNREAD_COUNT = /^\(\d+\+?\)\s*|\s*\(\d+\+?\)$|\s[-–—]\s\d+ new items?\b/gi

type Row = Pick<GuideElement, 'tag' | 'label' | 'value' | 'bbox' | 'inViewport' | 'ax' | 'target'>

export const isMailHeader = (label: string): boolean =>
  RECIPIENT_ROW_LABEL_RE.test(label.trim()) || /^subject\s*:?$/i.test(label.trim())

const isRecipientField = ({ label }: Pick<Row, 'label'>) => RECIPIENT_ROW_LABEL_RE.test(label.trim())

const isTextField = (row: Row) => controlOfElement(row)?.in_field === 'text'

export const isAbove = ({ bbox: row }: Pick<Row, 'bbox'>, { bbox: field }: Pick<Row, 'bbox'>): boolean =>
  row.y < field.y && row.x < field.x + field.w && field.x < row.x + row.w

/** The rows of the column that holds a row. A page's rows are listed column by column, and the next one begins further up. */
export function columnOf<Placed extends Pick<Row, 'bbox'>>(rows: readonly Placed[], row: Placed): Placed[] {
  const bottom = ({ bbox }: Placed) => bbox.y + bbox.h
  let start = rows.indexOf(row)
  let end = start + 1
  for (let highest = bottom(row); start > 0 && rows[start - 1]!.bbox.y < highest; start--)
    highest = Math.min(highest, bottom(rows[start - 1]!))
  for (let lowest = row.bbox.y; end < rows.length && bottom(rows[end]!) > lowest; end++)
    lowest = Math.max(lowest, rows[end]!.bbox.y)
  return rows.slice(start, end)
}

/** Web mail shows each chosen recipient beside the field, which stays empty. */
export function recipientsBeside(
  rows: readonly Pick<Row, 'tag' | 'label' | 'bbox'>[],
  composer: Pick<Row, 'bbox'>,
): string[] {
  const isInDraft = ({ bbox: { x } }: Pick<Row, 'bbox'>) =>
    x >= composer.bbox.x && x < composer.bbox.x + composer.bbox.w
  const fields = rows.filter((row) => controlOfElement(row)?.in_field && isRecipientField(row))
  return fields.flatMap(({ bbox: { x, y, w, h } }) =>
    rows
      .filter((row) => !controlOfElement(row)?.in_field && isInDraft(row))
      // The page and the draft's frame lie around the field.
      .filter(({ bbox }) => bbox.x > x || bbox.x + bbox.w < x + w)
      .filter(({ bbox }) => bbox.y < y + h / 2 && bbox.y + bbox.h > y + h / 2)
      .map(({ label }) => label),
  )
}

/** `recipients` is there when the window has fields for them, as a mail has. */
function readConversation(rows: readonly Row[], windowTitle: string) {
  const hasPage = rows.some(({ target }) => target?.document)
  const isBar = ({ label, target }: Row) => hasPage && isAddressLabel(label) && !target?.document
  const fields = rows
    .filter((row) => isTextField(row) && !isBar(row))
    .sort((one, other) => other.bbox.y - one.bbox.y)
  const toFields = fields.filter(isRecipientField)
  const recipients = toFields.length > 0 ? toFields.flatMap(({ value }) => value || []) : undefined
  const [composer] = fields
  const headings = rows.filter(
    ({ tag, inViewport, label }) => tag === 'heading' && inViewport && label !== windowTitle,
  )
  const above = headings
    .filter((row) => composer && isAbove(row, composer))
    .sort((one, other) => one.bbox.y - other.bbox.y)
  return { recipients, composer, heading: above[0]?.label, lastHeading: above.at(-1)?.label }
}

/**
 * The texts that say whom a message in this window would reach: its recipient fields, or else the message box's label
 * and the conversation's heading. Other rows don't count, because a list of contacts names everyone. In a mail the first
 * heading is the subject, and the last one names the sender, who gets the reply.
 */
export function openConversationNames(rows: readonly Row[], windowTitle: string, isMail = false): string[] {
  const { recipients, composer, heading, lastHeading } = readConversation(rows, windowTitle)
  const chosen = composer ? recipientsBeside(rows, composer) : []
  if (recipients || chosen.length > 0 || !composer) return [...(recipients ?? []), ...chosen]
  const selected = rows
    .filter(({ ax }) => ax?.selected)
    .map(({ label }) => label.split(/[,\n]/)[0]!.split(/\s+/, SELECTED_NAME_WORDS).join(' '))
  // A field without a name of its own is labelled with the draft, which may name anyone.
  const label = composer.label === composer.value ? '' : composer.label
  const headings = [heading, isMail ? lastHeading : undefined].filter((each) => each !== undefined)
  return [label, ...(heading ? headings : selected)].filter(Boolean)
}

/** The text that a press of Send would send. The message box need not have the focus. */
export function openDraft(rows: readonly Row[], focus?: GateControl): string {
  const { label = '', value, in_field } = focus ?? {}
  const isBar = isAddressLabel(label) && rows.some(({ target }) => target?.document) && !isInPage(rows, label)
  // The rows may still show the message before this one.
  if (in_field === 'text' && value !== undefined && !isMailHeader(label) && !isBar) return value
  return readConversation(rows, '').composer?.value ?? ''
}

/** What the text fields hold. */
export const openTexts = (rows: readonly Row[], focus?: GateControl): string[] =>
  [focus?.in_field === 'text' && focus.value, ...rows.filter(isTextField).map(({ value }) => value)].filter(
    (text) => typeof text === 'string',
  )

/** Whom the question about a message names: the recipients of a mail, or the open conversation of a chat. */
export function messageRecipient(rows: readonly Row[], windowTitle: string, app: string): string {
  if (isMailSurface({ app })) return readConversation(rows, windowTitle).recipients?.join(', ') ?? ''
  return isPublishSurface({ app }) ? conversationName(rows, windowTitle, app) : ''
}

/** Names the open conversation for the user. Empty when the window does not name it. */
export function conversationName(rows: readonly Row[], windowTitle: string, app: string): string {
  const { recipients, heading } = readConversation(rows, windowTitle)
  const title = windowTitle.replace(UNREAD_COUNT, '')
  // Many chat apps title their window with their own name, others with the conversation's.
  return recipients?.join(', ') ?? heading ?? (title.toLowerCase() === app.toLowerCase() ? '' : title)
}
