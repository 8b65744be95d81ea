import type { ToolDefinition } from '../../../shared/backend/protocol/worker-turn.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { CallContext, ConnectorCallResult } from './tool.ts'

export interface TaskToolsOptions extends Pick<CallContext, 'userWaits'> {
  /** Without it, every connected service. */
  services?: readonly string[]
  /** Read at every call: the user may take an approval back while the task runs. */
  standingGrants?(): NonNullable<CallContext['standingGrants']>
}

export interface OfferedTools {
  tools: ToolDefinition[]
  /** The names of the tools that the goal most likely needs. */
  hot: string[]
  /** The services whose tools could not all be listed. */
  incomplete?: { service: string; reason: string }[]
  /** The services that need a new sign-in. */
  signedOut?: { service: string; name: string }[]
}

/** The connected services as one task sees them. */
export interface TaskTools {
  definitions(goal: string): Promise<OfferedTools>
  /** Returns the text for the model. An error may carry `serviceMessage`, the service's own words. */
  call(name: string, input: JsonObject, signal?: AbortSignal, onSent?: CallContext['onSent']): Promise<string>
  /** Like `call`, with the whole result. */
  callFull(
    name: string,
    input: JsonObject,
    signal?: AbortSignal,
    onSent?: CallContext['onSent'],
  ): Promise<ConnectorCallResult>
  /** Whether a call with this input only reads. */
  isReadOnly(name: string, input: JsonObject): boolean
  owns(name: string): boolean
  /** The tool's service and its spoken name. */
  serviceOf(name: string): { service: string; name: string } | undefined
  /** Marks the later writes of the task as made after reading outside content. */
  sawUntrusted(): void
}
