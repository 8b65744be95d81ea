import { capitalised } from '../../util/words.ts'

const IRREGULAR_PROGRESS: ReadonlyMap<string, string> = new Map(
  `beginning:began bidding:bid binding:bound breaking:broke bringing:brought building:built buying:bought
  casting:cast catching:caught choosing:chose cutting:cut doing:did drawing:drew driving:drove feeding:fed
  finding:found forgetting:forgot freezing:froze getting:got giving:gave going:went growing:grew hanging:hung
  hiding:hid hitting:hit holding:held keeping:kept laying:laid leaving:left lending:lent letting:let lighting:lit
  losing:lost making:made paying:paid putting:put quitting:quit reading:read relaying:relayed riding:rode ringing:rang
  running:ran saying:said seeing:saw selling:sold sending:sent setting:set shooting:shot shrinking:shrank shutting:shut
  sliding:slid speaking:spoke spending:spent spinning:spun splitting:split spreading:spread sticking:stuck
  striking:struck sweeping:swept taking:took teaching:taught telling:told throwing:threw waking:woke winding:wound
  withdrawing:withdrew writing:wrote`
    .split(/\s+/)
    .map((forms) => forms.split(':') as [string, string]),
)
const NOT_PROGRESS: readonly string[] = [
  'anything',
  'during',
  'evening',
  'everything',
  'meeting',
  'morning',
  'nothing',
  'something',
]

function regularPast(stem: string): string {
  if (stem.endsWith('e')) return `${stem}d`
  return /[^aeiou]y$/.test(stem) ? `${stem.slice(0, -1)}ied` : `${stem}ed`
}

/** The past of the verbs with which a request to act may begin. */
const REQUEST_PAST = new Map(
  `open close create make:made add delete remove move copy paste rename save send:sent post write:wrote type click press
  start stop:stopped launch run:ran play pause switch turn set:set put:put update change download cancel replace edit
  correct fix throw:threw empty restore give:gave fill book order text message tell:told share skip:skipped`
    .split(/\s+/)
    .map((verb) => {
      const [request = '', past = regularPast(request)] = verb.split(':')
      return [request, past] as const
    }),
)

/** "added", "moved", "sent" */
export const REQUEST_PASTS: ReadonlySet<string> = new Set(REQUEST_PAST.values())

/** Also knows the verbs of the list with a prefix, as in "rebuilding" and "undoing". */
function irregularPast(word: string): string | undefined {
  const [, prefix = '', verb = ''] = /^(over|re|un)(.+)$/.exec(word) ?? []
  const past = IRREGULAR_PROGRESS.get(verb)
  return IRREGULAR_PROGRESS.get(word) ?? (past && prefix + past)
}

/** The stem of "moving" lacks its "e", which the past does not need. */
function pastOfProgressWord(word: string): string | undefined {
  const stem = /^([a-z]*[aeiouy][a-z]*)ing$/.exec(word)?.[1]
  if (!stem || NOT_PROGRESS.includes(word)) return undefined
  return irregularPast(word) ?? regularPast(stem)
}

const pastOfRequestWord = (word: string) => REQUEST_PAST.get(word)

function rewriteFirstWord(line: string, pastOf: (word: string) => string | undefined): string | undefined {
  const [, word = '', rest = ''] = /^(\p{L}+)(\s.*|[.…]*)$/su.exec(line) ?? []
  const past = pastOf(word.toLowerCase())
  return past && past + rest
}

const QUOTED = /"[^"]*"|“[^”]*”/
/** As in "Saving and closing Notes, then quitting". */
const SURELY_NEXT = /(?<=^\p{L}+ and | then )\p{L}+ing\b/u
/** As in "Saving the note and telling Mara". Before other words it may be a noun: "booking details". */
const NEXT_BY_OBJECT =
  /(?<=(?:,| and) )\p{L}+ing(?= (?:an?|the|your|its?|them|this|that|these|those|all|both|every|up|off|out)\b| ["“\p{Lu}\d])/u
/** Also matches quoted texts, which must stay as they are. */
const NEXT_PROGRESS_RE = new RegExp(
  [QUOTED, SURELY_NEXT, NEXT_BY_OBJECT].map(({ source }) => source).join('|'),
  'gu',
)

/** "Opening Notes" becomes "Opened Notes". Returns undefined for a line that does not begin with such a verb. */
export function pastOfProgress(line: string): string | undefined {
  const past = rewriteFirstWord(line, pastOfProgressWord)
  return past && capitalised(past.replace(NEXT_PROGRESS_RE, (word) => pastOfProgressWord(word) ?? word))
}

const NEXT_CLAUSE_RE = /(,? (?:and then|then|and) |, )/i

/**
 * "Open Notes, then play music" becomes "Opened Notes, then played music". Returns undefined for a line that does not
 * begin with a known verb, or that may go on with an action that cannot be told from an object: "order and book lists".
 */
export function pastOfRequest(line: string): string | undefined {
  const [first = '', ...rest] = line.split(NEXT_CLAUSE_RE)
  let past = rewriteFirstWord(first, pastOfRequestWord)
  for (let at = 0; past && at < rest.length; at += 2) {
    const [joint = '', clause = ''] = rest.slice(at)
    const next = /then/i.test(joint)
      ? rewriteFirstWord(clause, pastOfRequestWord)
      : /^\p{Lu}/u.exec(clause) && clause
    past = next ? past + joint + next : undefined
  }
  return past && capitalised(past)
}
