import { VERBS } from '../safety/press/verbs.ts'

export interface OfferRisk {
  risk: 'safe' | 'money' | 'send' | 'publish' | 'destructive'
  /** The word that determined the risk; empty when none did. */
  word: string
}

const MONEY = [...VERBS.money, 'order', 'sell', 'book', 'renew', 'checkout']
const SEND = [...VERBS.send, ...'email mail message text reply respond forward share invite rsvp'.split(' ')]
const PUBLISH = [...VERBS.publish, 'post', 'upload', 'release', 'broadcast']
const CLEARING = [
  ...VERBS.delete,
  ...['trash', 'terminate', 'cancel'],
  String.raw`(?:end|stop)(?= (?:my|the|your) (?:[\w-]+ )?(?:subscription|membership|trial)\b)`,
  // "Format the text" and "drop it into the folder" destroy nothing.
  String.raw`format(?= (?:[\w'-]+ ){0,3}(?:drives?|disks?|partitions?|volumes?|usb|cards?)\b)`,
  String.raw`drop(?= (?:[\w'-]+ ){0,3}(?:tables?|databases?|columns?|collections?|schemas?|class|course)\b)`,
]

/** The positions where an action verb counts: at the start of a clause, or after a word that requests it. */
const HEAD = String.raw`(?:^|[.,;:!?\n("“*•]|(?<!\w)-|\b(?:and|then|to|or|please|now|just|also|you|i|we|me|let['’]s|will|i['’]ll|can|should|must|git)\b)\s*`
/** Excludes noun phrases such as "order history" and "text editor". */
const NOT_A_THING = String.raw`(?!\s+(?:app|attention|box|boxes|button|details?|editor|fields?|files?|folders?|history|id|list|notes|number|of|office|page|prices?|reviews?|settings|size|status|tab|threads?|view|window)\b)`

const NEXT_DESTRUCTIVE_RE = new RegExp(
  `${HEAD}(${CLEARING.join('|')}|empty (?:the |my )?(?:recycle )?(?:trash|bin))\\b${NOT_A_THING}|\\b(to (?:the |my )?(?:recycle )?(?:trash|bin))\\b`,
  'i',
)
/** These count at any position. */
const ANYWHERE_RE =
  /\b(delet(?:e|es|ing)|eras(?:e|es|ing)|uninstall(?:s|ing)?|overwrit(?:e|es|ing)|deactivat(?:e|es|ing)|unsubscrib(?:e|es|ing)|get(?:ting)? rid of|throw(?:ing)?(?! an? (?:\w+ )?(?:error|exception)\b)(?= (?:(?:[\w'’-]+ ){0,8}away|(?:[\w'’-]+ ){0,4}out)\b))\b/i
