import { type ScriptLanguage, type ScriptToken, scriptStatements } from './script-statements.ts'

/** What a script touches. Each list is sorted. */
export interface ScriptObjects {
  apps: string[]
  /** All other strings that it names, except those that it only prints. */
  targets: string[]
  /** "path to desktop", "home folder" */
  places: string[]
  /** The words that set its scope: "every", "items", "1"; "of" when it reaches into something. */
  range: string[]
  /** The targets, each as often as it is named. */
  mentions: string[]
}

/** Commas and brackets are excluded, because a list may be a command's argument. */
const VALUE_JOINERS = new Set(['&', '+', '('])
/** Words that join the parts of a value: "name of the file as text". */
const VALUE_WORDS = new Set(['of', 'the', 'as'])
const PLACE_WORDS = new Set(
  'applications desktop documents downloads home library movies music pictures public trash'.split(' '),
)
const PATH_WORDS_MAX = 6
const PATH_ENDS = new Set(['folder', 'me', 'desktop', 'home'])

const MANY = new Set(
  'all any contents each entire every filter for foreach map repeat some thru through until where while whole whose'.split(
    ' ',
  ),
)
/** These select a different object than the one named. */
const OTHER_ONE = new Set(
  'after back before container first front fourth last middle next parent previous second third'.split(' '),
)
const PLURAL = /[a-z]{3}(?<!s)s$/
const NO_PLURALS = new Set(
  'alias always begins contains does ends equals exists starts status this'.split(' '),
)

/** Normalises a name. Returns an empty string when it names nothing; "/" and "*" are kept, since they name a lot. */
const normObject = (text: string) => text.normalize('NFC').replace(/\s+/g, ' ').trim().toLowerCase()

const wordOf = (token: ScriptToken | undefined) =>
  token?.kind === 'id' ? token.text.toLowerCase() : undefined

/** How many tokens at the start only say that the rest is printed. */
function outputLead(language: ScriptLanguage, statement: readonly ScriptToken[]): 0 | 1 | 4 {
  const first = wordOf(statement[0])
  if (first === 'return' || (first === 'log' && language === 'AppleScript')) return 1
  const start = statement.slice(0, 4).map(({ kind, text }) => (kind === 'str' ? '' : text))
  return language === 'JavaScript' && start.join(' ') === 'console . log (' ? 4 : 0
}

/** Whether a word passes what follows it to a command or a function: "delete file", "f(". */
function beginsCall(statement: readonly ScriptToken[], at: number): boolean {
  const [word, next] = [wordOf(statement[at]), statement[at + 1]]
  if (word === undefined || !next) return false
  if (next.kind === 'op') return next.text === '('
  return next.kind === 'id' && !VALUE_WORDS.has(word) && !VALUE_WORDS.has(next.text.toLowerCase())
}

/** Whether the statement prints its strings and does nothing else with them. */
function plainOutput(statement: readonly ScriptToken[], lead: number): boolean {
  const call = statement.findIndex((_, at) => at >= lead && beginsCall(statement, at))
  return statement.every(({ kind, text }, at) => {
    if (kind !== 'str') return true
    // A template literal executes its expressions.
    if (text.includes('${')) return false
    if (at <= lead) return true
    const before = statement[at - 1]!
    return before.kind === 'op' && VALUE_JOINERS.has(before.text) && (call < 0 || at < call)
  })
}

/** Parses "path to the desktop folder" from the word "path". Returns the place and its number of tokens. */
function pathPhrase(statement: readonly ScriptToken[], start: number): { place: string; length: number } {
  const words: string[] = []
  let at = start + 2
  for (; words.length < PATH_WORDS_MAX; at++) {
    const word = wordOf(statement[at])
    if (word === undefined) break
    if (word !== 'the') words.push(word)
    if (PATH_ENDS.has(word)) {
      at++
      break
    }
  }
  const named = words.join(' ') || (statement[at]?.text.toLowerCase() ?? '?')
  return { place: `path to ${named}`, length: at - start }
}

