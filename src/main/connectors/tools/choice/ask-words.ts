import { imperativeOf } from '../../../../shared/asks/imperative.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

/** A goal that begins so holds the user's words in quotes. The rest of it is ours. */
const QUOTED_ASK = /^The user asked Jarn, their voice assistant: "(.*)"(?:\n|$)/

export const askOf = (goal: string): string => QUOTED_ASK.exec(goal)?.[1] ?? goal

const CHANGES = phrase`
  \b(?:create|add|make|write|compose|save|update|log|post|edit|change|set|move|assign|rename|draft|schedule|reschedule|
  book|remind|delete|remove|archive|comment|reply|respond|send|forward|upload|publish|share|invite|cancel|complete|
  finish|close|reopen|resolve|mark|tick|accept|decline|approve|reject|merge|refund|pay|label|tag|snooze|put|insert|
  append|duplicate|deploy|redeploy|restart|pause|resume|revert|restore|trash|clear|
  (?:file|start) (?:an?|the|this|that|it))\b`
/** "Did Ben reply?" and "What did Mara write?" ask what has happened. */
const ASKS_OF_THE_PAST = phrase`
  ^(?:(?:who|what|when|where|why|how|which(?: \S+){1,3}) )?(?:did|has|had|have (?:i|we|you|they))\b`
/** They have other meanings too, so they count only at the start. "Tell me" asks for an answer. */
const MESSAGES = phrase`^(?:new|e-?mail|message|dm|ping|text|invoice|block|tell (?!me\b|us\b)|let (?!me\b|us\b).+ know)`

/** Whether the user wants something to be changed in a service. */
export const wantsChange = (ask: string): boolean =>
  !ASKS_OF_THE_PAST.test(ask) && (CHANGES.test(ask) || MESSAGES.test(imperativeOf(ask)))

/** The words of a text in lower case with one space around each, so that whole words can be searched for. */
export const spacedWords = (text: string): string =>
  ` ${
    text
      .toLowerCase()
      .match(/[a-z\d]+/g)
      ?.join(' ') ?? ''
  } `

/** Returns where a word or phrase begins among the words, in the singular or the plural, or -1. */
export function placeOf(words: string, text: string): number {
  const sought = spacedWords(text).trimEnd()
  if (!sought) return -1
  const forms = [`${sought} `, `${sought}s `, `${sought}es `, sought.replace(/y$/, 'ies ')]
  const places = forms.map((form) => words.indexOf(form)).filter((place) => place >= 0)
  return places.length > 0 ? Math.min(...places) : -1
}

/** What people say of a subject without naming it, and the words that services use for it. */
const SUBJECTS: readonly (readonly [said: RegExp, topics: string])[] = [
  [
    phrase`\b(?:inbox|unread|newsletter|repl(?:y|ied)|wr(?:ote|ite) (?:me|back)|hear(?:d)? (?:back )?from|sent|e-?mail(?:ed)?)\b`,
    'email',
  ],
  [
    phrase`\b(?:free|busy|available|agenda|my (?:day|week|morning|afternoon|evening|next)|stand-?up|lunch|dinner|\d{1,2}(?::\d\d)? ?(?:am|pm)|noon|call with|meet(?:ing)?|do i have (?:on |today|tomorrow|tonight|this|next)|reschedule)\b`,
    'calendar event',
  ],
  [phrase`\b(?:assigned to me|bugs?|backlog|blocke(?:d|rs?)|on my plate|[a-z]{2,6}-\d+)\b`, 'issue task'],
  [phrase`\b(?:to-?dos?|my list|remind|chores?|due|overdue|do i have to do)\b`, 'task todo'],
  [phrase`\b(?:notes?|wiki|write-?up|handbook|policy|guidelines|specs?|brief)\b`, 'page doc document'],
  [
    phrase`\b(?:pdf|attachments?|slides|deck|presentation|photos?|contract|budget|scans?|receipts?)\b`,
    'file document',
  ],
  [phrase`\b(?:spreadsheet|sheet|budget)\b`, 'spreadsheet'],
  [
    phrase`\b(?:money|earn(?:ed|ings)?|make this|made (?:this|last|today)|income|revenue|paid|pa(?:y|id) (?:me|us)|charged?|sales)\b`,
    'payment balance revenue',
  ],
  [phrase`\b(?:bought|purchases?|shipp?(?:ed|ing|ment)|delivery|sales?|sold)\b`, 'order sale'],
  [phrase`\b(?:cancell?ed|churn(?:ed)?|upgraded|renew(?:s|ed|als?)?)\b`, 'subscription'],
  [
    phrase`\b(?:phone numbers?|(?:e-?mail )?address of|contact details|customers?|clients?|prospects?|deals?|leads?)\b`,
    'contact customer deal',
  ],
  [phrase`\b(?:prs?|merge|code review|to review)\b`, 'pull request merge request'],
  [
    phrase`\bdms?\b|#[a-z]|\b(?:say|said|saying|posted|mention(?:s|ed)?|talk(?:ed|ing)? about|team chat)\b`,
    'message channel',
  ],
  [phrase`\b(?:down|outage|crash(?:es|ed|ing)?|broken|exceptions?|stack trace)\b`, 'error incident'],
  [
    phrase`\b(?:visitors?|traffic|sign-?ups?|page ?views?|conversions?|active users)\b`,
    'visitors signups funnel',
  ],
]

/** The words of an ask, with those that services use for its subject. */
export const topicWordsOf = (ask: string): string =>
  spacedWords([ask, ...SUBJECTS.flatMap(([said, topics]) => (said.test(ask) ? topics : []))].join(' '))
