import { phrase } from '../../util/phrase-pattern.ts'

/** "Terminal 2" alone may be the second tab of the app. */
const TRAVEL_RE = phrase`
  \b(?:airlines?|airport|arrivals|boarding|bus|cruise|departs?|ferry|flights?|fly (?:from|to|out)|lounge|plane|taxi|
  heathrow|gatwick|schiphol|jfk|at terminal \d|terminal \d[a-z]? (?:at|of)|gate \w?\d+)\b`
const IN_APP_RE = phrase`\b(?:in|into) terminal\b(?! \w?\d)|\b(?:(?:in|into) (?:my|the|a)|open(?: (?:my|the|a))?|use|using) terminal\b`

/** Phrases in which the name of an app, in lower case, means something else. */
const OTHER_MEANINGS: Readonly<Record<string, RegExp>> = {
  claude: phrase`\bclaude (?:monet|debussy|shannon|bernard|chabrol|van damme|makelele)\b`,
  safari: phrase`\b(?:an?|our|my) safari (?:in|to|for|with|trip|holiday|tour)\b|\b(?:going|went|gone|been|wear|pack) on safari\b|\bsafari (?:lodges?|parks?|trips?|tours?|holidays?|camps?)\b`,
  slack: phrase`\b(?:some|any|more|much|enough|no|little) slack(?: (?:in|for|on|to|left|here|there|today)\b|\W*$)`,
}

/** Whether the name of an app means something else in an ask: the terminal of an airport, a safari in Kenya. */
export function hasOtherMeaning(name: string, ask: string): boolean {
  if (name === 'terminal') return TRAVEL_RE.test(ask) && !IN_APP_RE.test(ask)
  return Object.hasOwn(OTHER_MEANINGS, name) && OTHER_MEANINGS[name]!.test(ask)
}
