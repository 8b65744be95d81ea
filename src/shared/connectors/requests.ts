import type { ConnectorGroup } from './groups.ts'

/** A server that the user adds by its address. */
export interface AddServerRequest {
  url: string
  name?: string
  /** The id of the user's own app at the service. */
  clientId?: string
  secret?: string
  preset?: string
}

export type AddServerResult =
  | { ok: true; service: string }
  /** `field` is the input at fault. */
  | { ok: false; error: string; field?: 'clientId' | 'key' }

/** The user's wish for a service that Jarn does not offer. */
export interface ServiceRequest {
  name: string
  note?: string
  group?: ConnectorGroup
  /** The catalog entry that is shown as coming soon. */
  service?: string
  source: 'soon' | 'input'
}

export type ServiceRequestResult =
  | { ok: true; sent: boolean /** How many requests still wait to be sent. */; queued?: number }
  | { ok: false; error: string }
