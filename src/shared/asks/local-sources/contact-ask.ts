import { phrase } from '../../util/phrase-pattern.ts'
import { wordSet } from '../../util/words.ts'

export type ContactField = 'phone' | 'email' | 'address' | 'birthday' | 'all'

export interface ContactAsk {
  source: 'contacts'
  name: string
  field: ContactField
  /** The ask says that the answer lies in the contacts. Any other may be about somebody whom only the web knows. */
  namesContacts?: true
}

const FIELDS: [field: ContactField, words: RegExp][] = [
  [
    'phone',
    phrase`(?:(?:mobile|cell|cellphone|telephone|home|work|office|contact) )?(?:number|phone numbers?)|phone|mobile|cell`,
  ],
  ['email', phrase`(?:(?:work|home|private|personal) )?e-?mail(?: address)?`],
  ['address', phrase`(?:(?:home|work|street|postal|mailing) )?address`],
  ['birthday', phrase`birthday|date of birth`],
  ['all', phrase`contact(?: details| info| information| card)?|details`],
]
const HEAD = phrase`
  what's|what is|what was|whats|what are|give me|get me|get|find|find me|show|show me|tell me|look up|do i have|do you have|do you know|
  i need|need|when's|when is|read me|pull up`
/** The apostrophe of "O'Neill" is written as a code, since `phrase` makes a plain one optional. */
const NAME = phrase`(?<name>(?:my |the )?[\p{L}][\p{L}.\x27-]*(?: [\p{L}][\p{L}.\x27-]*){0,2}?)`
const anyField = phrase`${FIELDS.map(([, words]) => words.source)}`
/** The named group of `NAME` may stand only once in a pattern. */
const FORMS = [
  phrase`^(?:${HEAD}) ${NAME}(?:'s|s') (?<field>${anyField})(?: again)?$`,
  // Without a question word, only the apostrophe shows that somebody is named.
  phrase`^${NAME}(?:\x27s|s\x27) (?<field>${anyField})$`,
  phrase`^(?:${HEAD}) (?:the |an? |any )?(?<field>${anyField}) for ${NAME}$`,
  // "The number of planets" is no phone number.
  phrase`^(?:${HEAD}) (?:the |an? |any )?(?<field>${anyField})(?<!\bthe number) of ${NAME}$`,
].map((form) => new RegExp(form.source, 'iu'))
const LIVES = new RegExp(phrase`^where does ${NAME} live$`.source, 'iu')
const IN_CONTACTS = phrase` (?:in|from|according to) (?:my |the )?(?:contacts|address book)$`
const LISTED = new RegExp(phrase`^(?:find|show|show me|look up|get|is|do i have) ${NAME}$`.source, 'iu')

/** People whom one names by what they are. Any other "the …" is a place or a company, which the web knows. */
const KNOWN_BY_ROLE = wordSet(`
  plumber electrician dentist doctor vet landlord landlady babysitter nanny cleaner gardener hairdresser accountant lawyer
  neighbour neighbor mechanic therapist physio teacher coach handyman painter boss`)
const NO_PERSON = phrase`
  ^(?:who|what|when|where|which|how|why|is|are|the|an?|by|in|of|on|for|to|from|with|our|all|any|some|other|new|full|find|show|get)\b|
  ^(?:my|your|this|that|it|its|jarn|here|there|who|what|someone|somebody|today|tomorrow|apple|amazon|google|microsoft|everyone)$|
  \b(?:support|service|customer|company|bank|hotel|restaurant|store|shop|airlines?|office|hospital|pizza|ip|mac|wifi|house|palace|
  school|university|card|account|order|tracking|flight|room|phone|serial|confirmation|laptop|computer|
  machine|server|router|printer|site|domain|page|sales?)\b`

const nameOf = (said: string): string | undefined => {
  const name = said.replace(/['’]s?$/, '').trim()
  const [, article, role] = /^(my|the) (.+)$/.exec(name) ?? []
  if (article === 'the' && !KNOWN_BY_ROLE.has(role!)) return undefined
  const person = role ?? name
  return NO_PERSON.test(person) ? undefined : person
}

/** "What's Mara's phone number?", "Find Mara in my contacts" */
export function readContactAsk(said: string): ContactAsk | null {
  const text = said.replace(IN_CONTACTS, '')
  if (text === said) return readPersonAsk(text)
  const listed = nameOf(LISTED.exec(text)?.groups?.name ?? '')
  const ask = readPersonAsk(text) ?? (listed && ({ source: 'contacts', name: listed, field: 'all' } as const))
  return ask ? { ...ask, namesContacts: true } : null
}

function readPersonAsk(text: string): ContactAsk | null {
  for (const form of FORMS) {
    const { name = '', field = '' } = form.exec(text)?.groups ?? {}
    const person = name && nameOf(name)
    const known = FIELDS.find(([, words]) => new RegExp(`^(?:${words.source})$`).test(field))
    if (person && known) return { source: 'contacts', name: person, field: known[0] }
  }
  const lives = nameOf(LIVES.exec(text)?.groups?.name ?? '')
  return lives ? { source: 'contacts', name: lives, field: 'address' } : null
}
