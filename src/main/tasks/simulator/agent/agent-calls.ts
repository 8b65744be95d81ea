/*
 * Talks to the agent over HTTP on a port of this computer. `connectAgent` opens a session first,
 * and every method of the returned object sends its request to an address below that session. All
 * requests pass through `call`, which unwraps the `value` of the reply or throws.
 */
import { asObject, numberOr, textOr } from '../../../../shared/util/json.ts'

const TIMEOUT_MS = 60_000
const STATUS_TIMEOUT_MS = 2000
/**
 * In seconds, unlike the limits above.
 */
const SWIPE_SECONDS = 0.4

interface PhoneFrame {
  x: number
  y: number
  width: number
  height: number
}

interface Point {
  x: number
  y: number
}

/** Calls of the agent on a simulated iPhone, in points of its screen. Rejections have the agent's own words. */
export interface PhoneAgent {
  /** The element tree of the app in front. */
  source(): Promise<string>
  /** A PNG picture in base64. */
  screenshot(): Promise<string>
  frame(): Promise<PhoneFrame>
  type(text: string): Promise<void>
  tap(at: Point): Promise<void>
  swipe(from: Point, to: Point): Promise<void>
}

/**
 * Sends a POST with JSON when there is a body, and a GET otherwise. An error can also come inside
 * `value`: a reply of `{ value: { error: "x", message: "No session" } }` throws "No session", even
 * with a status of 200. A reply that isn't JSON rejects as well.
 */
async function call(address: string, body?: object, timeoutMs = TIMEOUT_MS): Promise<unknown> {
  const response = await fetch(address, {
    signal: AbortSignal.timeout(timeoutMs),
    ...(body && {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    }),
  })
  const reply = asObject(await response.json())
  const failure = asObject(reply?.value)
  if (!response.ok || typeof failure?.error === 'string')
    throw new Error(textOr(failure?.message, '') || `The simulated iPhone answered with ${response.status}.`)
  return reply?.value
}

const addressOf = (port: number) => `http://127.0.0.1:${port}`

/**
 * Never rejects: a refused connection, a timeout and an error reply all give false, so it can be
 * asked repeatedly while the agent starts. The shorter limit keeps one unanswered request from
 * holding up such a loop for a minute.
 */
export const isAgentReady = (port: number): Promise<boolean> =>
  call(`${addressOf(port)}/status`, undefined, STATUS_TIMEOUT_MS).then(
    () => true,
    () => false,
  )

export async function connectAgent(port: number): Promise<PhoneAgent> {
  const capabilities = { alwaysMatch: { shouldTerminateApp: false }, firstMatch: [{}] }
  const opened = asObject(await call(`${addressOf(port)}/session`, { capabilities }))
  const session = `${addressOf(port)}/session/${textOr(opened?.sessionId, '')}`
  return {
    source: async () => textOr(await call(`${session}/source`), ''),
    screenshot: async () => textOr(await call(`${session}/screenshot`), ''),
    async frame() {
      const { x, y, width, height } = asObject(await call(`${session}/window/rect`)) ?? {}
      return { x: numberOr(x, 0), y: numberOr(y, 0), width: numberOr(width, 0), height: numberOr(height, 0) }
    },
    async type(text) {
      // Spreading splits by code point, not by UTF-16 unit, so an emoji made of a surrogate pair
      // stays one entry: "a😀" is sent as two keys, not three.
      await call(`${session}/wda/keys`, { value: [...text] })
    },
    async tap({ x, y }) {
      await call(`${session}/wda/tap`, { x, y })
    },
    async swipe(from, to) {
      await call(`${session}/wda/dragfromtoforduration`, {
        fromX: from.x,
        fromY: from.y,
        toX: to.x,
        toY: to.y,
        duration: SWIPE_SECONDS,
      })
    },
  }
}
