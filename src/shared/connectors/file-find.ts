import type { FileDate, FileKind } from '../asks/local-sources/file-ask.ts'

export interface FileFindRequest {
  /** Words that must be in the file's name. */
  nameTerms?: string[]
  /** Words that must be in the name, or begin a word of the text. */
  textTerms?: string[]
  /** Words that must begin a word of the text. */
  contentTerms?: string[]
  kinds?: FileKind[]
  /** In milliseconds since 1970; `toMs` is exclusive. */
  window?: { fromMs: number; toMs?: number; field?: FileDate | 'any' }
  sortBy?: FileDate
  limit?: number
  /** Absolute folders. */
  scopes?: string[]
  timeoutMs?: number
  nowMs?: number
}

export interface FileHit {
  path: string
  name: string
  kind: string | null
  /** The system's name of the content type. */
  contentType: string | null
  lastUsed: string | null
  modified: string | null
  added: string | null
  size: number | null
}

export interface FileFindResult {
  ok: boolean
  error?: 'blocked' | 'spotlight_unavailable'
  /** The best first. */
  hits: FileHit[]
  /** How many there are without the limit. */
  total: number
  ms: number
  via: 'spotlight' | 'mdfind' | 'none'
  scopes: string[]
  /** The names answered the request, so the search of the texts was stopped. */
  contentSkipped?: true
  timedOut?: true
  noise?: number
}
