/** Finds the sentence with which a model gives its work back: "Run `npm test` and tell me what it prints." */
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { ownWords } from './own-words.ts'

const DO = phrase`(?:run|execute|try|type|enter|open|check|start|restart|look (?:at|in(?:to)?)|re-?run|paste|copy)`
const REPORT = phrase`(?:(?:send|paste|share|post|give|show|tell|forward|copy)(?: (?:me|us|here))?|let me (?:know|see)|report back)`
const SEEN = phrase`(?:what|whatever|the (?:\w+ ){0,3}(?:output|results?|logs?|errors?|messages?|response|lines?|contents?|stack trace|traceback)|its output|if (?:it|that|you|there|the)|whether|how it|back|it back|that back)`

/** What stands before an order to the user. In "the job will run and send the log" nobody is asked. */
const ORDER = phrase`(?:^|[,;:–—] |\b(?:please|now|just|then|you (?:can|could|should|must|may|might)|(?:could|can|would|will) you) )`

/** Each asks the user to do something, mostly with what they are to say of it. */
const HAND_BACKS = [
  phrase`${ORDER}${DO}\b.{0,200}?\b(?:and|then|,)\s+(?:please )?${REPORT}\b.{0,40}?\b${SEEN}\b`,
  phrase`${ORDER}(?:please )?(?:send|paste|share|post|show|give) (?:me )?(?:the )?(?:\w+ ){0,3}(?:output|results?|logs?|errors?|stack trace|traceback)\b.{0,60}\b(?:of|from|after|when you|once you)\b`,
  phrase`\b(?:could|can|would|will) you (?:please )?${DO}\b.{0,200}?(?:\band\b.{0,60}\b${SEEN}|\?)`,
  phrase`\b(?:once|after|when) you(?:'ve| have)? (?:run|ran|done|tried|executed)\b.{0,80}\b${REPORT}\b`,
  phrase`\byou(?:'ll| will)? (?:need|have) to (?:run|execute|re-?run|type|enter)\b`,
  phrase`${ORDER}(?:please |now |next,? |to (?:verify|confirm|check|test|finish|fix)[^,]{0,80}, (?:please )?)?(?:run|execute|re-?run)\b.{0,120}\b(?:to (?:verify|confirm|check|see|make sure)|yourself|on your (?:machine|mac|computer|end|side)|locally|in your terminal)\b`,
]

/** "I could not run the tests. You can run them with `npm test`." */
const NOT_RUN = phrase`\b(?:unable to|could(?: not|n't)|have(?: not|n't)|did(?: not|n't)|was(?: not|n't) able to) (?:run|execute|start|test|verify)\b`
const YOU_CAN_RUN = phrase`\byou can (?:run|execute|start|test|verify) (?:it|them|this|these|that|the)\b`

/** These steps are really the user's. */
const ONLY_USER = phrase`\b(?:sign(?:ing)?[ -]?in|log(?:ging)?[ -]?in|password|passcode|passphrase|2fa|two-factor|one-time code|verification code|captcha|touch id|face id|fingerprint|apple id|credentials?|credit card|payment|api key|plug in|unplug|connect (?:your|the) (?:phone|device|cable|iphone)|physical(?:ly)?|unlock|system settings|privacy (?:&|and) security|sudo)\b`

/** Advice for another day is part of a good report. */
const FOR_LATER = phrase`\b(?:later|in (?:the )?future|next time|from now on|whenever|any ?time|if you (?:ever|want|like|prefer|wish|need|decide|would)|should you (?:ever|want)|to (?:undo|revert|roll back|use|start|stop|see) (?:it|this|that|the)|after (?:you )?(?:apply|merg|deploy|releas|review)|once (?:it(?:'s| is)|this is|you(?:'ve| have)?) (?:applied|apply|merged?|deployed|released))`

const NAMED_COMMAND =
  /\b(?:run|try|execute|type|enter)\b(?: (?:this|these))?(?: on [\w.-]+)?:?\s*`([^`\n]{1,300})`/i
const ANY_CODE = /`([^`\n]{1,300})`/

const sentencesOf = (text: string): string[] => text.split(/(?<=[.!?])\s+|\n+/)

/** The command that the user was asked to run; empty when none is named, undefined when nothing was handed back. */
export function handBackStep(answer: string): string | undefined {
  const words = ownWords(answer)
  const patterns = NOT_RUN.test(words) ? [...HAND_BACKS, YOU_CAN_RUN] : HAND_BACKS
  const sentence = sentencesOf(words).find(
    (each) =>
      patterns.some((pattern) => pattern.test(each.trim())) && !ONLY_USER.test(each) && !FOR_LATER.test(each),
  )
  if (sentence === undefined) return undefined
  const command = [sentence, answer]
    .map((text) => NAMED_COMMAND.exec(text) ?? ANY_CODE.exec(text))
    .find((match) => match !== null)
  return command?.[1]?.trim() ?? ''
}
