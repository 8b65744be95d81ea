/*
 * Lists the sites and apps that Jarn must not look at, with a field to add one and a button to
 * remove each. Every change sends the complete new list, and the gates that come back replace the
 * shown ones. Nothing is shown as changed before that answer.
 */
import { type FormEvent, useState } from 'react'
import type { PrivacyGateSettings } from '../../../../../shared/ipc/settings.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { Input } from '../../../../ui/kit/forms/input.tsx'
import text from '../../../controls/text.module.css'
import { SettingsRow } from '../../rows/row.tsx'
import { useFetched } from '../../rows/use-fetched.ts'
import styles from './privacy.module.css'

/** The sites and apps that Jarn doesn't look at. */
export function HiddenPlacesRow() {
  // A change of nothing returns what is in force.
  const { value: gates, set } = useFetched<Partial<PrivacyGateSettings>>(() => window.jarnPrivacy.set({}), {})
  const [draft, setDraft] = useState('')
  const [error, setError] = useState('')
  // The list is missing until the first read, and counts as empty then.
  const places = gates.hiddenPlaces ?? []

  // Takes the whole list that is to hold, not one place. It never rejects: it returns whether the
  // change worked, so that `add` knows what to do with the draft. A success also clears the
  // message of an earlier failure.
  async function change(hiddenPlaces: string[]): Promise<boolean> {
    try {
      set(await window.jarnPrivacy.set({ hiddenPlaces }))
      setError('')
      return true
    } catch {
      setError('Could not change the list.')
      return false
    }
  }
  // Without `preventDefault` the form would load the page anew. The draft is emptied only after a
  // success, so the user needn't type it again after a failure.
  async function add(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (await change([...places, draft])) setDraft('')
  }

  return (
    <SettingsRow
      icon="eye"
      tint="red"
      title="Hidden sites and apps"
      about="Jarn never looks at these, such as your bank."
    >
      {places.length > 0 && (
        <ul className={styles.folders}>
          {places.map((place) => (
            <li key={place}>
              <span className={text.oneLine}>{place}</span>
              <Button
                small
                tone="plain"
                aria-label={`Remove ${place}`}
                onClick={() => change(places.filter((each) => each !== place))}
              >
                Remove
              </Button>
            </li>
          ))}
        </ul>
      )}
      <form className={styles.entry} onSubmit={add}>
        <Input
          aria-label="Site or app to hide"
          placeholder="bank.example"
          value={draft}
          onValueChange={setDraft}
        />
        <Button small type="submit" disabled={!draft.trim()}>
          Hide
        </Button>
      </form>
      <p className={text.note} data-tone="danger" role="status">
        {error}
      </p>
    </SettingsRow>
  )
}
