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
  message: string
  retryAfterMs?: number
  /** The same wait in seconds, which is how the planner client reads it. */
  retry_after?: number
}

/**
 * A streamed answer. A caller that sends "accept: application/x-ndjson" gets the answer as lines of JSON:
 * pieces of its text while it is written, then the whole.
 */
export type StreamLine = { d: string } | { final: object; status: number }
