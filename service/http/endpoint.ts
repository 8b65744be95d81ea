/*
 * Defines what an endpoint is and the helpers that endpoints are built from. An endpoint states
 * who may call it and how large a body it takes, and its `answer` turns a `Call` and the shared
 * context into a `Reply`. The reading helpers turn the body or the query into checked values and
 * throw a `Refusal` with status 400 for input that does not fit.
 */
import type { IncomingHttpHeaders } from 'node:http'
import type { z } from 'zod'
import type { Accounts, Session } from '../accounts/accounts.ts'
import type { AccountMail } from '../accounts/mail.ts'
import type { Tickets } from '../accounts/tickets.ts'
import type { Frames } from '../computer-use/frames.ts'
import type { Records } from '../records/records.ts'
import type { ServiceSettings } from '../settings.ts'
import type { Sql } from '../tables/database.ts'
import { Refusal } from './refusal.ts'

/** The context of every endpoint. */
export interface Service {
  settings: ServiceSettings
  address(): string
  sql: Sql
  accounts: Accounts
  tickets: Tickets
  mail: AccountMail
  records: Records
  frames: Frames
}

export interface Call {
  url: URL
  headers: IncomingHttpHeaders
  body: Buffer
  /** Aborts when the caller closes the connection. */
  signal: AbortSignal
  /** The signed-in caller's session. */
  session?: Session
}

/**
 * A body can be an async iterable, for a reply that is written in pieces.
 */
export interface Reply {
  status?: number
  headers?: Record<string, string>
  body?: string | Uint8Array | AsyncIterable<string | Uint8Array>
}

type Answer = Reply | Promise<Reply>

export interface Endpoint<Context = Service> {
  /** "open" to anyone, to callers with the public "key", or to a signed-in "user". */
  access: 'open' | 'key' | 'user'
  maxBytes: number
  answer: (call: Call, service: Context) => Answer
}

export type Method = 'GET' | 'HEAD' | 'POST' | 'PATCH' | 'DELETE'
/**
 * The keys are method names, so a module can export its endpoints as `GET` or `POST`.
 */
type EndpointModule<Context = Service> = { [M in Method]?: Endpoint<Context> }

/** Endpoints by path. A path that ends in "/*" matches everything below it. A module loads at its first call. */
export type EndpointTable<Context = Service> = Record<string, () => Promise<EndpointModule<Context>>>

export const MEGABYTE = 1_000_000

export const open = <Context = Service>(
  answer: Endpoint<Context>['answer'],
  maxBytes = MEGABYTE,
): Endpoint<Context> => ({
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
  // The cast asserts what the types cannot show: whoever runs a "user" endpoint must have set the
  // session before calling `answer`.
  answer: (call, service) => answer(call as Call & { session: Session }, service),
})

export function check<T>(schema: z.ZodType<T>, value: unknown): T {
  const result = schema.safeParse(value)
  if (result.success) return result.data
  // Only the first issue is reported, with its path, as in "elements.0.label: ...". An issue with
  // the value as a whole has an empty path, which `filter` drops so that no colon is left in
  // front.
  const [issue] = result.error.issues
  throw new Refusal(
    400,
    'validation_failed',
    [issue?.path.join('.'), issue?.message].filter(Boolean).join(': '),
  )
}

/**
 * An empty body is refused as well, since it does not parse as JSON.
 */
export function parseBody(call: Call): unknown {
  try {
    return JSON.parse(call.body.toString())
  } catch {
    throw new Refusal(400, 'bad_json', 'The body is not JSON.')
  }
}

export const readJson = <T>(call: Call, schema: z.ZodType<T>): T => check(schema, parseBody(call))

/**
 * Every value arrives as a string, so a schema that wants a number must convert it. When a name
 * occurs twice, the last value wins.
 */
export const readForm = <T>(call: Call, schema: z.ZodType<T>): T =>
  check(schema, Object.fromEntries(new URLSearchParams(call.body.toString())))

export const readQuery = <T>(call: Call, schema: z.ZodType<T>): T =>
  check(schema, Object.fromEntries(call.url.searchParams))

export const json = (value: unknown, status = 200): Reply => ({
  status,
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(value),
})

/**
 * A 303 makes the browser load the new address with GET, also after a POST.
 */
export const redirect = (to: string): Reply => ({ status: 303, headers: { location: to } })
