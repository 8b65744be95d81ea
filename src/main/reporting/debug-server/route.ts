import type { AppWindow } from '../../../platform/windows.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'

export interface DebugReply {
  /** Default 200. */
  status?: number
  /** A record with `ok`, and with `error` on failure, unless a page's reply is passed on. */
  body: unknown
}

/** Takes the request's body. An error is answered with 500. */
export type DebugRoute = (body: string) => DebugReply | Promise<DebugReply>

/** By method and path: "POST /island-eval". */
export type DebugRoutes = Readonly<Record<string, DebugRoute>>

export const refuse = (status: number, error: string): DebugReply => ({ status, body: { ok: false, error } })

/** Returns the body's fields, or none when it is not a JSON object. */
export const readFields = (body: string) => asObject(parseJson(body)) ?? {}

/** Returns undefined when the window or its page is gone. */
export const pageOf = (window: AppWindow | null) =>
  window && !window.isDestroyed() && !window.page.isDestroyed() ? window.page : undefined
