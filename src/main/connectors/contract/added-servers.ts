import type { AddServerRequest, AddServerResult } from '../../../shared/connectors/requests.ts'

/** A remote MCP server that another app on this computer uses. */
export interface FoundServer {
  /** Its cleaned address. */
  key: string
  name: string
  url: string
  transport: 'sse' | 'http'
  /** The names of the apps whose settings list it. */
  sources: string[]
  /** The catalog entry that it belongs to. */
  catalogId?: string
}

/** The servers beside the built-in services. */
export interface AddedServers {
  /** Reads the settings of the other apps. */
  found(): Promise<FoundServer[]>
  /** Connects a found server, like one that the user adds. Rejects with a sentence for the user. */
  connectFound(key: string): Promise<AddServerResult>
  /** Never rejects. */
  add(request: AddServerRequest): Promise<AddServerResult>
  /** Signs out of a server that the user added and forgets it. Returns false for any other. */
  remove(service: string): Promise<boolean>
}
