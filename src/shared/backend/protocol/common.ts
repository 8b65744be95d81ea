// The files of this folder describe what the application and the service send each other. A request is a schema,
// which the service validates with, and a type of the same name for its sender. The application imports only
// types from here and validates every reply itself.
//
// Unless stated otherwise a request is a JSON body with the headers "apikey" (the public key) and
// "authorization" ("Bearer " and the user's access token or, when nobody is signed in, the public key).
import { z } from 'zod'

export const text = z.string().min(1)

/** The error body of every path outside "/auth/v1". */
export interface ServiceRefusal {
  success: false
  error: string
  /** The same word as `error`. */
  kind: string
  /** Only the user can end the refusal, and the message tells them how. */
  lasting?: true
  message: string
  retryAfterMs?: number
  /** The same wait in seconds, which is how the planner client reads it. */
  retry_after?: number
}

/**
 * A line of a streamed answer. With "accept: application/x-ndjson" the caller gets pieces of the text as they
 * are written, then the final answer.
 */
export type StreamLine = { d: string } | { final: object; status: number }
