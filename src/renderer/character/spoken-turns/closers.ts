// The words with which a user ends a conversation.

import { replyInEnglish } from '../../../shared/replies/other-languages.ts'

const GAP = '[,!. ]+'
const LEAD = `(?:(?:ok|okay|alright|all right|got it|thanks|no|hey|please|jarn|oh|uh|um|well|wait|actually)${GAP})*`
const TAIL = `(?:${GAP}(?:thanks|thank you|please|jarn|now))*[.!]*`

const wholeTurn = (phrases: string[], lead = LEAD) => new RegExp(`^${lead}(?:${phrases.join('|')})${TAIL}$`)

const normalised = (text: string) =>
  replyInEnglish(text).toLowerCase().replaceAll('’', "'").replace(/\s+/g, ' ').trim()

const FINISHED = [
  'all good',
  "(?:we're|we are|i'm|i am) (?:good|done)",
  "(?:that's|that is) (?:all(?: i need)?|enough)",
  'enough',
]
const CLOSING_RE = wholeTurn([
  ...FINISHED,
  `stop(?:${GAP}(?:it|that|now|talking|speaking|reading|listening|everything|stop))*`,
  'cancel(?: (?:it|that))?',
  'never ?mind',
  'abort',
  'halt',
])

export const isConversationClosing = (text: string): boolean => CLOSING_RE.test(normalised(text))

const FINISHED_RE = wholeTurn(FINISHED)

/** "I'm done" ends a conversation, but not as the reply to a task's "Tell me when you're done". */
export const saysFinished = (text: string): boolean => FINISHED_RE.test(normalised(text))

const CANCELS_RE = wholeTurn(['cancel (?:it|that)'])

export const cancelsLastAsk = (text: string): boolean => CANCELS_RE.test(normalised(text))

export type Closer = 'thanks' | 'goodbye' | 'nothing-more'

const SOFT_LEAD = `(?:(?:ok|okay|alright|all right|great|cool|perfect|awesome|got it|jarn)${GAP})*`
const THANKS = '(?:thanks|thank you|cheers)(?: (?:a lot|so much|very much))?'

const CLOSERS: [Closer, RegExp][] = [
  ['thanks', wholeTurn([THANKS], SOFT_LEAD)],
  [
    'goodbye',
    wholeTurn(
      [
        'bye(?:[ -]bye)?',
        'good ?bye',
        'good ?night',
        'see (?:you|ya)(?: (?:later|soon|tomorrow|around))?',
        'talk (?:to you )?(?:later|soon|tomorrow)',
      ],
      `${SOFT_LEAD}(?:${THANKS}${GAP})?`,
    ),
  ],
  [
    'nothing-more',
    wholeTurn(
      [
        `no${GAP}${THANKS}`,
        'nothing (?:else|more)',
        "that's (?:it|all)(?: for (?:now|today))?",
        "that(?:'ll| will) (?:be all|do)",
        'forget (?:about )?it',
        'shut up',
        '(?:be )?(?:quiet|silent)',
        'silence',
        'hush|shush|shh+',
      ],
      `${SOFT_LEAD}(?:(?:no|${THANKS})${GAP})?`,
    ),
  ],
]

/** A polite end of the conversation, which gets a short acknowledgement. */
export const matchCloser = (text: string): Closer | undefined =>
  CLOSERS.find(([, pattern]) => pattern.test(normalised(text)))?.[0]

/** "No thanks" after "Shall I send it?" is an answer. A goodbye never is, nor is the reply to "Anything else?". */
export const closerAnswersQuestion = (closer: Closer, lastLine = ''): boolean =>
  closer !== 'goodbye' &&
  /\?["”’]?\s*$/.test(lastLine) &&
  !/\b(?:anything|something) else\b[^.!]*$/i.test(lastLine)

const WELL_RE = wholeTurn(['all good', "(?:we're|we are|i'm|i am) good"])
const HOW_ARE_YOU_RE =
  /\bhow(?:'s|’s| is| are| have)\b[^.!?]*\b(?:you|things|everything|life|it going|day|morning|afternoon|evening|night|week|weekend)\b[^.!?]*\?["”’]?\s*$/i

/** "I'm good" ends a conversation, but not as the reply to "How are you?". */
export const tellsHowTheyAre = (text: string, lastLine = ''): boolean =>
  WELL_RE.test(normalised(text)) && HOW_ARE_YOU_RE.test(lastLine)

const ACK_LINES: Record<Closer, string> = { thanks: 'Anytime.', goodbye: 'See you.', 'nothing-more': 'Okay.' }

export const closerAckLine = (closer: Closer): string => ACK_LINES[closer]
