/*
 * Lists the facts and fields of a write card and lets the user change one editable field at a
 * time. `WriteFields` keeps the key of the open field and tells its parent through `onEditing`,
 * while `FieldEditor` holds the draft and sends it with `editWrite`. A successful save that
 * returns another card id leaves the editor open, because a new card is to take this one's place.
 */
import { useState } from 'react'
import type { ConnectorWriteCard, WriteFieldRow } from '../../../shared/island/records.ts'
import { PencilIcon } from '../../shared/icons/line-icons.tsx'
import { Button, IconButton } from '../../ui/kit/controls/button.tsx'
import { isCancelKey, isSendKey } from '../controls/keyboard.ts'
import { ReplyField } from '../controls/reply-field.tsx'
import text from '../controls/text.module.css'
import styles from './question.module.css'

const COULD_NOT_EDIT = 'Jarn could not change that. Try again.'

function FieldEditor({ cardId, field, onDone }: { cardId: string; field: WriteFieldRow; onDone(): void }) {
  // An empty `full` still counts as the original text; only a missing one falls back to `value`.
  const original = field.full ?? field.value
  const [value, setValue] = useState(original)
  const [saving, setSaving] = useState(false)
  const [error, setError] = useState('')

  async function save(): Promise<void> {
    // Enter reaches this without the Save button, so disabling the button is not enough to stop a
    // second save.
    if (saving) return
    // Unchanged text closes the editor without a call, so the card stays the one it was.
    if (value === original) return onDone()
    setSaving(true)
    const result = await window.jarnConnectors
      .editWrite(cardId, [{ path: field.path, value }])
      .catch(() => undefined)
    // A saved edit arrives as a new card. Until then this one stays in its editing state, which blocks a yes.
    if (result?.ok) {
      // With the same id no new card replaces this view, so the editor has to close itself. With
      // another id `saving` stays true, which keeps the text read-only until the change.
      if (result.card.id === cardId) onDone()
      return
    }
    // Reached on a refusal as well as on a rejected call. The draft is kept, so the user can try
    // again.
    setSaving(false)
    setError(result?.error ?? COULD_NOT_EDIT)
  }

  return (
    <div className={styles.editor}>
      <ReplyField
        autoFocus
        aria-label={field.label}
        value={value}
        readOnly={saving}
        onValueChange={setValue}
        onKeyDown={(event) => {
          // In a multiline field Enter is left to the text, so there the Save button is the way to
          // save. The cancel key works in both kinds.
          const cancels = isCancelKey(event)
          if (!cancels && (field.multiline || !isSendKey(event))) return
          event.preventDefault()
          if (cancels) onDone()
          else void save()
        }}
      />
      <div className={styles.buttons}>
        <p role="alert" className={text.note} data-tone="danger">
          {error}
        </p>
        <Button small tone="plain" disabled={saving} onClick={onDone}>
          Cancel
        </Button>
        <Button small disabled={saving} onClick={() => void save()}>
          Save
        </Button>
      </div>
    </div>
  )
}

interface WriteFieldsProps {
  card: ConnectorWriteCard
  /** An answer is being sent. */
  locked: boolean
  onEditing(editing: boolean): void
}

export function WriteFields({ card, locked, onEditing }: WriteFieldsProps) {
  const [editedKey, setEditedKey] = useState<string>()
  const { destination, account, fields } = card
  // The line at the end counts further editable fields if some are listed, and otherwise all
  // further fields.
  const more = fields.length > 0 ? card.moreEditable : card.moreFields
  const facts = [
    { label: 'To', value: destination },
    { label: 'As', value: account },
    ...card.details,
  ].filter(({ value }, index, all) => {
    // The first two entries, "To" and "As", give way to a detail with the same value. With "#team"
    // as destination and as the value of a "Channel" detail, only the "Channel" row is left. The
    // two must stay at the front, since the check goes by index. A fact that a field already shows
    // is dropped too.
    const repeated = index < 2 && all.slice(2).some((other) => other.value === value)
    return value && !repeated && !fields.some((field) => field.value === value)
  })

  // Both states change together here. Setting the key elsewhere could leave the parent with Yes
  // blocked, or open during an edit.
  function edit(key: string | undefined): void {
    setEditedKey(key)
    onEditing(key !== undefined)
  }

  if (facts.length + fields.length === 0) return null
  return (
    <div className={styles.facts}>
      <dl className={styles.fields}>
        {facts.map(({ label, value }) => (
          <div key={`${label} ${value}`}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
        {fields.map((field) => (
          <div key={field.key}>
            <dt>{field.label}</dt>
            <dd>
              {field.key === editedKey && !locked ? (
                <FieldEditor cardId={card.id} field={field} onDone={() => edit(undefined)} />
              ) : (
                <span>{field.full ?? field.value}</span>
              )}
              {field.editable && editedKey === undefined && (
                <IconButton
                  small
                  label={`Edit ${field.label}`}
                  disabled={locked}
                  onClick={() => edit(field.key)}
                >
                  <PencilIcon width={12} height={12} />
                </IconButton>
              )}
            </dd>
          </div>
        ))}
      </dl>
      {more > 0 && <p className={text.note}>{more === 1 ? '1 more field' : `${more} more fields`}</p>}
    </div>
  )
}
