import { escapeRegExp, phrase, wholeWords } from '../util/phrase-pattern.ts'
import { isCurrent, isStatement, type MemoryItem, TASK_KINDS } from './item.ts'
import { keywordsOf, namesIn, rootOf, rootsOf } from './keywords.ts'
import { retellingOf } from './retold.ts'
import { homeIn, plainStatement } from './same-claim.ts'

// The rules for saving and forgetting on the user's word, shared by the agent's memory tool and the page's commands.

const PREFERENCE_RE = phrase`^(?:i|my)\s+(?:now\s+)?(?:prefer|like|use|always|usually|favou?rite)\b`
const FORGET_FRAMING = new Set(
  keywordsOf(
    'everything anything all forget remove delete erase remember memory memories saved fact said told thing preference',
  ),
)

const OWN_RE = /^(?:my|our|i|we) /
const QUESTION_WORD_RE =
  /^(?:that|where|what|who|when|how) (?=(?:my|our|we|i(?:['’]\w+)?|(?:the )?user(?:['’]s)?) )/i
const EVERYTHING_RE =
  /^(?:(?:everything|anything|all)(?: (?:that )?you know)?|what you know) (?:about|of) (?=\S)/i
const OTHERS_RE = /\b(?!(?:user|it|that|there|he|she|who|what)['’])(\p{L}+)['’]s /giu
const EARLIER_RE = phrase`(?<!\bhow )\b(?:old|previous|former|earlier) (?=\S)`
const NAME_OF_RE = /^(.*?\S+?)['’]s? names?$/i
/** What "my little sister is called Mia" is about. Without such a verb it may be the first word, or one of three. */
const MY_THING_RE =
  /^(?:my|our) (?:((?:\S+ ){1,3}?)(?:is|are|was|were|has|have) (an? |the )?|(\S+)((?: \S+){0,2}))/
const USER_RE = /\b(?:i|me|my|we|our|user)\b/
/** "My current home address" is "my address", and "my work email" is not "my email". */
const NEEDLESS_RE = phrase`\b(?:new|current|home) (?=\S)|\b(?:tele)?phone (?=number\b)|(?<=\be-?mail) address\b`

/** The thing or person of "everything about my wife", and of "my wife". */
export const topicOf = (said: string): string => said.replace(EVERYTHING_RE, '')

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

/** "My mother" is not in "my mother-in-law". */
const phraseRe = (words: string) => new RegExp(`${wholeWords(words).source}(?!-)`, 'i')

const hasOtherOwner = (text: string, subject: string) =>
  [...text.matchAll(OTHERS_RE)].some(([, owner = '']) => !wholeWords(owner).test(subject))

/** For a subject of the user's own: "my dad lives in Graz" is not where "I live", and "Ben is allergic" not "my allergy". */
function isAboutOthers(text: string, subject: string): boolean {
  if (hasOtherOwner(text, subject)) return true
  const said = rootsOf(subject)
  const isSaid = (words: string) => [...rootsOf(words)].some((root) => said.has(root))
  const [own, statement] = [plainStatement(subject), plainStatement(text)]
  const [, noun = ''] = /^(?:my|our) (\S+)/.exec(own) ?? []
  const [, thing, article, first, more = ''] = MY_THING_RE.exec(statement) ?? []
  // "I parked" is also told by "my car is parked", and "my Volvo" by "my car is a Volvo".
  if (thing) return !isSaid(thing) && !article && !/^(?:i|we) (?!am |are )/.test(own)
  if (first) return !isSaid(first) && !(noun && wholeWords(noun).test(more))
  const [name = ''] = text.split(' ')
  if (!/^\p{Lu}/u.test(name) || rootsOf(name).size === 0 || isSaid(name)) return false
  // Ben may be "my son", if the statement has no "son".
  return !USER_RE.test(statement) && (!noun || rootsOf(text).has([...rootsOf(noun)][0] ?? ''))
}

/** The statements with the user's own words for the subject: "my address", or "I work" for "where I work". */
function withOwnPhrase(statements: readonly MemoryItem[], subject: string): MemoryItem[] {
  const own = phraseRe(plainStatement(subject))
  return isOwn(subject) ? statements.filter(({ text }) => own.test(plainStatement(text))) : []
}

/** The statements that hold all the subject's words. "My phone number" is not "my wife's phone number". */
function statementsAbout(statements: readonly MemoryItem[], subject: string): MemoryItem[] {
  const found = forgetCandidates(statements, forgetTerms(subject), false)
  if (!isOwn(subject)) return found
  const possible = found.filter(({ text }) => !isAboutOthers(text, subject))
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
/** "Ben" and "my sister", but not "Ben's". */
const PERSON_RE = new RegExp(`^(?:(?:[Mm]y|[Oo]ur) \\p{Ll}+|${NAME.source})(?<!['’]s)$`, 'u')

interface Named {
  statement: MemoryItem
  /** In full: "Julia Becker" is one. */
  names: string[]
}

/**
 * The statements such as "My wife is called Julia", or else "My wife is Julia". With `inPassing`, also those that say more,
 * as "My wife Julia likes tea" does.
 */
function statementsNaming(statements: readonly MemoryItem[], person: string, inPassing: boolean): Named[] {
  const noun = escapeRegExp(person.split(' ').at(-1)!)
  const about = forgetCandidates(statements, forgetTerms(person), false).filter(
    ({ text }) => !isOwn(person) || !hasOtherOwner(text, person),
  )
  const saying = (pattern: string) => {
    const namedRe = new RegExp(pattern, 'u')
    return about.flatMap((statement) => {
      const [, names] = namedRe.exec(statement.text) ?? []
      return names ? { statement, names: names.split(/,? and |, /) } : []
    })
  }
  const end = inPassing ? '' : '[.!]?$'
  const called = "(?: (?:is |are )?(?:called|named)|['’]s? names? (?:is|are))"
  const choices = [
    saying(`\\b${noun}${called} (${NAMES.source})`),
    [
      ...saying(`\\b${noun}[,:]? (${NAMES.source})${end}`),
      ...saying(`^(${NAMES.source}) (?:is|are) (?:my|our|the user['’]s) ${noun}(?![-'’\\w])${end}`),
    ].filter(({ names }) => names.every((name) => namesIn(`is ${name}`).length > 0)),
    saying(`\\b${noun} (?:is|are) (${NAMES.source})`),
  ]
  return choices.find(({ length }) => length > 0) ?? []
}

const namesOf = (statements: readonly MemoryItem[], person: string): string[] => [
  ...new Set(statementsNaming(statements, person, true).flatMap(({ names }) => names)),
]

/** Whether the text speaks of the person. "Julia" may be "Julia Becker", but "Julia Roberts" is somebody else. */
function mentions(text: string, name: string): boolean {
  const [first = '', ...others] = name.split(' ')
  return [...text.matchAll(new RegExp(wholeWords(first), 'gi'))].some(({ index }) => {
    const [, next] = /^ (\p{Lu}\p{Ll}+)/u.exec(text.slice(index + first.length)) ?? []
    return !next || others.length === 0 || others.includes(next)
  })
}

/** What is known about "my sister" is also saved under her name, and what is known about Ada under "my sister". */
function statementsOfPerson(statements: readonly MemoryItem[], person: string): MemoryItem[] {
  const names = namesOf(statements, person)
  const relations = statements
    .filter(({ text }) => !isOwn(person) && mentions(text, person))
    .flatMap(({ text }) => [...plainStatement(text).matchAll(/\b(?:my|our) [\p{L}-]+/gu)])
    .map(([relation]) => relation)
    // "My friend" may be any of several.
    .filter((relation) => namesOf(statements, relation).join() === person)
  const own = [person, ...new Set(relations)].flatMap((relation) => withOwnPhrase(statements, relation))
  return [...own, ...statements.filter(({ text }) => names.some((name) => mentions(text, name)))]
}

/** The statements that the user may mean. Those that have been replaced count only when no current one fits. */
export function statementsToForget(
  items: readonly MemoryItem[],
  said: string,
  partial: boolean,
): MemoryItem[] {
  const topic = topicOf(said)
  const isEverything = topic !== said
  const found = [...statementsOn(items, topic, partial)]
  if (isEverything)
    found.push(
      ...statementsOfPerson(
        items.filter((item) => isStatement(item) && isCurrent(item)),
        topic,
      ),
    )
  // No note need tell of both in "Ben and my sister".
  const people = topic.split(/,? and |, /)
  const areSeveral = people.length > 1 && people.every((person) => PERSON_RE.test(person))
  if (areSeveral && (isEverything || found.length === 0))
    for (const person of people)
      found.push(
        ...statementsToForget(
          items,
          said.replace(topic, () => person),
          partial,
        ),
      )
  return [...new Set(found)]
}

/** The statements of where the user lives, for "I live in Paris" or "where I live". */
function statementsOfHome(statements: readonly MemoryItem[], subject: string): MemoryItem[] {
  const place = homeIn(subject)
  if (!place && plainStatement(subject) !== 'i live') return []
  const said = [...rootsOf(place ?? '')]
  return statements.filter(({ text }) => {
    const home = homeIn(text)
    return home && said.every((root) => rootsOf(home).has(root))
  })
}

/** For "my wife's birthday", the statements about "Julia's birthday". */
function statementsUnderName(statements: readonly MemoryItem[], subject: string): MemoryItem[] {
  const [person] = /^(?:my|our) [\p{L}-]+/iu.exec(subject) ?? []
  if (!person) return []
  return namesOf(statements, person).flatMap((name) =>
    statementsAbout(
      statements.filter(({ text }) => mentions(text, name)),
      name.split(' ')[0] + subject.slice(person.length),
    ),
  )
}

function statementsOn(items: readonly MemoryItem[], said: string, partial: boolean): MemoryItem[] {
  const subject = said.replace(QUESTION_WORD_RE, '')
  const statements = items.filter(isStatement)
  const current = statements.filter((item) => isCurrent(item))
  const replaced = statements.filter((item) => !isCurrent(item))
  const exact = statementsAbout(current, subject)
  if (exact.length > 0) return exact
  const [, named] = NAME_OF_RE.exec(subject) ?? []
  const naming = named ? statementsNaming(current, named, false) : []
  if (naming.length > 0) return naming.map(({ statement }) => statement)
  const others = [statementsOfHome(current, subject), statementsUnderName(current, subject)].flat()
  if (others.length > 0) return others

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
  const own = phraseRe(brief(isOwn(subject) ? subject : `my ${subject}`))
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
        (item) =>
          ((!isStrict && isMeant(item)) || retellingOf([item.text])(subject) === 'all') &&
          !(isOwn(subject) && isAboutOthers(item.text, subject)),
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
