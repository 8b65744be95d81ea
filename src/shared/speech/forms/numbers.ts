import { US_STATES } from '../../util/us-states.ts'
import { digitWords, numberWords } from '../number-words.ts'

const VERSIONED = [
  'macOS|iOS|iPadOS|watchOS|Android|Windows|Ubuntu|Python|Node|Ruby|Rust|Swift|Java|PHP|React|Vue|Angular',
  'TypeScript|Xcode|Safari|Chrome|Firefox|Postgres|Bluetooth|USB|HTTP|OAuth|TLS|[Vv]ersion',
].join('|')
const STATE = [...US_STATES].flat().join('|')
const YEAR_LEAD = [
  'in|since|until|by|from|before|after|year|early|late|circa',
  'January|February|March|April|May|June|July|August|September|October|November|December',
].join('|')

const START = String.raw`(?<![\w.$-])`
const END = String.raw`(?![\w-]|\.\d)`
const VERSION = String.raw`\d+(?:\.\d+)`

const PHONE_RE = new RegExp(
  String.raw`${START}(?:\+?1[ .-])?(?:\((\d{3})\)|(\d{3}))[ .-](\d{3})[ .-](\d{4})${END}`,
  'g',
)
const IPV4_RE = new RegExp(String.raw`${START}\d{1,3}(?:\.\d{1,3}){3}${END}`, 'g')
const MODEL_RE = new RegExp(String.raw`\b([A-Z][A-Za-z]+)-(${VERSION}+)${END}`, 'g')
const V_VERSION_RE = new RegExp(String.raw`(?<![\w.$])v(${VERSION}*)${END}`, 'g')
const NAMED_VERSION_RE = new RegExp(String.raw`\b((?:${VERSIONED})\s+)(${VERSION})${END}(?!%| percent)`, 'g')
const BARE_VERSION_RE = new RegExp(`${START}${VERSION}{2,}${END}`, 'g')
const TIME_RE = /(?<![\d:])([01]?\d|2[0-3]):([0-5]\d)(?!\d|:\d)(?: ?([AaPp][Mm]|[AaPp]\.[Mm]\.)(?![a-z]))?/g
/** The hyphen of "2:30-3:00", "2:30-3 pm" and "2-3:30 pm". */
const TIME_RANGE_RE =
  /(?<=\d:[0-5]\d(?: ?[ap]\.?m\.?)?) ?- ?(?=[012]?\d:[0-5]\d(?!\d|:\d)|1?\d ?[ap]\.?m\b)|(?<=(?<![\w:./-])1?\d)-(?=1?\d:[0-5]\d ?[ap]\.?m\b)/gi
const ZIP_RE = new RegExp(String.raw`\b(${STATE}|(?:ZIP|zip)(?: code)?:?)\s+(\d{5})(?:-(\d{4}))?${END}`, 'g')
const YEAR_RE = new RegExp(
  String.raw`\b((?:${YEAR_LEAD})\s+)(1[1-9]\d\d|20\d\d)(?![\w%:/-]|[.,]\d)` +
    String.raw`(?!\s+(?!(?:as|is|was|has|this|its|his)\b)(?:[a-z]+s|percent|dollar|euro|pound|yen|thousand|[mb]illion|trillion|people)\b)`,
  'gi',
)

const versionWords = (version: string) =>
  version
    .split('.')
    .map((part) => (/^0\d|\d{5}/.test(part) ? digitWords(part) : numberWords(Number(part))))
    .join(' point ')

/** The second half of a time or a year: "oh five", "thirty". */
const lastTwoDigits = (n: number) => (n < 10 ? `oh ${numberWords(n)}` : numberWords(n))

function timeWords(hour: number, minute: number, meridiem: string): string {
  const onTheHour = meridiem ? '' : hour >= 1 && hour <= 12 ? "o'clock" : 'hundred'
  return [numberWords(hour), minute === 0 ? onTheHour : lastTwoDigits(minute), meridiem]
    .filter(Boolean)
    .join(' ')
}

function yearWords(year: number): string {
  if (year >= 2000 && year < 2010) return numberWords(year)
  return `${numberWords(year / 100)} ${year % 100 === 0 ? 'hundred' : lastTwoDigits(year % 100)}`
}

const digitGroups = (groups: (string | undefined)[], separator: string) =>
  groups.flatMap((digits) => (digits ? [digitWords(digits)] : [])).join(separator)

function sayIpAddress(address: string): string {
  const groups = address.split('.')
  return groups.every((group) => Number(group) <= 255) ? digitGroups(groups, ' dot ') : address
}

/** Puts into words the numbers that a voice would misread: phone numbers, versions, times, ZIP codes and years. */
export function spokenNumbers(text: string): string {
  if (!/\d/.test(text)) return text
  return text
    .replace(PHONE_RE, (_, ...groups) => digitGroups(groups.slice(0, 4), ', '))
    .replace(IPV4_RE, sayIpAddress)
    .replace(MODEL_RE, (_, name, version) => `${name} ${versionWords(version)}`)
    .replace(V_VERSION_RE, (_, version) => `version ${versionWords(version)}`)
    .replace(NAMED_VERSION_RE, (_, name, version) => name + versionWords(version))
    .replace(BARE_VERSION_RE, versionWords)
    .replace(TIME_RANGE_RE, ' to ')
    .replace(TIME_RE, (_, hour, minute, meridiem = '') => timeWords(Number(hour), Number(minute), meridiem))
    .replace(ZIP_RE, (_, lead, five, four) => `${lead} ${digitGroups([five, four], ', ')}`)
    .replace(YEAR_RE, (_, lead, year) => lead + yearWords(Number(year)))
}
