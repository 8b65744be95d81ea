import { phrase, wholeWords } from '../util/phrase-pattern.ts'
import { isCurrent, isStatement, type MemoryItem, TASK_KINDS } from './item.ts'
import { keywordsOf, rootOf } from './keywords.ts'
import { retellingOf } from './retold.ts'

// The rules for saving and forgetting on the user's word, shared by the agent's memory tool and the page's commands.

const PREFERENCE_RE = phrase`^(?:i|my)\s+(?:now\s+)?(?:prefer|like|use|always|usually|favou?rite)\b`
const FORGET_FRAMING = new Set(
  keywordsOf('forget remove delete erase remember memory memories saved fact said told thing preference'),
)

const OWN_RE = /^(?:my|our|i|(?:the )?user['’]s) /i
const OTHERS_RE = /\b(?!(?:user|it|that|there|he|she|who|what)['’])(\p{L}+)['’]s /giu
const EARLIER_RE = phrase`\b(?:old|previous|former|earlier) (?=\S)`
/** "My current home address" is "my address", and "my work email" is not "my email". */
const NEEDLESS_RE = phrase`\b(?:new|current|home) (?=\S)|\b(?:phone|telephone) (?=number)|(?<=\be-?mail) address\b`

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

/** The statements that hold all the subject's words. "My phone number" is not "my wife's phone number". */
function statementsAbout(statements: readonly MemoryItem[], subject: string): MemoryItem[] {
  const found = forgetCandidates(statements, forgetTerms(subject), false)
  if (!OWN_RE.test(subject)) return found
  const own = found.filter(({ text }) => wholeWords(subject).test(text))
  const isOthers = ({ text }: MemoryItem) =>
    [...text.matchAll(OTHERS_RE)].some(([, owner = '']) => !wholeWords(owner).test(subject))
  return own.length > 0 ? own : found.filter((item) => !isOthers(item))
}

/** The statements that the user may mean. Those that have been replaced count only when no current one fits. */
export function statementsToForget(
  items: readonly MemoryItem[],
  subject: string,
  partial: boolean,
): MemoryItem[] {
  const statements = items.filter(isStatement)
  const current = statements.filter((item) => isCurrent(item))
  const replaced = statements.filter((item) => !isCurrent(item))
  const exact = statementsAbout(current, subject)
  if (exact.length > 0) return exact

  // "My old address" is the one that was replaced, but "my old Volvo" can be the car that is saved.
  const earlier = subject.replace(new RegExp(EARLIER_RE, 'gi'), '')
  if (earlier !== subject) {
    const found = statementsAbout(replaced, earlier)
    return found.length > 0
      ? found
      : statementsAbout(current, earlier).filter(({ text }) => retellingOf([text])(earlier))
  }

  const near = partial ? statementsAbout(current, subject.replace(new RegExp(NEEDLESS_RE, 'gi'), '')) : []
  if (near.length > 0) return near
  // Half of the words would take "I work at Contoso" for "my work email".
  const similar = partial
    ? forgetCandidates(current, forgetTerms(subject), true).filter(
        ({ text }) => !OWN_RE.test(subject) || retellingOf([text])(subject) === 'all',
      )
    : []
  return similar.length > 0 ? similar : statementsAbout(replaced, subject)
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
