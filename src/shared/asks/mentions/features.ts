import { wordCount } from '../../speech/word-count.ts'
import { oneLine } from '../../util/one-line.ts'
import { escapeRegExp, phrase } from '../../util/phrase-pattern.ts'

const MAX_TARGET_WORDS = 8
/** No phrase of so few words is longer, even with the name of an app behind it. */
const MAX_PHRASE_CHARS = 300

const FIND_SHAPES = [
  phrase`\bhow (?:do|can|would|could|should) (?:i|we|you) (?:see|find|view|get to|open|access|locate|look at|pull up|bring up|reach|show) ([^?.!]+)`,
  phrase`\bwhere (?:do|can|would|should) (?:i|you) (?:see|find|view|get to|open|access|locate|look at|go to|go for) ([^?.!]+)`,
  phrase`\bwhere(?:'s| is| are| did| does) ([^?.!]+)`,
  phrase`\b(?:find|locate|show me|take me to) ([^?.!]+)`,
]

const FEATURE_NOUN = phrase`
  \b(?:settings?|preferences?|options?|menu|button|toggle|checkbox|tab|panel|pane|sidebar|toolbar|dialog|feature|
  mode|shortcuts?|icon|inspector|switch|slider)\b`
const FIND_NOUN_RE = phrase`\b(?:which|what) (?:menu|button|setting|option|tab|panel)\b`
const IN_APP_NOUN_RE = phrase`
  \b(?:history|bookmarks|downloads|drafts|archive|trash|extensions|plugins|layers|filters|notifications|billing|
  api keys?|word count|console|dev ?tools|templates|integrations|permissions|export|signature)\b`
const WORLD_TARGET_RE = phrase`
  \b(?:near(?:est|by| me)|closest|restaurants?|caf[eé]s?|hotels?|flights?|airport|pharmacy|museum|recipes?|
  cheapest|best|weather|history of|lunch|dinner)\b`
const LEAD_WORDS = phrase`^(?:(?:the|my|our|an?|all|that|this|those|these) )+`

/** Returns what a "where is" or "how do I find" ask looks for, or "". */
export function findFeatureTarget(text: string, appAliases: readonly string[] = []): string {
  const line = oneLine(text)
  let target =
    FIND_SHAPES.map((shape) => shape.exec(line)?.[1])
      .find(Boolean)
      ?.trim() ?? ''
  // The length is checked before the replacements below, so they run on at most 300 characters.
  if (target.length > MAX_PHRASE_CHARS) return ''
  if (appAliases.length > 0) {
    const apps = appAliases.map(escapeRegExp)
    target = target.replace(phrase` (?:in|on|inside|within|from|for) (?:the )?(?:\S+ )?${apps}(?: app)?$`, '')
  }
  // The first pattern has no i flag, so only capitalised names go: "the dark mode setting in
  // Visual Studio Code" becomes "the dark mode setting", and LEAD_WORDS then leaves "dark mode
  // setting".
  target = target
    .replace(/ (?:in|on|inside|within)(?: the)?(?: [A-Z]\S*){1,3}(?: app)?$/, '')
    .replace(/ (?:in|on) (?:here|this|this app|the app|it)$/i, '')
    .replace(/ (?:at|go|live|located|kept|stored|now)$/i, '')
    .replace(LEAD_WORDS, '')
  return wordCount(target) > MAX_TARGET_WORDS ? '' : target
}

/** Whether an ask is about where a feature is inside an app. */
export function isAppFeatureAsk(text: string): boolean {
  if (FIND_NOUN_RE.test(text)) return true
  const target = findFeatureTarget(text)
  // The world words win over the nouns: "nearest restaurant menu" has "menu" but is no feature. An
  // empty target matches no noun and gives false.
  return !WORLD_TARGET_RE.test(target) && (FEATURE_NOUN.test(target) || IN_APP_NOUN_RE.test(target))
}
