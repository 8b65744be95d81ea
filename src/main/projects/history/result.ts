import type { MemoryEvidenceResult } from '../../../shared/memory/evidence.ts'

/** The project that a question is about. */
export interface HistoryProject {
  id: string
  name: string
  path?: string
  /** "owner/name" on GitHub. */
  repo?: string
}

export type EvidenceItem = MemoryEvidenceResult['evidence'][number]
/** The part of a result that differs between the kinds of questions. */
export type Answer = Pick<MemoryEvidenceResult, 'answer'> &
  Partial<Pick<MemoryEvidenceResult, 'status' | 'evidence' | 'limitations' | 'fallbackUrl'>>

export const dateLabel = (at: number): string =>
  new Date(at).toLocaleDateString('en-US', { year: 'numeric', month: 'long', day: 'numeric' })

/** The repository's page on GitHub. */
export const githubUrl = (repo: string, path = ''): string => `https://github.com/${repo}${path}`