const MONEY_PHRASE_RE =
  /\b(?:plac(?:e|ing) (?:an?|the|my|your) (?:order|bid|bet)|complet(?:e|ing) (?:the|my|your) (?:order|purchase|payment|booking|checkout)|(?:proceed|go|continue) to (?:the )?(?:checkout|payment)|top(?:ping)? up (?:my|the|your) |check ?out (?:the |my |your )?(?:cart|basket|order)|(?:send|give(?! (?:me|us)\b)|lend|transfer|wire|tip|venmo|zelle|paypal) (?:[\w'.-]+ ){0,3}(?:money|[$€£]\s?\d|\d[\d.,]* ?(?:dollars?|euros?|pounds?|francs?|usd|eur|gbp|chf)\b))/i
/** These verbs commit the user only together with such objects: "merge the two tables" does not. */
const WITH_OBJECT = [
  String.raw`(?:merge|push)(?= (?:[\w#'-]+ ){0,3}(?:prs?|pull requests?|branch(?:es)?|commits?|changes|to (?:main|master|origin|production))\b)`,
  String.raw`(?<=\b(?:git|commit(?: (?:it|this|them|everything|(?:the|my) changes))? and) )push`,
  String.raw`sign(?= (?:[\w'-]+ ){0,3}(?:contract|agreement|lease|documents?|form|petition)\b)`,
  String.raw`(?:accept|decline)(?= (?:[\w'-]+ ){0,3}(?:invites?|invitations?|meetings?|offers?)\b)`,
  'apply(?= for\\b)',
]
/** "Git checkout main" buys nothing. */
const GIT_CHECKOUT = String.raw`(?!(?<=\bgit )checkout|checkout (?:-b|main|master|develop|(?:[\w/-]+ ){0,3}branch)\b)`
const VERB_RE = new RegExp(
  `${HEAD}(${GIT_CHECKOUT}(?:${MONEY.join('|')})|${[...SEND, ...PUBLISH, ...WITH_OBJECT].join('|')})\\b${NOT_A_THING}`,
  'gi',
)

const AGENT = String.raw`(claude(?:\s+code)?|codex(?:\s+cli)?)\b`
const AGENT_RECIPIENT_RE = new RegExp(
  String.raw`\b(?:ask|tell|message|text|prompt|send|give|hand)\s+${AGENT}|\bto\s+(?:the\s+)?${AGENT}`,
  'i',
)
const CODING_CONTEXT_RE =
  /\b(?:coding|codebase|source code|git|repo(?:sitory)?|pull request|bugs?|refactor(?:ing)?|(?:unit|failing) tests?|stack trace|compiler|typescript|javascript|python)\b/i
/** "And" ends a clause unless it continues with the same object. */
const CLAUSE_END = /[,;.!?\n]|\b(?:then|and(?!\s+(?:an?|the|my|your|its|this|that|these|those)\b))\b/i

/**
 * Returns the coding agent that a text delegates to, or an empty string. Claude may be a person, so `about`
 * must confirm it.
 */
export function codingAgentRecipient(text: string, about = text): string {
  const [, told, receives] = AGENT_RECIPIENT_RE.exec(text) ?? []
  const name = (told ?? receives ?? '').toLowerCase().replace(/\s+/g, ' ')
  if (name === 'claude' && !CODING_CONTEXT_RE.test(about)) return ''
  return name.split(' ')[0]!
}

function destructiveWord(phrase: string): string {
  const words = phrase.toLowerCase().split(' ')
  return words[0] === 'to' ? words.at(-1)! : words[0]!
}

/** What the user wants to be reminded of happens later, and the user does it. */
const REMINDER_RE =
  /\b(?:remind (?:me|us)|(?:(?:set|add|create|make|schedule|put)(?: me| us| you| up| in)?|(?:send|give) (?:me|us)) (?:an?|another|the) (?:[\w-]+ )?reminder)\b/i

function withoutReminder(text: string): string {
  const reminder = REMINDER_RE.exec(text)
  if (!reminder) return text
  const [clause] = text.slice(reminder.index).split(CLAUSE_END, 1)
  return text.slice(0, reminder.index) + text.slice(reminder.index + clause!.length)
}

/** How risky it is to do at once what an offer or a task says. */
export function classifyOfferRisk(offer: string): OfferRisk {
  const text = withoutReminder(offer)
  const next = NEXT_DESTRUCTIVE_RE.exec(text)
  const anywhere = ANYWHERE_RE.exec(text)
  const paying = MONEY_PHRASE_RE.exec(text)
  const hits = [
    ...(next ? [{ at: next.index, word: destructiveWord(next[1] ?? next[2]!) }] : []),
    ...(anywhere ? [{ at: anywhere.index, word: anywhere[1]!.toLowerCase() }] : []),
    ...(paying ? [{ at: paying.index, word: 'checkout' }] : []),
    ...[...text.matchAll(VERB_RE)].map(({ 0: all, 1: verb = '', index }) => ({
      at: index + all.length - verb.length,
      word: verb.toLowerCase(),
    })),
  ]
  const first = hits.toSorted((one, other) => one.at - other.at)[0]
  if (!first) return { risk: 'safe', word: '' }
  const { at, word } = first
  if (MONEY.includes(word)) return { risk: 'money', word }
  if ([...PUBLISH, 'merge', 'push'].includes(word)) return { risk: 'publish', word }
  if (![...SEND, 'sign', 'accept', 'decline', 'apply'].includes(word)) return { risk: 'destructive', word }
  // Delegating to a coding agent is not a send to a person, as long as the agent is the recipient.
  const clause = text.slice(at).split(CLAUSE_END, 1)[0]!
  const toAgent = hits.length === 1 && codingAgentRecipient(clause, text) !== ''
  return toAgent ? { risk: 'safe', word: '' } : { risk: 'send', word }
}

/** Whether an ask must be confirmed by the user before it runs. */
export const offerNeedsConfirm = (ask: string): boolean => classifyOfferRisk(ask).risk !== 'safe'
