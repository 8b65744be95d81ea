import { escapeRegExp, phrase, wholeWords } from '../util/phrase-pattern.ts'
import { isCurrent, isStatement, type MemoryItem, TASK_KINDS } from './item.ts'
import { keywordsOf, rootOf } from './keywords.ts'
import { retellingOf } from './retold.ts'
import { plainStatement } from './same-claim.ts'

// The rules for saving and forgetting on the user's word, shared by the agent's memory tool and the page's commands.

const PREFERENCE_RE = phrase`^(?:i|my)\s+(?:now\s+)?(?:prefer|like|use|always|usually|favou?rite)\b`
const FORGET_FRAMING = new Set(
  keywordsOf(
    'everything anything all forget remove delete erase remember memory memories saved fact said told thing preference',
  ),
)

const OWN_RE = /^(?:my|our|i) /
const QUESTION_WORD_RE = /^(?:where|what|who|when|how) (?=(?:my|our|i|(?:the )?user(?:['’]s)?) )/i
const EVERYTHING_RE = /^(?:everything|anything|all)(?: (?:that )?you know)? (?:about|of) (?=\S)/i
const OTHERS_RE = /\b(?!(?:user|it|that|there|he|she|who|what)['’])(\p{L}+)['’]s /giu
const EARLIER_RE = phrase`\b(?:old|previous|former|earlier) (?=\S)`
const NAME_OF_RE = /^(.*?(\S+?))['’]s? names?$/i
/** "My current home address" is "my address", and "my work email" is not "my email". */
const NEEDLESS_RE = phrase`\b(?:new|current|home) (?=\S)|\b(?:tele)?phone (?=number\b)|(?<=\be-?mail) address\b`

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

const isOwn = (text: string) => OWN_RE.test(plainStatement(text))

/** The statements with the user's own words for the subject: "my address", or "I work" for "where I work". */
function withOwnPhrase(statements: readonly MemoryItem[], subject: string): MemoryItem[] {
  const own = wholeWords(plainStatement(subject))
  return isOwn(subject) ? statements.filter(({ text }) => own.test(plainStatement(text))) : []
}

/** The statements that hold all the subject's words. "My phone number" is not "my wife's phone number". */
function statementsAbout(statements: readonly MemoryItem[], subject: string): MemoryItem[] {
  const found = forgetCandidates(statements, forgetTerms(subject), false)
  if (!isOwn(subject)) return found
  const isOthers = ({ text }: MemoryItem) =>
    [...text.matchAll(OTHERS_RE)].some(([, owner = '']) => !wholeWords(owner).test(subject))
  const possible = found.filter((item) => !isOthers(item))
  // "My allergy" is in "I'm allergic to nuts" rather than in "My wife is allergic to nuts".
  const choices = [
    withOwnPhrase(found, subject),
    possible.filter(({ text }) => plainStatement(text).startsWith('i ')),
    possible.filter(({ text }) => isOwn(text)),
    possible,
  ]
  return choices.find(({ length }) => length > 0) ?? []
}

const NAME = /\p{Lu}[\p{L}\p{M}'’-]*(?: \p{Lu}[\p{L}\p{M}'’-]*)*/u
const NAMES = new RegExp(`${NAME.source}(?:(?:,? and|,) ${NAME.source})*`, 'u')

interface Named {
  statement: MemoryItem
  /** In full: "Julia Becker" is one. */
  names: string[]
}

/** For "my wife's name", the statements such as "My wife is called Julia", or else "My wife is Julia". */
function statementsNaming(statements: readonly MemoryItem[], subject: string): Named[] {
  const [, owner = '', noun = ''] = NAME_OF_RE.exec(subject) ?? []
  const about = owner ? statementsAbout(statements, owner) : []
  const saying = (verb: string) => {
    const namedRe = new RegExp(`\\b${escapeRegExp(noun)}${verb} (${NAMES.source})`, 'u')
    return about.flatMap((statement) => {
      const [, names] = namedRe.exec(statement.text) ?? []
      return names ? { statement, names: names.split(/,? and |, /) } : []
    })
  }
  const called = saying("(?: (?:is|are) (?:called|named)|['’]s? names? (?:is|are))")
  return called.length > 0 ? called : saying(' (?:is|are)')
}

/** Whether the text speaks of the person. "Julia" may be "Julia Becker", but "Julia Roberts" is somebody else. */
function mentions(text: string, name: string): boolean {
  const [first = '', ...others] = name.split(' ')
  return [...text.matchAll(new RegExp(wholeWords(first), 'gi'))].some(({ index }) => {
    const [, next] = /^ (\p{Lu}\p{Ll}+)/u.exec(text.slice(index + first.length)) ?? []
    return !next || others.length === 0 || others.includes(next)
  })
}

/** What is known about "my sister" is also saved under her name. */
function statementsOfNamed(statements: readonly MemoryItem[], subject: string): MemoryItem[] {
  const names = statementsNaming(statements, `${subject}'s name`).flatMap((named) => named.names)
  return statements.filter(({ text }) => names.some((name) => mentions(text, name)))
}

/** The statements that the user may mean. Those that have been replaced count only when no current one fits. */
export function statementsToForget(
  items: readonly MemoryItem[],
  said: string,
  partial: boolean,
): MemoryItem[] {
  const whole = said.replace(EVERYTHING_RE, '')
  if (whole !== said) {
    const current = items.filter((item) => isStatement(item) && isCurrent(item))
    return [...new Set([...statementsToForget(items, whole, partial), ...statementsOfNamed(current, whole)])]
  }
  const subject = said.replace(QUESTION_WORD_RE, '')
  const statements = items.filter(isStatement)
  const current = statements.filter((item) => isCurrent(item))
  const replaced = statements.filter((item) => !isCurrent(item))
  const exact = statementsAbout(current, subject)
  if (exact.length > 0) return exact
  const naming = statementsNaming(current, subject)
  if (naming.length > 0) return naming.map(({ statement }) => statement)

  // "My old address" is the one that was replaced, but "my old Volvo" can be the car that is saved.
  const earlier = subject.replace(new RegExp(EARLIER_RE, 'gi'), '')
  if (earlier !== subject) {
    const found = statementsAbout(replaced, earlier)
    return found.length > 0
      ? found
      : statementsAbout(current, earlier).filter(({ text }) => retellingOf([text])(earlier))
  }

  const present = partial ? statementsAbout(current, subject.replace(/\b(?:new|current) (?=\S)/gi, '')) : []
  if (present.length > 0) return present
  const brief = (text: string) => plainStatement(text).replace(new RegExp(NEEDLESS_RE, 'gi'), '')
  // The agent may leave out "my".
  const own = wholeWords(brief(isOwn(subject) ? subject : `my ${subject}`))
  const near = partial ? current.filter(({ text }) => own.test(brief(text))) : []
  if (near.length > 0) return near
  // One shared word would take "I work at Contoso" for "work email", and "My address is …" for "Anna's address".
  const terms = forgetTerms(subject)
  const isStrict = terms.length < 3 || isOwn(subject) || subject.search(OTHERS_RE) >= 0
  const roots = new Set(terms.map(rootOf))
  /** "The weekly team lunch" means "The team lunch is on Monday". "The gate code at work" is not the one at home. */
  const isMeant = ({ text }: MemoryItem) =>
    forgetTerms(text.split(/ (?:is|are|was|were) /)[0]!).every((word) => roots.has(rootOf(word)))
  const similar = partial
    ? forgetCandidates(current, terms, true).filter(
        (item) => (!isStrict && isMeant(item)) || retellingOf([item.text])(subject) === 'all',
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
