/*
 * Shows a form for adding an MCP server by its address, and below it the servers found in other
 * apps. Submitting sends the trimmed fields to services.addServer; a success opens the new
 * service, and a result that names a field marks that field as invalid. A found server goes
 * through services.connectFound instead and lands in the same form if a field needs the user. Both
 * ways share the busy value in state, and while it is set neither can start.
 */
import { type FormEvent, useEffect, useState } from 'react'
import { CUSTOM_SERVER_PRESETS } from '../../../shared/connectors/presets.ts'
import type { AddServerRequest } from '../../../shared/connectors/requests.ts'
import type { FoundServerView } from '../../../shared/connectors/views.ts'
import { ownLine } from '../../shared/platform-wording.ts'
import { GlassInputError } from '../../ui/glass/surfaces/glass-input-error.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import { Field, FieldDescription, FieldLabel } from '../../ui/kit/forms/field.tsx'
import { Input } from '../../ui/kit/forms/input.tsx'
import { ADDING, type Services, type ServicesState } from '../services.ts'
import styles from './panel.module.css'
import { Fault, PanelPage } from './side-panel.tsx'

interface AddServerPanelProps {
  url: string
  services: Services
  state: ServicesState
  /** Shows the server that was added. */
  open(service: string): void
}

const EMPTY = { name: '', clientId: '', secret: '' }

interface FoundServersProps extends Pick<AddServerPanelProps, 'services' | 'state'> {
  connect(server: FoundServerView): void
}

function FoundServers({ services, state, connect }: FoundServersProps) {
  const { found, busy } = state
  // The void keeps the promise from being returned to React, which takes only a cleanup function
  // from an effect.
  useEffect(() => void services.findServers(), [services])
  if (found.length === 0) return null
  return (
    <section>
      <h3>{ownLine('Used by other apps on this Mac')}</h3>
      <ul className={styles.servers}>
        {found.map((server) => (
          <li key={server.key}>
            <span>
              {server.name}
              <small>{`${server.host}, in ${server.sources.join(' and ')}`}</small>
            </span>
            <Button
              small
              focusableWhenDisabled
              disabled={busy !== undefined}
              aria-label={`Connect ${server.name}`}
              onClick={() => connect(server)}
            >
              {busy === `${ADDING}:${server.key}` ? 'Waiting' : 'Connect'}
            </Button>
          </li>
        ))}
      </ul>
    </section>
  )
}

/** Adds any MCP server by its address. */
export function AddServerPanel({ url: startingUrl, services, state, open }: AddServerPanelProps) {
  const [url, setUrl] = useState(startingUrl)
  const [values, setValues] = useState(EMPTY)
  const [faulty, setFaulty] = useState<'clientId' | 'key'>()
  const { busy, error } = state
  // The match is exact apart from outer spaces and is made again as the user types, so the form
  // switches between preset and general fields with the address.
  const preset = CUSTOM_SERVER_PRESETS.find((each) => each.url === url.trim())
  // True for the form's own attempt only. While a found server connects, busy is ADDING plus a
  // colon and the server's key, so the submit button is disabled but doesn't say Connecting.
  // Cancel tests just the prefix and shows for both.
  const isAdding = busy === ADDING

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (busy !== undefined) return
    const { name, clientId, secret } = values
    // The secret leaves the form before the request starts, so another try needs it typed again.
    // The copy taken above still goes into the request.
    setValues({ ...values, secret: '' })
    // Blank optional fields are left out, not sent as empty strings: spreading the empty string
    // that && yields adds no property. A name of two spaces, for example, gives a request without
    // a name.
    const request: AddServerRequest = {
      url: url.trim(),
      ...(name.trim() && { name: name.trim() }),
      ...(clientId.trim() && { clientId: clientId.trim() }),
      ...(secret.trim() && { secret: secret.trim() }),
      ...(preset && { preset: preset.id }),
    }
    const result = await services.addServer(request)
    // A failure that names no field, or no result at all, clears an earlier mark.
    if (result?.ok && 'service' in result) open(result.service)
    else setFaulty(result && 'field' in result ? result.field : undefined)
  }
  /** A server that wants something of the user is filled into the form. */
  async function connectFound(server: FoundServerView): Promise<void> {
    const known = state.views?.find(({ service }) => service === server.service)
    // A service that takes a pasted key is connected on its own page, so no attempt starts here.
    if (known?.staticKey) return open(known.service)
    const result = await services.connectFound(server)
    if (!result || !('field' in result)) return
    setUrl(server.key)
    // Starting from EMPTY drops an ID or a secret that was typed for another server, so it can't
    // be sent to this one.
    setValues({ ...EMPTY, name: server.name })
    setFaulty(result.field)
  }
  // A plain function, not a component: a component defined in here would be a new type on each
  // render, and its input would lose the focus while the user types.
  const input = (id: keyof typeof EMPTY, type = 'text') => (
    <Input
      type={type}
      autoComplete="off"
      spellCheck={false}
      value={values[id]}
      onValueChange={(value) => setValues((typed) => ({ ...typed, [id]: value }))}
    />
  )
  return (
    <PanelPage title={preset ? `Set up ${preset.name}` : 'Add a server'}>
      <form className={styles.form} onSubmit={(event) => void submit(event)}>
        <p>Jarn works with every remote MCP server. It signs in if the server asks for it.</p>
        <Field>
          <FieldLabel>Address</FieldLabel>
          <Input
            data-autofocus
            required
            type="url"
            inputMode="url"
            spellCheck={false}
            placeholder="https://mcp.example.com"
            value={url}
            onValueChange={setUrl}
          />
          <GlassInputError>Enter the whole address, starting with https://</GlassInputError>
        </Field>
        {!preset && (
          <Field>
            <FieldLabel>Name (optional)</FieldLabel>
            {input('name')}
          </Field>
        )}
        <Field invalid={faulty === 'clientId'}>
          <FieldLabel>{preset?.clientIdLabel ?? 'App ID (only if the server asks for one)'}</FieldLabel>
          {input('clientId')}
          {preset && <FieldDescription>{preset.clientIdHelp}</FieldDescription>}
        </Field>
        {!preset && (
          <Field invalid={faulty === 'key'}>
            <FieldLabel>Key (only if the server asks for one)</FieldLabel>
            {input('secret', 'password')}
          </Field>
        )}
        <Fault>{error?.service === ADDING && error.text}</Fault>
        <div className={styles.buttons}>
          <Button type="submit" tone="ink" focusableWhenDisabled disabled={busy !== undefined}>
            {isAdding ? 'Connecting' : 'Connect'}
          </Button>
          {busy?.startsWith(ADDING) && (
            <>
              <span role="status">If your browser opens, finish signing in there</span>
              <Button tone="plain" onClick={() => void services.cancelAdding()}>
                Cancel
              </Button>
            </>
          )}
        </div>
      </form>
      <FoundServers services={services} state={state} connect={(server) => void connectFound(server)} />
    </PanelPage>
  )
}
