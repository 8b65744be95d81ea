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
].map((forms) => forms.split(' ') as [string, string, string])

const IMPERATIVE_PAST = new Map(VERBS.map(([imperative, , past]) => [imperative, past]))
const PROGRESSIVE_PAST = new Map(VERBS.map(([, progressive, past]) => [progressive, past]))

function rewriteFirstWord(line: string, forms: ReadonlyMap<string, string>): string | undefined {
  const [, word = '', rest = ''] = /^(\p{L}+)(\s.*|[.…]*)$/su.exec(line) ?? []
  const past = forms.get(word.toLowerCase())
  return past && past.charAt(0).toUpperCase() + past.slice(1) + rest
}

/** "Opening Notes" becomes "Opened Notes". Returns undefined for a line that reports no progress. */
export const pastOfProgress = (line: string) => rewriteFirstWord(line, PROGRESSIVE_PAST)

/** "Open Notes" becomes "Opened Notes". Returns undefined for a line that does not begin with a known verb. */
export const pastOfImperative = (line: string) => rewriteFirstWord(line, IMPERATIVE_PAST)
