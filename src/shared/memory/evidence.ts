import { stripRequestWords } from '../asks/lead-ins.ts'
import { phrase } from '../util/phrase-pattern.ts'

export type EvidenceKind = 'greptile' | 'pull-request' | 'audit' | 'git-history'

/** What the main process found in a project's dated records. */
export interface MemoryEvidenceResult {
  status: 'ok' | 'unavailable' | 'ambiguous'
  kind: EvidenceKind
  observedAt: number
  answer: string
  evidence: {
    id: string
    kind?: 'audit' | 'commit' | 'pull-request'
    label: string
    detail?: string
    eventAt?: number
    observedAt: number
    project?: string
    revision?: string
    status?: string
    url?: string
    source: 'git' | 'github' | 'background-task'
  }[]
  limitations: string[]
  project?: { name: string }
  /** The repository's pull-request list, when the command-line read failed. */
  fallbackUrl?: string
}

export type ReadEvidence = (query: { ask: string }) => Promise<MemoryEvidenceResult>

const QUESTION = phrase`(?:what|when|which|who|how many|did|does|is|are|was|were|has|(?:do|have) (?:i|we|you|they)|
  (?:show|tell me)(?!(?: me)? how))\b`
/** What is asked for, without a question: "latest commits in garden", but not "The last commit was wrong, undo it". */
const WANTED = phrase`(?:(?:the|my|our) )?(?:
  (?:last|latest|(?:most )?recent|past) (?:\w+ ){0,2}(?:commits?|prs?|pull requests?|audits?|releases?|work history|work timeline)|
  (?:git|commit|repo(?:sitory)?|work|release|pr|pull request|audit) (?:history|timeline))(?=$| (?:in|of|for|on|from|since|at)\b)`
const ASKS_RE = phrase`^(?:${QUESTION}|${WANTED})`

/** An ask is of the first kind whose patterns all match. */
const KINDS: [EvidenceKind, ...RegExp[]][] = [
  ['greptile', /greptile/i],
  ['pull-request', /\b(?:prs?|pull requests?)\b/i, /\b(?:last|latest|recent|opened|merged|history)\b/i],
  ['audit', /\baudits?\b/i, /\b(?:last|latest|recent|history|did|done|completed)\b/i],
  [
    'git-history',
    /\b(?:git|commits?|repo(?:sitory)?|releases?|ship(?:ped)?|changed?|work(?:ed|ing) on)\b/i,
    /\b(?:history|timeline|last|latest|recent|when (?:did|was|were|have|has)|what (?:did|have)|worked on)\b/i,
  ],
  ['git-history', /\b(?:recent|past) work (?:history|timeline)\b/i],
]

export function classifyMemoryEvidenceAsk(ask: string): EvidenceKind | undefined {
  if (!ASKS_RE.test(stripRequestWords(ask))) return undefined
  return KINDS.find(([, ...patterns]) => patterns.every((pattern) => pattern.test(ask)))?.[0]
}
