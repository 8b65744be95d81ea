import { phrase, wholeWords } from '../util/phrase-pattern.ts'
import { isCurrent, isStatement, type MemoryItem, TASK_KINDS } from './item.ts'
import { keywordsOf, rootOf } from './keywords.ts'
import { retellingOf } from './retold.ts'

// The rules for saving and forgetting on the user's word, shared by the agent's memory tool and the page's commands.

const PREFERENCE_RE = phrase`^(?:i|my)\s+(?:now\s+)?(?:prefer|like|use|always|usually|favou?rite)\b`
const FORGET_FRAMING = new Set(
  keywordsOf('forget remove delete erase remember memory memories saved fact said told thing'),
)

const OWN_SUBJECT_RE = /^(?:my|our|i) /i
const OWN_THING_RE = phrase`^(?:my|our|(?:the )?user's) `
const EARLIER_WORDS = ['old', 'previous', 'former', 'earlier']

export const statementKindOf = (text: string) => (PREFERENCE_RE.test(text) ? 'preference' : 'fact')

export const forgetTerms = (subject: string): string[] =>
  keywordsOf(subject).filter((word) => !FORGET_FRAMING.has(word))

/** The items that hold every term. With `partial`, those that hold the most, provided that is at least half. */
export function forgetCandidates(
  current: readonly MemoryItem[],
  terms: readonly string[],
  partial: boolean,
): MemoryItem[] {
  const roots = new Set(terms.map(rootOf))
  const hits = current.map(
    ({ text }) =>
      new Set(
        keywordsOf(text)
          .map(rootOf)
          .filter((root) => roots.has(root)),
      ).size,
  )
  const best = hits.reduce((most, count) => Math.max(most, count), 0)
  const least = Math.max(1, partial ? Math.ceil(roots.size / 2) : roots.size)
  return best >= least ? current.filter((_, at) => hits[at] === best) : []
}

/** The statements that the user may mean. Those that have been replaced count only when no current one fits. */
export function statementsToForget(
  items: readonly MemoryItem[],
  subject: string,
  partial: boolean,
): MemoryItem[] {
  const terms = forgetTerms(subject)
  const [current = [], replaced = []] = [true, false].map((wanted) =>
    items.filter((item) => isStatement(item) && isCurrent(item) === wanted),
  )
  if (terms.length === 0) return []
  // "My old address" is the one that was replaced, unless a current note speaks of something old.
  const subjectTerms = terms.filter((term) => !EARLIER_WORDS.includes(term))
  if (subjectTerms.length < terms.length && forgetCandidates(current, terms, false).length === 0)
    return subjectTerms.length > 0 ? forgetCandidates(replaced, subjectTerms, false) : []
  // Half of the words is enough, but "my work email" must not take "my email is …" with it.
  const [first = ''] = OWN_THING_RE.test(subject) ? terms.map(rootOf) : []
  const fitting = forgetCandidates(current, terms, partial).filter(
    ({ text }) => !first || keywordsOf(text).map(rootOf).includes(first),
  )
  const found = fitting.length > 0 ? fitting : forgetCandidates(replaced, terms, false)
  // "My phone number" is not "my wife's phone number".
  const own = OWN_SUBJECT_RE.test(subject) ? found.filter(({ text }) => wholeWords(subject).test(text)) : []
  return own.length > 0 ? own : found
}

/** A note's earlier values, and the records of asks that tell it or them. */
export function tracesOf(note: MemoryItem, items: readonly MemoryItem[]): MemoryItem[] {
  const versions = new Set([note])
  for (const { id } of versions) for (const item of items) if (item.supersededBy === id) versions.add(item)
  const texts = [...versions].map(({ text }) => text)
  const retelling = retellingOf(texts)
  const tellsOne = ({ kind, text }: MemoryItem) =>
    TASK_KINDS.includes(kind) &&
    (retelling(text) === 'all' || texts.some((version) => wholeWords(version).test(text)))
  return items.filter((item) => item.id !== note.id && (versions.has(item) || tellsOne(item)))
}
