import type { KeyField } from './catalog-entry.ts'
import type { ConnectorGroup } from './groups.ts'

/** Whether Jarn may read the user's messages or mails. Only the messages have a choice of their own. */
export interface ReadChoice {
  on: boolean
  fullDiskAccess: 'granted' | 'denied' | 'unknown'
}

export interface ConnectorKeyView {
  label: string
  help: string
  placeholder?: string
  fields?: KeyField[]
  /** Who receives the key. */
  sendsTo: string
  helpUrl?: string
  revoke: 'link' | 'vendor-api'
  keyPageUrl?: string
}

export interface ConnectionView {
  id: string
  readOnly: boolean
  scopes: string[]
  connectedAt: number
  lastUsedAt?: number
  needsReauth: boolean
  /** A call needed wider access, which a new sign-in gives. */
  needsAccess?: true
  account?: string
  /** Says that the sign-in granted more than Jarn asked for. */
  grantNote?: string
  keyMask?: string
  /** How many tools Jarn may use. */
  toolCount?: number
  /** Absent when the service has no changes to turn on. */
  writesEnabled?: boolean
  /** The tools that are held back because their description changed. */
  changedTools?: string[]
}

/** A service as pages see it. */
export interface ConnectorView {
  service: string
  name: string
  icon: string
  group: ConnectorGroup
  /** It cannot be connected yet. Only `soonLabel` may follow. */
  soon?: true
  soonLabel?: string
  local?: true
  alwaysOn?: true
  addedByUser?: true
  /** The host of a server that is not built in. */
  host?: string
  /** Present when the service is connected with a pasted key. */
  staticKey?: ConnectorKeyView
  readChoice?: ReadChoice
  connection?: ConnectionView
}

/** A server that another app on this computer uses, and that the user could connect. */
export interface FoundServerView {
  key: string
  name: string
  icon: string
  host: string
  /** The names of those apps. */
  sources: string[]
  /** The catalog entry that the server belongs to. */
  service?: string
  readOnlyAvailable?: boolean
}
