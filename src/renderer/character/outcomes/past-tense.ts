import { capitalised } from '../../../shared/util/words.ts'

/** Imperative, progressive and past form of the verbs that receipts use. */
const VERBS = [
  'open opening opened',
  'close closing closed',
  'create creating created',
  'make making made',
  'add adding added',
  'delete deleting deleted',
  'remove removing removed',
  'move moving moved',
  'copy copying copied',
  'paste pasting pasted',
  'rename renaming renamed',
  'save saving saved',
  'send sending sent',
  'post posting posted',
  'write writing wrote',
  'type typing typed',
  'click clicking clicked',
  'press pressing pressed',
  'start starting started',
  'stop stopping stopped',
  'launch launching launched',
  'run running ran',
  'play playing played',
  'pause pausing paused',
  'switch switching switched',
  'turn turning turned',
  'set setting set',
  'put putting put',
  'update updating updated',
  'change changing changed',
  'download downloading downloaded',
  'cancel cancelling cancelled',
  'replace replacing replaced',
  'edit editing edited',
  'correct correcting corrected',
  'fix fixing fixed',
  'throw throwing threw',
  'empty emptying emptied',
  'restore restoring restored',
  'give giving gave',
  'fill filling filled',
  'book booking booked',
  'order ordering ordered',
  'text texting texted',
  'message messaging messaged',
  'tell telling told',
  'share sharing shared',
  'skip skipping skipped',
].map((forms) => forms.split(' ') as [string, string, string])

const IMPERATIVE_PAST = new Map(VERBS.map(([imperative, , past]) => [imperative, past]))
const PROGRESSIVE_PAST = new Map(VERBS.map(([, progressive, past]) => [progressive, past]))

const NEXT_CLAUSE_RE = /(,? (?:and then|then|and) |, )/i

function rewriteFirstWord(line: string, forms: ReadonlyMap<string, string>): string | undefined {
  const [, word = '', rest = ''] = /^(\p{L}+)(\s.*|[.…]*)$/su.exec(line) ?? []
  const past = forms.get(word.toLowerCase())
  return past && past + rest
}

const PROGRESS_RE = /^(?!(?:nothing|everything|something|anything|during|morning|evening)\b)\p{L}+ing\b/iu

/** Whether the line only says what is going on, as "Looking in Notes" does. */
export const isAnnouncement = (line: string): boolean => PROGRESS_RE.test(line) && !pastOfProgress(line)

/** "Opening Notes" becomes "Opened Notes". Returns undefined for a line that reports no progress. */
export function pastOfProgress(line: string): string | undefined {
  const past = rewriteFirstWord(line, PROGRESSIVE_PAST)
  return past && capitalised(past)
}

/**
 * "Open Notes, then play music" becomes "Opened Notes, then played music". Returns undefined for a line in which an
 * action does not begin with a known verb.
 */
export function pastOfImperative(line: string): string | undefined {
  const [first = '', ...rest] = line.split(NEXT_CLAUSE_RE)
  let past = rewriteFirstWord(first, IMPERATIVE_PAST)
  for (let at = 0; past && at < rest.length; at += 2) {
    const [joint = '', clause = ''] = rest.slice(at)
    const next = rewriteFirstWord(clause, IMPERATIVE_PAST)
    // After "and" or a comma the clause may be another object of the same verb.
    past = next || !/then/i.test(joint) ? past + joint + (next ?? clause) : undefined
  }
  return past && capitalised(past)
}
