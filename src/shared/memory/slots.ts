import { phrase } from '../util/phrase-pattern.ts'
import { isCurrent, isStatement, type MemoryEntities, type MemoryItem } from './item.ts'
import { keywordsOf, rootOf } from './keywords.ts'
import { isMachineLocalFact } from './machine-local.ts'
import { scopeOf } from './project.ts'
import { REMARK, replacesClaim } from './same-claim.ts'
import { sanitize } from './sanitize.ts'

// A shared slot makes one memory replace or hide another, so these patterns accept only statements that cannot both
// hold. "I use Chrome for work" and "My sister is a doctor" have no slot.

const CHOICE_VERB_RE = phrase`^(?:(?:i|we|you|they|the user) )?(?:(?:now|always|usually) )*
  (?:prefers?|uses?|favou?rs?|switched to) `

const choiceOf = (values: string[]) => phrase`${CHOICE_VERB_RE}(?:to use |using )?${values}
  (?:,? (?:over|to|not|instead of|rather than) [\w .]{1,30}| as (?:my|our|your|their) [\w ]{1,30})?(?: now)?[.!]?$`

const VALUE_SLOTS: [slot: string, pattern: RegExp][] = [
  ['package-manager', choiceOf(['npm', 'pnpm', 'yarn', 'bun'])],
  [
    'browser',
    choiceOf(['safari', '(?:google )?chrome', 'chromium', 'firefox', 'arc', 'brave', '(?:microsoft )?edge']),
  ],
  [
    'editor',
    choiceOf(['vs ?code', 'visual studio code', 'cursor', 'zed', 'windsurf', '(?:neo)?vim', 'emacs']),
  ],
  ['terminal', choiceOf(['terminal', 'iterm2?', 'warp', 'ghostty', 'alacritty', 'kitty'])],
  ['shell', choiceOf(['zsh', 'bash', 'powershell'])],
  ['music', choiceOf(['spotify', 'apple music', 'youtube music', 'tidal'])],
  ['theme', choiceOf(['(?:a |the )?(?:dark|light) (?:mode|theme)'])],
  ['indent', choiceOf(['tabs', 'spaces'])],
  ['temperature', choiceOf(['celsius', 'fahrenheit'])],
  ['units', choiceOf(['(?:metric|imperial)(?: units)?'])],
  ['seat', choiceOf(['(?:an? |the )?(?:aisle|window) seats?'])],
  ['flight', choiceOf(['(?:early |late )?(?:morning|afternoon|evening|night|early|late) flights?'])],
  ['meeting', choiceOf(['(?:early |late )?(?:morning|afternoon|early|late) meetings?'])],
]

const SINGLE_VALUED = [
  ...['name', 'birthday', 'anniversary', 'address', 'e-?mail', 'number', 'city', 'time ?zone', 'username'],
  ...[
    'employer',
    'manager',
    'title',
    'editor',
    'browser',
    'size',
    'port',
    'branch',
    'folder',
    'url',
    'deadline',
  ],
]
/** As in "Mum's birthday". */
const OWNER = /\S+['’]s/
/** "My budget is tight" says nothing against "My budget is 500". */
const NUMBERED = ['budget', 'age', 'height', 'weight']
const NATIONALITY = phrase`american|australian|austrian|belgian|brazilian|british|canadian|chinese|czech|danish|dutch|
  egyptian|english|finnish|french|german|greek|hungarian|indian|irish|israeli|italian|japanese|korean|mexican|
  norwegian|polish|portuguese|romanian|russian|scottish|spanish|swedish|swiss|turkish|ukrainian|welsh`
/** "My manager is 45", "my manager is German" and "my employer is in Rome" name neither. */
const NO_NAME = phrase`(?<=manager|employer|city) is
  (?: (?:now|almost|about|only|half|originally))? (?:\d|(?:in|at|on|with) |${NATIONALITY}(?:[.!]?$| (?:and|but) ))`
/**
 * A preference can have a remark's word for its value: "my preferred tone is kind". "My manager is a runner" names no
 * manager, but "my shoe size is a 10" gives the size.
 */
const SUBJECT_PREDICATE_RE = phrase`^(?:(?:my|our|your|their|the user's|the) |(?=${OWNER} ))(
  preferred [^.,]{1,40}?(?<!\b${SINGLE_VALUED})|
  (?:(?:${OWNER} )?(?:favou?rite|default|main|primary|current) [^.,]{1,40}?|
  (?:[^.,]{1,40}? )?${SINGLE_VALUED}(?!(?<!size|title|deadline) is an? |${NO_NAME}))(?! is ${REMARK})|
  (?:[^.,]{1,40}? )?${NUMBERED}(?= is \D{0,12}\d)
  ) is (?!not\b)\S`

/** Two items with the same key answer the same question, such as which browser the user uses. */
function slotKeyOf(item: MemoryItem): string | null {
  const text = isStatement(item) ? item.text.trim() : ''
  if (!text) return null
  const key = (rest: string) =>
    `${scopeOf(item.entities)}|${rest}${item.deviceId && isMachineLocalFact(item) ? `@${item.deviceId}` : ''}`
  if (item.claimKey) return key(`explicit|${item.claimKey}`)

  const choice = CHOICE_VERB_RE.test(text) && VALUE_SLOTS.find(([, pattern]) => pattern.test(text))
  if (choice) return `${scopeOf(item.entities)}|choice|${choice[0]}`

  const subject = SUBJECT_PREDICATE_RE.exec(text)?.[1]
  const words = subject ? keywordsOf(subject).map(rootOf).sort().join('-') : ''
  return words ? key(`is|${words}`) : null
}

/** The ids of current items that fill one slot with different texts. */
export function conflictingMemoryIds(items: readonly MemoryItem[], now = Date.now()): Set<string> {
  const slots = Map.groupBy(items, (item) => (isCurrent(item, now) ? slotKeyOf(item) : null))
  slots.delete(null)
  const disagrees = (group: MemoryItem[]) =>
    group.length > 1 && new Set(group.map(({ text }) => text.trim().toLowerCase())).size > 1
  return new Set([...slots.values()].filter(disagrees).flatMap((group) => group.map(({ id }) => id)))
}

/** The current statements that cannot hold together with this one of the user's. */
export function deniedBy(
  text: string,
  items: readonly MemoryItem[],
  entities: MemoryEntities = {},
): MemoryItem[] {
  const stated = sanitize({ id: 'stated', kind: 'fact', text, entities, source: 'explicit' })
  return items.filter(
    (item) =>
      stated &&
      isStatement(item) &&
      isCurrent(item) &&
      (conflictingMemoryIds([item, stated]).size > 0 || replacesClaim(stated, item)),
  )
}

/**
 * Ends the other current items that cannot hold together with the winner, and the one that it is known to correct, in
 * place. Returns them.
 */
export function applySupersession(
  items: readonly MemoryItem[],
  winner: MemoryItem,
  now: number,
  correctedId?: string,
): MemoryItem[] {
  const slot = slotKeyOf(winner)
  const losers = items.filter(
    (item) =>
      item.id !== winner.id &&
      item.text !== winner.text &&
      isCurrent(item, now) &&
      (item.id === correctedId || (slot && slotKeyOf(item) === slot) || replacesClaim(winner, item)),
  )
  for (const loser of losers) {
    loser.validTo = now
    loser.supersededBy = winner.id
    console.log(`[jarn-memory] superseded "${loser.text.slice(0, 60)}" (slot ${slot ?? 'none'})`)
  }
  return losers
}
