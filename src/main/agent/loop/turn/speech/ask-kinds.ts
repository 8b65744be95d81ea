import { phrase } from '../../../../../shared/util/phrase-pattern.ts'

const LEAD_IN = /^(?:(?:hey|hi|ok|okay|so|um|uh|jarn|please|and)\b[\s,.!]*)+/
/** "Can you open Notes?" is a request, although it has the form of a question. */
const POLITE_REQUEST =
  /^(?:can|could|would|will) you (?!(?:please )?(?:tell me|explain|remind me (?:what|who|how)))/
const QUESTION_OPENING = phrase`^(?:
  (?:what|who|when|where|how)s?|whose|whom|why|which|
  is|are|am|was|were|does|did|do (?:I|you|we|they)|should|has|have (?:I|you|we)|
  (?:can|could|may|will|would) (?!you\b|we\b)\w+|
  (?:is|are|was|were|does|did|has|have|ca|could|wo|would|should)n't|don't (?:I|you|we|they)|
  tell me|explain|define|describe
)\b`
const GREETING =
  /^(?:hi|hello|hey|yo|howdy|good (?:morning|afternoon|evening|night)|(?:thanks|thank you)(?: so much| a lot)?)(?: there)?(?:,? jarn)?[\s.!]*$/
const INSTANT_EMBED = /^(?:the )?(?:weather|forecast|time in|convert|calculate|\d[\d\s.,]*[-+*/x×÷%])/

const openingOf = (said: string) => said.trim().toLowerCase().replace(LEAD_IN, '')

export function isQuestionAsk(said: string): boolean {
  const words = openingOf(said)
  return !POLITE_REQUEST.test(words) && (QUESTION_OPENING.test(words) || words.endsWith('?'))
}

const isSimpleGreetingAsk = (said: string): boolean => GREETING.test(said.trim().toLowerCase())

/** An ask that a small card answers, such as the weather or a conversion. */
const isInstantEmbedAsk = (said: string): boolean => INSTANT_EMBED.test(openingOf(said))

/** Whether the words alone show that the user wants a reply, not an action. */
export const expectsReply = (said: string): boolean =>
  isQuestionAsk(said) || isSimpleGreetingAsk(said) || isInstantEmbedAsk(said)
