import { oneLine } from '../util/one-line.ts'
import { phrase } from '../util/phrase-pattern.ts'
import { withoutWeekdayDates } from './dated-text.ts'
import { isStatement, type MemoryItem } from './item.ts'
import { keywordsOf } from './keywords.ts'
import { scopeOf } from './project.ts'

const NEGATION_RE = phrase`\b(?:do |does )?(?:not|no longer|never) `
const LAST_WORDS_RE = phrase` (?:any ?more|any longer|after all|now)$`
/** "I go by bike", "I go by she/her" and "call me tomorrow" give no name. */
export const CALLED = phrase`(?:call me|(?:i|the user) go(?:es)? by(?: the name(?: of)?)?|(?:i|i'd|the user)(?: would)? (?:wants?|prefers?|likes?) to be called)
  (?! (?:an?|of|the|my|this|that|what|how|if|when|on|at|in|by|for|from|before|after|between|back|again|only|once|first|early|late|later|
  today|tonight|tomorrow|every|maybe|he|she|they|foot|bike|bicycle|motorbike|scooter|car|taxi|cab|uber|public|bus|coach|train|tram|
  metro|subway|tube|ferry|boat|plane|air)\b)`
/** "My manager is on holiday" says nothing against "My manager is Anna". */
export const REMARK = phrase`(?:from|spelled|spelt|written|pronounced|short for|near|next to|close to|allergic|out of|(?:in|at) the|being|getting|acting|making|running) |
  (?:(?:very|too|so|really|quite|pretty|always|often|still|almost|getting|currently|now) )*
  (?:on (?:\w+ )?(?:holiday|vacation|leave)|great|good|fine|nice|kind|lovely|bad|awful|terrible|strict|away|leaving|ill|sick|busy|new|old|
  private|secret|confidential|public|wrong|broken|offline|online|jammed|stuck|dead|closed|empty|missing|out|upstairs|downstairs|
  down|full|outdated|out of date|changing|soon|close|tight|flexible|important|hard|difficult|
  easy|slow|common|rare|popular|famous|beautiful|pretty|expensive|cheap|hot|cold|warm|funny|smart|friendly|tall|young|angry|happy|upset|tired|vegetarian|vegan|
  married|pregnant|retired|coming up|sold out|on the list|turning \d+)(?: (?:and|but|because|since|to|for|until|at|in|on|with|about|this|next|today|tonight|tomorrow|right|again|soon)\b.*)?[.!]?$`
/** Setup saves "Your name is Ada." with a claim of its own; the user corrects it in their own words. */
const NAME_RE = phrase`^(?:(?:my|your|(?:the )?user's) name is|${CALLED}) (?!not |${REMARK})`
const AGE_RE = phrase`^(?:i'm|i am|the user is) \d{1,2}(?: years? old)?(?: now)?[.!]?$`
const COUNT_RE = phrase`^(\S+(?: \S+)? (?:have|has)(?: got)?) (?:\d+|no|one|two|three|four|five|six|seven|eight|nine|ten) (.+)$`
/** Where a thing is: "I parked on level 3", "I left my keys in the kitchen". */
const LEFT_RE = phrase`^(?:(?:my|our) car is(?: now)? (?=parked )|(?:i|we|the user)(?: have| has)?(?: just)? )(?:(parked)(?: (?:my|our|the|their) car)?|(?:left|put|hid) (?:my|our|the|their) ([\w-]+(?: [\w-]+)?))
  (?: in| on| at| under| behind| near| by| with| inside| beside| next to) `
/** Names alone, so that "I live in Rome in winter" says nothing about a move. */
const NAMES = /\p{Lu}[\p{L}\d.'&-]*(?:,? \p{Lu}[\p{L}\d.'&-]*)*/u
const NAMED_RE = new RegExp(
  `^(.+ (?:is|in|at|for|called|named)) (?:${NAMES.source}|\\d[\\d:.]*(?: ?[ap]m)?)$`,
  'u',
)
/** "My home is tidy" names no place, so only "I live in rome" may have a small letter. */
const HOME_RE = new RegExp(
  `^(?:(?:[Mm]y|[Yy]our|[Tt]he user's) home(?: city| ?town)? is(?: in)? (${NAMES.source})|(?:[Ii]|[Ww]e|[Yy]ou|[Tt]he user) lives? in (${NAMES.source}|\\p{Ll}+))$`,
  'u',
)
const FRAME_RE =
  /^((?:\S+ )+?(?:is|are|in|at|on|for|to|called|named) (?:(?:in|at|on|for|to|called|named) )*)(?:now )?(\S)/i
/** The start of a name or a number. */
export const NAME_OR_NUMBER_RE = /[\p{Lu}\d]/u

