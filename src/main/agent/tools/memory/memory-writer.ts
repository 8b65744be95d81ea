import type { MemorySnapshot, MemoryWriteInput } from '../../../../shared/ipc/memory.ts'
import { withDates } from '../../../../shared/memory/dated-text.ts'
import {
  asMemoryRecords,
  isCurrent,
  isFresh,
  isStatement,
  type MemoryItem,
} from '../../../../shared/memory/item.ts'
import { keywordsOf } from '../../../../shared/memory/keywords.ts'
import { cleanLearnedRule, ruleClaimKey } from '../../../../shared/memory/learned.ts'
import { looksSecret, SECRET_LINE } from '../../../../shared/memory/looks-secret.ts'
import { plainStatement } from '../../../../shared/memory/same-claim.ts'
import { newMemoryId, sanitize } from '../../../../shared/memory/sanitize.ts'
import { applySupersession } from '../../../../shared/memory/slots.ts'
import { speakableText } from '../../../../shared/memory/speakable-text.ts'
import {
  forgetTerms,
  statementKindOf,
  statementsToForget,
  tracesOf,
} from '../../../../shared/memory/statements.ts'
import { memorySyncNoticeLine } from '../../../../shared/memory/sync-health.ts'
import { numberOr } from '../../../../shared/util/json.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import type { StepRefusal, ToolReceipt } from '../../loop/tool-contract.ts'
import { factOfRow, projectOfRow } from './memory-rows.ts'
import { type MemoryWriteRequest, refusal } from './memory-write-tool.ts'

const SAVE_PREFIX_RE = phrase`^(?:please )?(?:(?:remember|memori[sz]e|keep in mind|don't forget)(?: that)?|(?:note|save) that)(?:[:,]? |$)`
const FORGET_MAX = 5
const SAVED_SALIENCE = 0.9

export interface WriterStore {
  scope(): Promise<string | null>
  snapshot(): Promise<MemorySnapshot>
  write(input: MemoryWriteInput): Promise<{ ok: boolean }>
}

const currentStatements = ({ items }: MemorySnapshot) =>
  asMemoryRecords(items).filter((item) => isStatement(item) && isCurrent(item) && isFresh(item))

const factIn = (text: string): string => speakableText(text.replace(SAVE_PREFIX_RE, ''))

/** The saved facts that the words name, or why none of them can be forgotten. */
function factsNamed(items: readonly MemoryItem[], text: string): MemoryItem[] | StepRefusal {
  // The planner copies a fact from its row, whose marks are not part of the fact.
  const subject = factIn(factOfRow({ text }))
  const project = projectOfRow({ text })
  if (forgetTerms(subject).length === 0) return { error: 'no_subject', out: 'name the saved fact to forget' }
  // Another project may have the same fact.
  const isNamed = ({ text: saved, entities }: MemoryItem) =>
    plainStatement(saved) === plainStatement(subject) && (!project || entities.project === project)
  // "I like tea" does not mean "I like tea with milk" where both are saved.
  const named = items.filter((item) => isStatement(item) && isCurrent(item) && isNamed(item))
  const found = named.length > 0 ? named : statementsToForget(items, subject, true)
  return found.length > FORGET_MAX
    ? { error: 'too_many', out: `that matches ${found.length} saved facts; ask which one` }
    : found
}

/** Finds what a step would forget, before the user is asked about it. Resolves to null while memory is off. */
export const createFactFinder =
  (store: Pick<WriterStore, 'scope' | 'snapshot'>) =>
  async (text: string): Promise<string[] | StepRefusal | null> => {
    if (!(await store.scope())) return null
    const found = factsNamed(asMemoryRecords((await store.snapshot()).items), text)
    return 'error' in found ? found : [...new Set(found.map((item) => item.text))]
  }

