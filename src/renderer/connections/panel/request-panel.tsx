/*
 * Collects a name and an optional note and sends them as a request for a service. The typed name
 * is looked up among the cards on each render; a match blocks sending and offers to open that card
 * instead. Submitting waits for send and stores its result, which either replaces the form with a
 * confirmation or shows an error above the button.
 */
import { type FormEvent, useState } from 'react'
import type { ServiceRequest, ServiceRequestResult } from '../../../shared/connectors/requests.ts'
import { Button } from '../../ui/kit/controls/button.tsx'
import { Field, FieldDescription, FieldLabel } from '../../ui/kit/forms/field.tsx'
import { Input } from '../../ui/kit/forms/input.tsx'
import type { CatalogCard } from '../model/cards.ts'
import { REQUEST_COPY as COPY, cardNamed } from '../model/request-copy.ts'
import styles from './panel.module.css'
import { Fault, PanelPage } from './side-panel.tsx'

const NAME_MAX = 80
const NOTE_MAX = 280

interface RequestPanelProps {
  startingName: string
  group: ServiceRequest['group']
  cards: readonly CatalogCard[]
  open(card: CatalogCard): void
  send(request: ServiceRequest): Promise<ServiceRequestResult>
}

/** The form in which the user asks for a service that Jarn does not offer. */
export function RequestPanel({ startingName, group, cards, open, send }: RequestPanelProps) {
  const [name, setName] = useState(startingName)
  const [note, setNote] = useState('')
  const [isSending, setIsSending] = useState(false)
  // Stays in place during another try, so an earlier error remains visible until the new result
  // arrives.
  const [result, setResult] = useState<ServiceRequestResult>()
  const known = cardNamed(cards, name)
  const maySend = !isSending && name.trim() !== '' && !known

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (!maySend) return
    setIsSending(true)
    // The note and the group are left out when they are empty, and a note of nothing but spaces
    // counts as empty.
    const request: ServiceRequest = {
      name: name.trim(),
      source: 'input',
      ...(note.trim() && { note: note.trim() }),
      ...(group && { group }),
    }
    // A rejected send becomes a result like any other failure, so the next line still runs and the
    // form can be sent again.
    setResult(await send(request).catch(() => ({ ok: false as const, error: COPY.failed })))
    setIsSending(false)
  }

  // Sent and queued both count as success and differ only in the sentence shown.
  if (result?.ok) {
    return (
      <PanelPage title={COPY.title}>
        <p role="status">{result.sent ? COPY.sent : COPY.queued}</p>
      </PanelPage>
    )
  }
  return (
    <PanelPage title={COPY.title}>
      <form className={styles.form} onSubmit={(event) => void submit(event)}>
        <p>{COPY.help}</p>
        <Field>
          <FieldLabel>{COPY.nameLabel}</FieldLabel>
          <Input
            data-autofocus
            maxLength={NAME_MAX}
            placeholder={COPY.namePlaceholder}
            value={name}
            onValueChange={setName}
          />
          {known && (
            <FieldDescription>
              {`${known.name} is already in Jarn. `}
              <Button tone="plain" small onClick={() => open(known)}>
                {`Open ${known.name}`}
              </Button>
            </FieldDescription>
          )}
        </Field>
        <Field>
          <FieldLabel>{COPY.noteLabel}</FieldLabel>
          <Input maxLength={NOTE_MAX} value={note} onValueChange={setNote} render={<textarea rows={3} />} />
        </Field>
        <Fault>{result?.error}</Fault>
        <Button type="submit" tone="ink" disabled={!maySend} focusableWhenDisabled>
          {isSending ? COPY.sending : COPY.send}
        </Button>
      </form>
    </PanelPage>
  )
}