const withFullForms = (text: string) =>
  oneLine(text)
    .replaceAll('’', "'")
    .replace(/'m\b/gi, ' am')
    .replace(/'re\b/gi, ' are')
    .replace(/'ve\b/gi, ' have')
    .replace(/\bcan(?:'t|not)\b/gi, 'can not')
    .replace(/\bwon't\b/gi, 'will not')
    .replace(/n't\b/gi, ' not')
    .replace(/[.!]+$/, '')

/** The form in which two notes are compared: "I’m vegan." and "The user is vegan" are one. */
export const plainStatement = (text: string): string =>
  withFullForms(text)
    .toLowerCase()
    .replace(/^(?:the )?user's /, 'my ')
    .replace(/^(?:the )?user is /, 'i am ')
    .replace(/^(?:the )?user does /, 'i do ')
    .replace(/^(?:the )?user (\w+?)s(?= |$)/, 'i $1')

/** "Ben doesn't like tea" and "Ben likes tea" are one. */
const affirmed = (text: string) =>
  plainStatement(text)
    .replace(LAST_WORDS_RE, '')
    .replace(NEGATION_RE, '')
    .replace(/\bhas\b/g, 'have')
    .replace(/(\w\w)ies\b/g, '$1y')
    .replace(/\b(do|go|\w+(?:ch|sh|ss|x))es\b/g, '$1')
    .replace(/(\w{3})s\b/g, '$1')

/** What is counted in "I have two kids". */
function countedIn(text: string): string | null {
  const [, owner, things = ''] = COUNT_RE.exec(plainStatement(text)) ?? []
  return owner ? `${owner} ${keywordsOf(things).join(' ')}` : null
}

/** What was parked, left or put somewhere. */
function leftThing(text: string): string | undefined {
  const [, parked, thing] = LEFT_RE.exec(plainStatement(text)) ?? []
  return parked ?? thing
}

const withoutNow = (text: string) => withFullForms(text).replace(/ now\b/i, '')

/** The place where a statement says that the user lives. */
export function homeIn(text: string): string | undefined {
  const [, home, place] = HOME_RE.exec(withoutNow(text)) ?? []
  return home ?? place
}

/** What a name is given for, as "i work at" for "I work at Contoso". */
const namedFor = (text: string) => plainStatement(NAMED_RE.exec(withoutNow(text))?.[1] ?? '')

/** Whether a new statement says that something has changed: "I work at Fabrikam now" after "I work at Contoso". */
function updates(fresh: string, older: string): boolean {
  if (homeIn(fresh) && homeIn(older)) return true
  const left = leftThing(fresh)
  if (left) return left === leftThing(older)
  const counted = countedIn(fresh)
  if (counted) return counted === countedIn(older)
  // Without "now" both may hold: people have two jobs and several sisters.
  return / now\b/i.test(fresh) && namedFor(fresh) !== '' && namedFor(fresh) === namedFor(older)
}

/**
 * Whether a new statement denies or updates an older one: "I eat meat" and "I don't eat meat anymore". What Jarn
 * learned by itself replaces nothing that the user said.
 */
export function replacesClaim(fresh: MemoryItem, older: MemoryItem): boolean {
  if (!isStatement(fresh) || !isStatement(older)) return false
  if (older.source === 'explicit' && fresh.source !== 'explicit') return false
  if (scopeOf(fresh.entities) !== scopeOf(older.entities)) return false
  const [text, before] = [fresh.text, older.text].map(withoutWeekdayDates) as [string, string]
  const areBoth = (pattern: RegExp) => pattern.test(text) && pattern.test(before)
  const isSameClaim = fresh.deviceId === older.deviceId && affirmed(text) === affirmed(before)
  return (
    (areBoth(NAME_RE) || areBoth(AGE_RE) || isSameClaim || updates(text, before)) &&
    plainStatement(text) !== plainStatement(before)
  )
}

/** An amount or an age, unlike "1Password" and "5 Oak Road". */
const IS_NUMBER_RE = / (?:is|are) (?:now )?\d[\d ]*(?:$|(?<= )\p{Ll})/u

/** Whether the texts say the same up to their last words: "My boss is Tom" and "My boss is now Anna". */
export function differsInValue(one: string, other: string, valueRe = /\S/): boolean {
  const texts = [one, other].map(withFullForms)
  const [a, b] = texts.map((text) => FRAME_RE.exec(text))
  const values = [a?.[2] ?? '', b?.[2] ?? '']
  // "My sister is 5" does not correct "My sister is Anna".
  const areOfOneKind =
    values.every((start) => /\d/.test(start)) || !texts.some((text) => IS_NUMBER_RE.test(text))
  return (
    a?.[1]?.toLowerCase() === b?.[1]?.toLowerCase() &&
    values.every((start) => valueRe.test(start)) &&
    areOfOneKind
  )
}