/** Adds the places that the statement names without a string. */
function statementPlaces(
  language: ScriptLanguage,
  statement: readonly ScriptToken[],
  places: Set<string>,
): void {
  for (let at = 0; at < statement.length; at++) {
    const word = wordOf(statement[at])
    if (word === undefined) continue
    const next = wordOf(statement[at + 1])
    if (language === 'AppleScript' && word === 'path' && next === 'to') {
      const { place, length } = pathPhrase(statement, at)
      places.add(place)
      at += length - 1
    } else if (
      language === 'AppleScript' &&
      next === 'folder' &&
      statement[at + 2]?.kind !== 'str' &&
      !['of', 'to', 'in'].includes(word)
    ) {
      places.add(`${word} folder`)
      at++
    } else if (word === 'startupdisk' || (word === 'startup' && next === 'disk')) places.add('startup disk')
    else if (PLACE_WORDS.has(word)) places.add(word)
  }
}

function namesApp(language: ScriptLanguage, statement: readonly ScriptToken[], at: number): boolean {
  if (language === 'AppleScript') return ['application', 'app'].includes(wordOf(statement[at - 1]) ?? '')
  const [call, paren] = [statement[at - 2], statement[at - 1]]
  return paren?.text === '(' && call?.kind === 'id' && call.text === 'Application'
}

/** Whether the token selects something inside an object. */
function leadsInto(language: ScriptLanguage, statement: readonly ScriptToken[], at: number): boolean {
  const { kind, text } = statement[at]!
  const before = statement[at - 1]
  if (language === 'JavaScript')
    return (
      kind === 'op' &&
      text === '.' &&
      /^[)\]]$/.test(before?.text ?? '') &&
      !namesApp(language, statement, at - 2)
    )
  const word = wordOf(statement[at])
  if (word === 'tell') {
    const told = statement.slice(at)
    const end = told.findIndex((each) => wordOf(each) === 'to')
    return told.some(
      (each, place) => each.kind === 'str' && (end < 0 || place < end) && !namesApp(language, told, place),
    )
  }
  return ['of', 'in', 'inside'].includes(word ?? '') || (word === 's' && before?.text === "'")
}

const tellsRange = (word: string) =>
  MANY.has(word) || OTHER_ONE.has(word) || /^\d/.test(word) || (PLURAL.test(word) && !NO_PLURALS.has(word))

const joins = ({ kind, text }: ScriptToken) => kind === 'op' && (text === '&' || text === '+')

function addRange(language: ScriptLanguage, statement: readonly ScriptToken[], range: Set<string>): void {
  statement.forEach((token, at) => {
    const word = wordOf(token)
    if (leadsInto(language, statement, at)) range.add('of')
    else if (word && tellsRange(word)) range.add(word)
  })
}

export function scriptObjects(language: ScriptLanguage, source: string): ScriptObjects {
  const [apps, places, range] = [new Set<string>(), new Set<string>(), new Set<string>()]
  const mentions: string[] = []
  for (const statement of scriptStatements(language, source)) {
    const lead = outputLead(language, statement)
    const isOutput = lead > 0 && plainOutput(statement, lead)
    statement.forEach(({ kind, text }, at) => {
      const name = kind === 'str' ? normObject(text) : ''
      if (!name) return
      if (namesApp(language, statement, at)) apps.add(name)
      else if (!isOutput) mentions.push(name)
    })
    // A printed value may be a command's result: "return (delete every item of home)".
    statementPlaces(language, statement, places)
    addRange(language, statement, range)
    // A concatenated path also leads into a folder.
    if (!isOutput && statement.some(joins)) range.add('of')
  }
  const listed = (names: Iterable<string>) => [...new Set(names)].sort()
  return {
    apps: listed(apps),
    targets: listed(mentions),
    places: listed(places),
    range: listed(range),
    mentions: mentions.sort(),
  }
}

/** The name of the first application that a script addresses; empty when there is none. */
export const scriptTargetApp = (source: string): string =>
  /\b(?:application "|Application\(")([^"]{0,80})/.exec(source)?.[1] ?? ''
