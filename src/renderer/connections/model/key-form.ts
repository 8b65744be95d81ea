import type { KeyField } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorKeyView, ConnectorView } from '../../../shared/connectors/views.ts'
import { ownLine } from '../../shared/platform-wording.ts'
import { displayName, stateOf } from './tile.ts'

const keyStaysLabel = (recipient: string) =>
  ownLine(`Kept on this Mac in its secure storage, and sent only to ${recipient}.`)

/** Says where the pasted key of a connected service is. */
export const keyStoredLine = ({ sendsTo }: ConnectorKeyView, mask?: string) =>
  ownLine(`Your key ${mask ?? ''} is stored on this Mac and sent only to ${sendsTo}.`.replace(/ {2,}/, ' '))

/** Says what disconnecting does to the key. */
export const keyDeleteNote = ({ revoke, sendsTo }: ConnectorKeyView) =>
  revoke === 'vendor-api'
    ? ownLine(`Disconnecting deletes the key from this Mac and revokes it at ${sendsTo}.`)
    : ownLine(
        `Disconnecting deletes the key from this Mac. It stays valid until you delete it at ${sendsTo}.`,
      )

export interface KeyForm {
  label: string
  help: string
  placeholder: string
  safety: string
  helpUrl?: string
  keyPageUrl?: string
  /** The inputs of a key that is made of several values. */
  fields?: KeyField[]
}

/** The form for a pasted key, while the service needs one. */
export function keyField(view: ConnectorView): KeyForm | undefined {
  const { staticKey } = view
  if (!staticKey || view.soon || stateOf(view) === 'connected') return undefined
  const { label, help, placeholder, helpUrl, keyPageUrl, fields } = staticKey
  return {
    label,
    help,
    placeholder: placeholder ?? `Paste your ${label}`,
    safety: keyStaysLabel(staticKey.sendsTo || displayName(view)),
    ...(helpUrl && { helpUrl }),
    ...(keyPageUrl && { keyPageUrl }),
    ...(fields && { fields }),
  }
}

/** The typed values by the field's id. A key of one value has the id "". */
export type KeyValues = Readonly<Record<string, string>>

/** Makes the one secret that is sent, or says what is missing. */
export function readSecret(
  { fields }: Pick<KeyForm, 'fields'>,
  values: KeyValues,
  name: string,
): { secret: string } | { error: string } {
  if (!fields) {
    const secret = values['']?.trim()
    return secret ? { secret } : { error: `Paste a key to connect ${name}.` }
  }
  const missing = fields.find(({ id }) => !values[id]?.trim())
  if (missing) return { error: `Fill in ${missing.label} to connect ${name}.` }
  return { secret: JSON.stringify(Object.fromEntries(fields.map(({ id }) => [id, values[id]!.trim()]))) }
}
