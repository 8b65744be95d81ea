import type { IncomingHttpHeaders } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import type { z } from 'zod'
import type { StreamLine } from '../../src/shared/backend/protocol.ts'
import type { Accounts, Session } from './accounts.ts'
import type { Sql } from './database.ts'
import type { Mailbox } from './mailbox.ts'
import type { Outages } from './outages.ts'
import type { Records } from './records.ts'
import { Refusal } from './refusal.ts'
import type { RequestLog } from './request-log.ts'
import type { ServiceSettings } from './settings.ts'
import type { Tickets } from './tickets.ts'

/** What every endpoint works with. */
export interface Service {
  settings: ServiceSettings
  address(): string
  sql: Sql
  accounts: Accounts
  tickets: Tickets
  mailbox: Mailbox
  records: Records
  outages: Outages
  requests: RequestLog
}

export interface Call {
  url: URL
  headers: IncomingHttpHeaders
  body: Buffer
  /** The signed-in caller's session. */
  session?: Session
}

export interface Reply {
  status?: number
  headers?: Record<string, string>
  body?: string | Uint8Array | AsyncIterable<string | Uint8Array>
}

type Answer = Reply | Promise<Reply>

export interface Endpoint {
  /** "open" to anyone, to callers with the public "key", or to a signed-in "user". */
  access: 'open' | 'key' | 'user'
  maxBytes: number
  answer(call: Call, service: Service): Answer
}

export type Method = 'GET' | 'POST' | 'PATCH' | 'DELETE'
export type EndpointModule = { [M in Method]?: Endpoint }

export const MEGABYTE = 1_000_000

export const open = (answer: Endpoint['answer'], maxBytes = MEGABYTE): Endpoint => ({
  access: 'open',
  maxBytes,
  answer,
})

export const withKey = (answer: Endpoint['answer'], maxBytes = MEGABYTE): Endpoint => ({
  access: 'key',
  maxBytes,
  answer,
})

export const signedIn = (
  answer: (call: Call & { session: Session }, service: Service) => Answer,
  maxBytes = MEGABYTE,
): Endpoint => ({
  access: 'user',
  maxBytes,
  answer: (call, service) => answer(call as Call & { session: Session }, service),
})

/** For tests and tools: a web page that reaches for the controls, and so names its origin, is turned away. */
export const control = (answer: Endpoint['answer']): Endpoint =>
  open((call, service) => {
    if (call.headers.origin) throw new Refusal(403, 'not_for_pages', 'Web pages have no say here.')
    return answer(call, service)
  })

export function check<T>(schema: z.ZodType<T>, value: unknown): T {
  const result = schema.safeParse(value)
  if (result.success) return result.data
  const [issue] = result.error.issues
  throw new Refusal(
    400,
    'validation_failed',
    [issue?.path.join('.'), issue?.message].filter(Boolean).join(': '),
  )
}

export function parseBody(call: Call): unknown {
  try {
    return JSON.parse(call.body.toString())
  } catch {
    throw new Refusal(400, 'bad_json', 'The body is not JSON.')
  }
}

export const readJson = <T>(call: Call, schema: z.ZodType<T>): T => check(schema, parseBody(call))

export const readForm = <T>(call: Call, schema: z.ZodType<T>): T =>
  check(schema, Object.fromEntries(new URLSearchParams(call.body.toString())))

export const readQuery = <T>(call: Call, schema: z.ZodType<T>): T =>
  check(schema, Object.fromEntries(call.url.searchParams))

export const json = (value: unknown, status = 200): Reply => ({
  status,
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(value),
})

export const redirect = (to: string): Reply => ({ status: 303, headers: { location: to } })

/** The words of a text one by one, at the pace of someone who writes. */
export async function* paced(text: string, pauseMs: number): AsyncGenerator<string> {
  for (const [index, word] of (text.match(/\s*\S+/g) ?? []).entries()) {
    if (index > 0) await sleep(pauseMs)
    yield word
  }
}

/**
 * An answer as one JSON object or, for a caller that accepts "application/x-ndjson", as lines: its text
 * word by word while it is written, then the whole.
 */
export function answerInLines(call: Call, service: Service, text: string, answer: object): Reply {
  if (!call.headers.accept?.includes('application/x-ndjson')) return json(answer)
  const line = (piece: StreamLine) => `${JSON.stringify(piece)}\n`
  async function* lines() {
    for await (const d of paced(text, service.settings.streamPauseMs)) yield line({ d })
    yield line({ final: answer, status: 200 })
  }
  return { headers: { 'content-type': 'application/x-ndjson' }, body: lines() }
}
