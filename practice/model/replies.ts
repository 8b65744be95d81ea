import type { RequestKind } from './request.ts'

export interface ToolCall {
  name: string
  input: object
  /** "computer" for a member of the computer toolset. */
  toolset?: string
}

/**
 * What the model says: a JSON value as text, plain text, tool calls, or text followed by tool calls. A model that thinks
 * says the latter in a thinking block, whose text it shows only on request.
 */
export interface ModelReply {
  json?: unknown
  text?: string
  calls?: ToolCall[]
  /** What the request and the reply are said to have taken, so that they have a price. The defaults fit their lengths. */
  inputTokens?: number
  outputTokens?: number
  /** Writes only half of the last call's input, and ends as if it were whole. */
  breaksOff?: boolean
  /** Ends the reply early. With "max_tokens" its last call or text is only half there. */
  stop?: 'max_tokens' | 'refusal' | 'model_context_window_exceeded'
}

export interface QueuedReply extends ModelReply {
  /** The kind of request that gets it. The default is "plan". */
  kind?: RequestKind
  /** Answers with this HTTP status instead, such as 401, 429 or 529. */
  status?: number
  retryAfterSeconds?: number
  /**
   * "cut" ends the stream after the reply's content but before the message's end. "stall" sends the first piece and
   * then nothing. Without `json`, `text` or `calls` they apply to the script's own reply.
   */
  fault?: 'cut' | 'stall'
  /** Holds back the last piece of the reply until this settles. */
  holdUntil?: Promise<unknown>
}
