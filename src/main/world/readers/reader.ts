import type { FactDraft } from '../facts/fact.ts'

export const MINUTE_MS = 60_000
export const DAY_MS = 86_400_000

/** One source of facts. */
export interface WorldReader {
  source: string
  /** How often the source is read. */
  ttlMs: number
  timeoutMs?: number
  /** A list replaces the source's stored facts. Null means that it cannot be read now, and they stay. */
  read(signal: AbortSignal): Promise<FactDraft[] | null>
}