async function forget(store: WriterStore, snapshot: MemorySnapshot, text: string): Promise<ToolReceipt> {
  const items = asMemoryRecords(snapshot.items)
  const found = factsNamed(items, text)
  if ('error' in found) return refusal(found.error, found.out)
  if (found.length === 0)
    return { ok: true, out: 'no saved fact matches that; nothing to forget', data: { forgotten: [] } }

  const traces = found.flatMap((note) => tracesOf(note, items))
  const forgotten = [...new Set([...found, ...traces].map(({ id }) => id))]
  const { ok } = await store.write({ scope: snapshot.scope, forgotten })
  if (!ok) return refusal('not_confirmed', 'could not confirm every fact was forgotten')
  return {
    ok,
    out: `forgot: ${found.map(({ text }) => text).join(' | ')}`.slice(0, 1000),
    data: { forgotten },
  }
}

/** The one saved fact that the user corrects. Several facts that fit stay, since nobody has named one of them. */
function correctedFact(snapshot: MemorySnapshot, replaces = ''): string | undefined {
  const found = replaces ? statementsToForget(asMemoryRecords(snapshot.items), replaces, true) : []
  return found.length === 1 ? found[0]!.id : undefined
}

async function save(
  store: WriterStore,
  snapshot: MemorySnapshot,
  text: string,
  { replaces, always }: Pick<MemoryWriteRequest, 'replaces' | 'always'>,
): Promise<ToolReceipt> {
  const now = Date.now()
  // A rule that fails the checks for rules stays a fact.
  const claimKey = always && cleanLearnedRule(text) ? ruleClaimKey(text) : undefined
  const kind = claimKey ? 'preference' : statementKindOf(text)
  const existing = currentStatements(snapshot).find(
    (item) => item.kind === kind && plainStatement(item.text) === plainStatement(text),
  )
  const salience = Math.max(numberOr(existing?.salience, 0), SAVED_SALIENCE)
  const refreshed = {
    text,
    lastUsedAt: now,
    keywords: keywordsOf(text),
    salience,
    ...(claimKey && { claimKey, pinned: true }),
  }
  const origin = { source: 'explicit', sourceLabel: 'You asked Jarn to remember this' }
  const item = existing
    ? { ...existing, ...refreshed }
    : sanitize({ id: newMemoryId(), kind, ...refreshed, ...origin, createdAt: now, validFrom: now })!

  // Otherwise a corrected fact would conflict with the old one, and neither would be recalled.
  const copies = asMemoryRecords(snapshot.items).map((stored) => ({ ...stored }))
  const corrected = correctedFact(snapshot, replaces)
  const replaced = applySupersession(copies, item, now, corrected)
  const changedFields = Object.fromEntries([
    ...(existing ? [[item.id, Object.keys(refreshed)]] : []),
    ...replaced.map(({ id }) => [id, ['validTo', 'supersededBy']]),
  ])
  const { ok } = await store.write({ scope: snapshot.scope, items: [item, ...replaced], changedFields })
  if (!ok) return refusal('not_saved', 'the memory store did not confirm the save; nothing is remembered')
  const notice = memorySyncNoticeLine(snapshot.sync)
  return { ok, out: `saved: ${text}${notice ? ` (${notice})` : ''}`, data: { id: item.id, text } }
}

/** Sends only what it changes, so that another window's change since the snapshot is not undone. */
export function createMainMemoryWriter(store: WriterStore) {
  return async function write(
    { action, text, scope, ...how }: MemoryWriteRequest,
    signal?: AbortSignal,
  ): Promise<ToolReceipt> {
    if (signal?.aborted) return refusal('cancelled')
    const scopeNow = await store.scope().catch(() => null)
    if (!scopeNow) return refusal('memory_off', 'Jarn memory is off, so nothing was saved or changed')
    const snapshot = await store.snapshot().catch(() => null)
    if (scopeNow !== scope || snapshot?.scope !== scope)
      return refusal('account_changed', 'the signed-in account changed; nothing was saved')

    const fact = factIn(text)
    if (!fact) return refusal('no_text')
    if (action === 'forget') return forget(store, snapshot, text)
    if (looksSecret(text) || looksSecret(fact)) return refusal('secret', SECRET_LINE)
    if (fact.endsWith('?')) return refusal('not_a_fact', 'memory_write saves a statement, not a question')
    return save(store, snapshot, withDates(fact), how)
  }
}
