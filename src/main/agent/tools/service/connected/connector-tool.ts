import type { ConnectorToolFacts } from '../../../../../shared/safety/writes-data.ts'

/** A tool of a connected service, as far as the service tool reads it. */
export interface ConnectorTool extends ConnectorToolFacts {
  service: string
  /** A JSON schema. It comes from the service, so any member may be missing or malformed. */
  inputSchema?: unknown
}
