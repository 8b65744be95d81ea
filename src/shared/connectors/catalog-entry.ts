import type { ConnectorAuthMode } from './connection.ts'
import type { ConnectorGroup } from './groups.ts'

/** One of the values of a key that is made of several. */
export interface KeyField {
  id: string
  label: string
  placeholder?: string
  /** Shown as dots while it is typed. */
  secret?: boolean
  multiline?: boolean
}

/** How a pasted key is asked for, checked and revoked. */
export interface StaticKey {
  label: string
  help: string
  placeholder?: string
  fields?: KeyField[]
  /** An https address that answers whether the key works. */
  verifyUrl?: string
  /** The key opens an MCP server at the entry's endpoint. */
  mcp?: boolean
  helpUrl?: string
  /** Where the user makes a key. */
  keyPageUrl?: string
  /** Who receives the key, when it is not the service itself. */
  sendsTo?: string
  /** "vendor-api" when Jarn can revoke the key itself. Default "link". */
  revoke?: 'link' | 'vendor-api'
}

/** Tells by one of its arguments whether a tool reads or writes. */
export interface ReadCallRule {
  methodArg: string
}

// The tools of the recipes are named as the model sees them. An ask that a recipe fits needs no model.

export interface ListRead {
  tool: string
  /** Singular. */
  nouns: string[]
  /** The arguments that narrow the list to the user's own items. */
  mine?: Record<string, string>
  pageSize?: number
}

export interface SearchRead {
  tool: string
  /** A word that the ask must hold, when the service has more than the tool searches. In lower case. */
  place?: string
  /** The name of the query argument. */
  query: string
  nouns: string[]
  /** What a found item is called when it is spoken of. */
  noun: string
  pageSize?: number
  pageSizeArg?: string
}

export interface OverviewRead {
  steps: { tool: string; noun: string }[]
  /** An address with `{noun}` in place of the ids of the earlier steps. */
  link?: string
  rows?: number
}

export interface PinnedSignInServer {
  issuer: string
  authorizationEndpoint: string
  tokenEndpoint: string
  revocationEndpoint?: string
}

/** A service that can be connected: built in, on this computer, found in another app, or added by its address. */
export interface ConnectorCatalogEntry {
  /** Lower-case letters and digits. It begins the names of the service's tools. */
  id: string
  name: string
  /** A key of the marks in `renderer/shared/icons/marks`. */
  icon: string
  group: ConnectorGroup
  endpoint: string
  /** "custom" for a server that the user added by its address. */
  origin?: 'custom'
  /** The first one is tried first. */
  authModes: ConnectorAuthMode[]
  registeredClientId?: string
  /** The vendor admits only clients on a list of its own, and Jarn is not on it yet. */
  awaitingVendorAllowlist?: boolean
  scopeSets?: { read: string[]; write: string[] }
  /** The scopes are asked for in `user_scope`, because the service also grants tokens for bots. */
  userScopes?: boolean
  staticKey?: StaticKey
  local?: boolean
  /** A local source that needs no turning on. */
  alwaysOn?: boolean
  /** Listed only when it is connected. */
  hidden?: boolean
  /** The service has no changes to turn on. */
  noWrites?: boolean
  /** Used in place of `endpoint` while changes are off. */
  readOnlyEndpoint?: string
  /** By the server's own name of the tool. */
  readCalls?: Record<string, ReadCallRule>
  tokenExchange?: 'jarn-edge'
  /** The issuer that signs in the users of a service without an MCP server. */
  authServer?: string
  pinnedSignIn?: PinnedSignInServer
  /** The service has a REST interface of this kind, with a client and a sign-in of its own. */
  rest?: { kind: 'msgraph' }
  /** The tools that an ask about the service most likely needs. */
  hotTools?: string[]
  /** More names of the service. One with a capital is a product that is spoken of by itself, such as "Jira". */
  keywords?: string[]
  /** What people keep in the service. */
  topicWords?: string[]
  /**
   * The names that are everyday words as well, in lower case. Each has the phrases that show the everyday meaning, with
   * "_" for the name and "^" for the start of the ask.
   */
  everyday?: Record<string, string[]>
  /** What one order creates there, as in "create a Linear issue". */
  creates?: string[]
  /** The domains of the service's other sites. */
  sites?: string[]
  /** Its changes can move money. */
  movesMoney?: boolean
  /** The prefixes of a local source's tools, in place of its id. */
  namespaces?: string[]
  listRead?: ListRead
  searchRead?: SearchRead
  overviewRead?: OverviewRead
}
