/*
 * Supplies a prepared advisor note when the one written for a lesson can't be shown.
 * deriveFallbackCtoNote checks the length of the answer, then looks for the first rule whose words
 * occur in the ask, and returns that rule's texts as a note. The answer's content plays no part in
 * the choice. These texts don't pass through parseCtoNote, so its tone lint and length limits
 * don't apply to them.
 */
import type { CtoNote } from '../../../shared/island/records.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'

/**
 * Counted after trimming, and inclusive: an answer of exactly 80 characters still gets a note.
 */
const MIN_ANSWER_CHARS = 80

/** One that was written beforehand, for a subject of the ask. */
interface TechRule extends Omit<CtoNote, 'id'> {
  /**
   * Required here, although a CtoNote can do without one, because the id of the returned note is
   * built from it.
   */
  id: string
  /**
   * Tested against the ask alone. The lists below stand between word boundaries, so 'database'
   * doesn't match 'databases', and another form of a word needs its own entry, as deploy and
   * deployment have.
   */
  words: RegExp
}

/** The first one that fits is taken. */
const TECH_RULES: readonly TechRule[] = [
  {
    id: 'data-schema-rls',
    words: phrase`
      \b(?:database|schema|postgres|supabase|prisma|drizzle|migration|sql|rls|row level security|multi-tenant|multitenant)\b`,
    kind: 'best-practice',
    badge: 'Best practice',
    insight:
      'Lock in ownership boundaries, indexes, and rollback-safe migrations before writing application queries around a new schema.',
    question:
      'Should tenant isolation live in database RLS policies or an application-layer service boundary?',
    tryLabel: 'Review schema tradeoffs',
    tryAsk: 'Review the schema tradeoffs, indexing, and rollback plan for this data model.',
  },
  {
    id: 'auth-security',
    words: phrase`
      \b(?:auth|oauth|jwt|session|sso|rbac|permissions|webhook|billing|stripe|payments|secrets?)\b`,
    kind: 'decision',
    badge: 'Worth deciding',
    insight:
      'Keep authorization checks and billing or webhook verification server-side with idempotency keys so retries cannot double-apply state.',
    question: 'Do you want strict fail-closed verification here, or a staged rollout behind a feature flag?',
    tryLabel: 'Check security edge cases',
    tryAsk: 'List the top security and idempotency edge cases to cover before shipping this.',
  },
  {
    id: 'deploy-ci-infra',
    words: phrase`
      \b(?:deploy|deployment|ci/cd|github actions|docker|kubernetes|k8s|terraform|vercel|cloudflare|infra|observability|
      monitoring|staging)\b`,
    kind: 'optimal-setup',
    badge: 'Optimal setup',
    insight:
      'Separate preview or staging credentials from production early and pair each release step with a fast health check and clean rollback path.',
    question: 'What is the smallest automated check that should block a bad deploy before it reaches users?',
    tryLabel: 'Draft rollout checklist',
    tryAsk: 'Draft a lightweight staging, health-check, and rollback checklist for this setup.',
  },
  {
    id: 'architecture-api-setup',
    words: phrase`
      \b(?:architecture|system design|api design|graphql|rest api|trpc|monorepo|microservice|queue|worker|caching|redis|
      state management|electron|next\.?js|vite|typescript setup|react architecture)\b`,
    kind: 'open-question',
    badge: 'Open question',
    insight:
      'Keep the initial module boundary narrow and typed so you can swap transport, storage, or workers later without rewriting callers.',
    question: 'Which part of this flow is most likely to change first once real usage hits it?',
    tryLabel: 'Compare two options',
    tryAsk:
      'Compare the simplest production-ready option against the more scalable alternative for this architecture.',
  },
]

/** Returns the note for the subject of a technical ask. An answer of few words needs no advice. */
export function deriveFallbackCtoNote({ ask, answer }: { ask: string; answer: string }): CtoNote | null {
  const rule = answer.trim().length >= MIN_ANSWER_CHARS && TECH_RULES.find(({ words }) => words.test(ask))
  if (!rule) return null
  // Takes the pattern out, so the returned note holds no RegExp.
  const { words: _, id, ...note } = rule
  // The prefix sets these ids apart, as in 'fallback:auth-security'.
  return { ...note, id: `fallback:${id}` }
}
