import { promisify } from 'node:util'
import { gunzip } from 'node:zlib'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { readJsonObject } from '../../../backend/reply-text.ts'
import type { AppStoreCredentials } from './credentials.ts'
import { signAppStoreJwt } from './token.ts'

const REPORT_TIMEOUT_MS = 15_000
const MAX_DETAIL_CHARS = 200
const MAX_ERROR_BYTES = 100_000
/** A report of a large account has some megabytes. More is no report, and would fill the memory. */
const MAX_REPORT_BYTES = 200_000_000
const GZIP = [0x1f, 0x8b]

/** The cells of one row, by the names of their columns. */
export type ReportRow = Readonly<Record<string, string>>

export interface FetchedReport {
  status: number
  /** Absent when there is no report. */
  rows?: ReportRow[]
  detail?: string
}

interface ReportDeps {
  fetch: typeof fetch
  now(): number
  /** Without a slash at its end. */
  base: string
  signal?: AbortSignal | undefined
}

/** Reads tab-separated text. Lines that are shorter than the first one are left out. */
export function parseTsv(text: string): ReportRow[] {
  const cells = (line: string) => line.split('\t').map((cell) => cell.trim())
  const [names = [], ...rows] = text
    .split(/\r?\n/)
    .filter((line) => line.trim())
    .map(cells)
  return rows
    .filter((row) => row.length >= names.length)
    .map((row) => Object.fromEntries(names.map((name, column) => [name, row[column] ?? ''])))
}

/** Rejects when Apple can't be reached. */
export async function fetchAppStoreReport(
  path: string,
  filters: Readonly<Record<string, string>>,
  credentials: AppStoreCredentials,
  { fetch: send, now, base, signal }: ReportDeps,
): Promise<FetchedReport> {
  const query = Object.entries(filters).map(
    ([name, value]) => `${encodeURIComponent(`filter[${name}]`)}=${encodeURIComponent(value)}`,
  )
  const timeout = AbortSignal.timeout(REPORT_TIMEOUT_MS)
  const response = await send(`${base}${path}?${query.join('&')}`, {
    headers: {
      Authorization: `Bearer ${await signAppStoreJwt(credentials, now())}`,
      Accept: 'application/a-gzip, application/json',
    },
    redirect: 'error',
    signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
  })
  const { status } = response
  if (!response.ok) {
    const [error] = objectsOf((await readJsonObject(response, MAX_ERROR_BYTES).catch(() => null))?.errors)
    const detail = textOr(asObject(error)?.detail, '') || textOr(asObject(error)?.title, '')
    return { status, ...(detail && { detail: detail.slice(0, MAX_DETAIL_CHARS) }) }
  }
  const body = Buffer.from(await response.arrayBuffer())
  if (!GZIP.every((byte, index) => body[index] === byte)) return { status, rows: parseTsv(body.toString()) }
  try {
    const unpacked = await promisify(gunzip)(body, { maxOutputLength: MAX_REPORT_BYTES })
    return { status, rows: parseTsv(unpacked.toString()) }
  } catch {
    return { status: 502, detail: 'The report could not be unpacked.' }
  }
}
