/** A tool of a connected service, as far as the service tool reads it. */
export interface ConnectorTool {
  name: string
  service: string
  write: boolean
  /** A JSON schema. It comes from the service, so any member may be missing or malformed. */
  inputSchema?: unknown
}
