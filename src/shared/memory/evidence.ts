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

const ASKS_RE = phrase`\b(?:what|when|which|did|do|does|is|are|was|were|have|has|last|latest|recent|check|show|tell|remind)\b`
const ACTS_RE = phrase`^(?:(?:please|(?:can|could|would|will) you) )*(?:run|perform|start|create|open|merge|close|install|remove|
  enable|disable|set up|build|make|write|implement|design|fix|update|edit|refactor|deploy|add|generate|configure|develop|
  explain|teach|help|(?:show|tell) me how|how (?:do|does|can|could|should|would|will|to))\b`

/** An ask is of the first kind whose patterns all match. */
const KINDS: [EvidenceKind, ...RegExp[]][] = [
  ['greptile', /greptile/i],
  ['pull-request', /\b(?:prs?|pull requests?)\b/i, /\b(?:last|latest|recent|opened|merged|history|when)\b/i],
  ['audit', /\baudits?\b/i, /\b(?:last|latest|recent|history|when|did|done|completed)\b/i],
  [
    'git-history',
    /\b(?:git|commits?|repo(?:sitory)?|releases?|ship(?:ped)?|changed?|work(?:ed|ing) on)\b/i,
    /\b(?:history|timeline|last|latest|recent|when|what (?:did|have)|worked on)\b/i,
  ],
  ['git-history', /\b(?:recent|past) work (?:history|timeline)\b/i],
]

export function classifyMemoryEvidenceAsk(ask: string): EvidenceKind | undefined {
  if (!ASKS_RE.test(ask) || ACTS_RE.test(ask.trim())) return undefined
  return KINDS.find(([, ...patterns]) => patterns.every((pattern) => pattern.test(ask)))?.[0]
}
