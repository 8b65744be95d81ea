import { singularStem } from '../../../../shared/ranking/words.ts'

const oneOf = (words: string) => words.trim().split(/\s+/).join('|')

const STATES =
  oneOf(`open unresolved outstanding unfinished incomplete unpaid pending active closed resolved completed
  finished overdue unread merged paid draft archived failed`)
/** What services hold, as people call it. */
const NOUNS =
  oneOf(`issues? tickets? tasks? todos? bugs? stor(?:y|ies) epics? projects? milestones? sprints? cycles?
  initiatives? pages? docs? documents? files? folders? notes? messages? emails? mails? threads? conversations? events?
  meetings? invoices? bills? payments? orders? customers? clients? subscriptions? subscribers? products? coupons?
  transactions? expenses? refunds? payouts? disputes? quotes? estimates? deals? leads? contacts? compan(?:y|ies)
  opportunit(?:y|ies) deployments? builds? releases? incidents? alerts? errors? crash(?:es)? pull[\\s-]requests? prs?
  merge[\\s-]requests? repos? repositor(?:y|ies) branch(?:es)? databases? tables? records? rows? entr(?:y|ies) forms?
  responses? surveys? comments? cards? boards? channels? reminders? sites? domains? designs? dashboards? campaigns?
  members? users? bookings? workspaces? apps? videos? photos? recordings? transcripts?`)
const NO_STATE_BEFORE = 'the|my|our|a|an|all|any|up|in|on'

/** A word of state such as "open", and the noun of what the ask is about. The service's name may stand between them. */
export const SET_NOUN = new RegExp(
  `\\b(?:(${STATES})\\s+(?:(?!(?:${NO_STATE_BEFORE})\\b)[\\w.]+\\s+)?)?(${NOUNS})\\b`,
  'i',
)
/** "Which issues are still open", "the tickets I have left open" */
const STATE_AFTER = new RegExp(`\\b(?:${NOUNS})\\b.{0,40}?\\b(${STATES})\\b`, 'i')

export const singular = (word: string): string => (word === 'prs' ? 'pr' : (singularStem(word) ?? word))

/** "issues", "stories", "branches" */
export function plural(noun: string): string {
  if (/[^aeiou]y$/.test(noun)) return `${noun.slice(0, -1)}ies`
  return /(?:s|x|ch|sh)$/.test(noun) ? `${noun}es` : `${noun}s`
}

/** What the ask counts, with the noun in the singular. */
export function setNounOf(ask: string): { state: string; noun: string } | undefined {
  const [, state, noun] = SET_NOUN.exec(ask) ?? []
  if (!noun) return undefined
  const words = noun.toLowerCase().replaceAll('-', ' ').split(/\s+/)
  const last = singular(words.at(-1)!)
  return {
    state: (state ?? STATE_AFTER.exec(ask)?.[1] ?? '').toLowerCase(),
    noun: [...words.slice(0, -1), last === 'pr' ? 'PR' : last].join(' '),
  }
}
