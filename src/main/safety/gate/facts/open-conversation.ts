import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { controlOfElement, RECIPIENT_ROW_LABEL_RE } from './observed.ts'

/** A selected row goes on with the last message, which may name other people. */
const SELECTED_NAME_WORDS = 3

type Row = Pick<GuideElement, 'tag' | 'label' | 'value' | 'bbox' | 'inViewport' | 'ax'>

const isTextField = (row: Row) => controlOfElement(row)?.in_field === 'text'

const isAbove = ({ bbox: row }: Row, { bbox: field }: Row) =>
  row.y < field.y && row.x < field.x + field.w && field.x < row.x + row.w

/**
 * The texts that say whom a message in this window would reach: its recipient fields, or else the message box's label
 * and the conversation's heading. Other rows don't count, because a list of contacts names everyone.
 */
export function openConversationNames(rows: readonly Row[], windowTitle: string): string[] {
  const fields = rows.filter(isTextField).sort((one, other) => other.bbox.y - one.bbox.y)
  const recipients = fields.filter(({ label }) => RECIPIENT_ROW_LABEL_RE.test(label.trim()))
  if (recipients.length > 0) return recipients.flatMap(({ value }) => value || [])
  const [composer] = fields
  if (!composer) return []
  const [heading] = rows
    .filter(
      (row) => row.tag === 'heading' && row.inViewport && row.label !== windowTitle && isAbove(row, composer),
    )
    .sort((one, other) => one.bbox.y - other.bbox.y)
  const selected = rows
    .filter(({ ax }) => ax?.selected)
    .map(({ label }) => label.split(/[,\n]/)[0]!.split(/\s+/, SELECTED_NAME_WORDS).join(' '))
  // A field without a name of its own is labelled with the draft, which may name anyone.
  const label = composer.label === composer.value ? '' : composer.label
  return [label, ...(heading ? [heading.label] : selected)].filter(Boolean)
}
