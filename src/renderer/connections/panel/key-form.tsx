/*
 * Renders the form for a pasted key and hands the typed values to connect. One values object,
 * keyed by field id, controls all inputs, so the ids have to differ within a form. Whether the key
 * works is decided outside; the form sees only isBusy, which changes the button's text, and
 * disabled, which blocks submitting.
 */
import { type FormEvent, useState } from 'react'
import type { KeyField } from '../../../shared/connectors/catalog-entry.ts'
import { Button } from '../../ui/kit/controls/button.tsx'
import { Field, FieldLabel } from '../../ui/kit/forms/field.tsx'
import { Input } from '../../ui/kit/forms/input.tsx'
import type { KeyForm, KeyValues } from '../model/key-form.ts'
import styles from './panel.module.css'

interface PastedKeyProps {
  form: KeyForm
  isBusy: boolean
  disabled: boolean
  connect(values: KeyValues): void
}

/** Takes a pasted key. Typed secrets are gone as soon as they are sent. */
export function PastedKey({ form, isBusy, disabled, connect }: PastedKeyProps) {
  const { label, help, placeholder, safety, helpUrl, keyPageUrl, fields } = form
  const [values, setValues] = useState<KeyValues>({})
  // A form without fields gets one secret field from its own label and placeholder.
  const shown: KeyField[] = fields ?? [{ id: '', label, placeholder, secret: true }]

  function submit(event: FormEvent): void {
    event.preventDefault()
    if (disabled) return
    // Keeps just the fields that aren't secret: with a site name and a token typed, the site name
    // stays for another try and the token is dropped.
    const open = shown.filter(({ secret }) => !secret).map(({ id }) => [id, values[id] ?? ''])
    setValues(Object.fromEntries(open))
    // values is still the object of this render, so connect gets the secrets although setValues
    // has just dropped them.
    connect(values)
  }
  const input = (
    { id, label: fieldLabel, placeholder: example, secret, multiline }: KeyField,
    index: number,
  ) => (
    <Field key={id}>
      <FieldLabel>{fieldLabel}</FieldLabel>
      <Input
        data-autofocus={index === 0 ? '' : undefined}
        type={secret ? 'password' : 'text'}
        autoComplete="off"
        spellCheck={false}
        placeholder={example}
        value={values[id] ?? ''}
        onValueChange={(value) => setValues((typed) => ({ ...typed, [id]: value }))}
        {...(multiline && { render: <textarea rows={3} className={secret ? styles.dots : undefined} /> })}
      />
    </Field>
  )
  const link = (address: string | undefined, text: string) =>
    address && (
      <a href={address} target="_blank" rel="noreferrer">
        {text}
      </a>
    )
  return (
    <form className={styles.form} onSubmit={submit}>
      <p>
        {help} {link(keyPageUrl, 'Open the page for keys')} {link(helpUrl, 'How to get one')}
      </p>
      {shown.map(input)}
      <p className={styles.note}>{safety}</p>
      <Button type="submit" tone="ink" disabled={disabled} focusableWhenDisabled>
        {isBusy ? 'Checking the key' : 'Connect'}
      </Button>
    </form>
  )
}
