/*
 * Turns a thrown value into a short text for a log, such as "TypeError ECONNRESET http=503". The
 * message is searched for a status but never copied.
 */
import { asObject } from '../../../shared/util/json.ts'

const CODE = /^[\w.-]{1,40}$/
const STATUS_IN_TEXT = /\b(?:http|status|answered|returned)[ (]{0,3}(\d{3})\b/i

/** An error's class, code and HTTP status, for a log. Its message may hold private data. */
export function errorReason(error: unknown): string {
  if (typeof error === 'string') return 'error'
  if (!(error instanceof Error)) return typeof error
  const { kind, code, status } = asObject(error) ?? {}
  const name = error.name && error.name !== 'Error' ? error.name : error.constructor.name || 'Error'
  const known = [kind, code].find((each) => typeof each === 'string' || typeof each === 'number')
  // "answered (503)" gives 503. Without a match this is NaN, which fails both comparisons below,
  // so the http part drops out.
  const http = typeof status === 'number' ? status : Number(STATUS_IN_TEXT.exec(error.message)?.[1])
  return [
    name,
    known !== undefined && CODE.test(String(known)) && String(known),
    http >= 100 && http < 600 && `http=${http}`,
  ]
    .filter(Boolean)
    .join(' ')
}
