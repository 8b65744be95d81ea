/*
 * Tests a reply against a fixed series of cases, where the first match decides. Context that is
 * too old is turned into empty strings beforehand, so the later tests treat it as never said.
 * Listening noises and unfinished speech come before anything that could start a task, and a
 * standing offer comes before the last ask. The result is only a description of what to do;
 * nothing is spoken or started here.
 */
import { classifyOfferRisk } from '../../../shared/asks/offer-risk.ts'
import { offerTaskOf } from '../../../shared/asks/offer-task.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { isComplaintTurn, NOT_WHAT_I_ASKED_RE, rejectsPick } from './complaints.ts'
import { arithmeticFollowUp } from './numeric-answer.ts'
import { taskPhraseOf } from './task-phrase.ts'
import { isBareAssent, isDoInsist, isRemark, proposalIn, tidyReply } from './turn-kinds.ts'
import { isUnfinishedUtterance } from './unfinished.ts'

export const BARE_REPLY_TTL_MS = 120_000

export type BareReplyBinding =
  | { kind: 'none' | 'ack' | 'wait'; reason: string }
  /** `say` is empty when the model is to compose the line. */
  | { kind: 'say'; reason: string; say: string; instruction: string }
  | { kind: 'ask'; reason: string; ask: string; binds: 'answer' | 'lastAsk' | 'offer' }

/** A text without its time counts as fresh. */
export interface BareReplyContext {
  now?: number
  ttlMs?: number
  lastAsk?: string
  lastAskAt?: number
  lastJarnLine?: string
  lastJarnAt?: number
  pendingOffer?: string
  pendingOfferAt?: number
  /**
   * Has no time of its own, so the TTL does not apply to it.
   */
  lastAnswerValue?: number
  /** The candidate that Jarn last picked. */
  lastChosen?: string
  previousUserTurn?: string
  taskRunning?: boolean
}

/**
 * One to four such phrases, then optional fillers, must fill the whole reply: "okay, cool"
 * matches, "okay, open Mail" does not.
 */
const BACKCHANNEL_RE = phrase`
  ^(?:(?:ok(?:ay)?|hm+|m+[ -]?hm+|uh[ -]huh|yeah|yep|yes|right|sure|cool|nice|great|good|fine|alright|got it|I see|thanks|
  thank you|[ao]h|wow|perfect|awesome|amazing|excellent|exactly|correct|that's (?:right|correct)|looks (?:good|great)|
  (?:ha ?)+|go on|keep going|continue|carry on|take your time|no (?:rush|problem|worries)|don't worry)\b[ ,.!]*){1,4}
  (?:(?:please|jarn|then|so much|very much|a lot)\b[ ,.!]*)*$`
/**
 * "what", "sorry" and "huh" count only with a question mark after them, so a plain "sorry" is no
 * request to repeat.
 */
const REPEAT_REPLY_RE = phrase`
  ^(?:sorry,? )?(?:(?:can|could) you )?(?:please )?
  (?:say (?:that|it) again|repeat(?: that| it| yourself)?|come again|what did you (?:just )?say|what was that|pardon(?: me)?|
  I didn't (?:catch|hear) that|(?:what|sorry|huh)(?=\?))(?:,? please)?[?.!]*$`
const WHY_NOT_RE = phrase`^(?:(?:but|and|wait),? )?(?:why(?: not| can't you| won't you)?(?: do (?:it|that))?|how come)[?.!]*$`
const REFUSAL_RE = phrase`\bI(?: (?:can't|cannot|won't|couldn't|don't have)|(?:'m| am) (?:not able|unable|not allowed))\b`
const CHOSEN_RE = phrase`\b(?:opened|opening|picked|chose|playing|selected|went with) ["“]?(.{1,80}?)["”]?(?: for you| now)?(?:[,.!?](?: |$)|$)`

/**
 * The text is cut before it is quoted, so the closing quote is kept and quotes inside the text are
 * escaped.
 */
const quoted = (text: string, max: number) => JSON.stringify(text.slice(0, max))

function repeatLine(line: string): BareReplyBinding {
  if (!line) return { kind: 'none', reason: 'nothing said yet to repeat' }
  const instruction = `Repeat your last line to the user, word for word: ${quoted(line, 600)}`
  return { kind: 'say', say: line, instruction, reason: 'repeat the last line' }
}

function explainRefusal(line: string, lastAsk: string): BareReplyBinding {
  const about = lastAsk ? ` about ${quoted(lastAsk, 200)}` : ''
  return {
    kind: 'say',
    say: '',
    instruction: `The user asks why you said no. In one short sentence give the concrete reason behind your last line (${quoted(line, 300)})${about}, then say what you can do instead. Do not search the web.`,
    reason: 'why-not after a refusal explains the refusal',
  }
}

/** Whether a reply to no question only shows that the user is listening or agrees, such as "Okay, cool." */
export const isBackchannel = (reply: string): boolean =>
  BACKCHANNEL_RE.test(tidyReply(reply)) || isBareAssent(reply) || isRemark(reply)

/** Whether the user wants to hear Jarn's last line once more. */
export const asksToRepeat = (reply: string): boolean => REPEAT_REPLY_RE.test(tidyReply(reply))

/** Decides what a short reply on the live voice line means, from what was said before it. */
export function bindBareReply(utterance: string, context: BareReplyContext = {}): BareReplyBinding {
  const reply = tidyReply(utterance)
  if (!reply) return { kind: 'none', reason: 'empty' }

  const { now = Date.now(), ttlMs = BARE_REPLY_TTL_MS } = context
  // A time after `now` is as stale as one past the TTL; an age of exactly the TTL is still fresh.
  const fresh = (text = '', at = now) => (at <= now && now - at <= ttlMs ? tidyReply(text) : '')
  const lastAsk = fresh(context.lastAsk, context.lastAskAt)
  const line = fresh(context.lastJarnLine, context.lastJarnAt)
  const offer = fresh(context.pendingOffer, context.pendingOfferAt)
  const proposes = Boolean(offer || proposalIn(line))
  // Closing quotes and brackets are trimmed first, so that a quoted question still counts as one.
  const jarnAsked = proposes || trimEndChars(line, ` "'”)]`).endsWith('?')
  const insists = isDoInsist(reply)
  const assents = isBareAssent(reply)
  const askAgain = (reason: string, addition = ''): BareReplyBinding => {
    return { kind: 'ask', ask: (taskPhraseOf(lastAsk) || lastAsk) + addition, binds: 'lastAsk', reason }
  }

  // After a question from Jarn "okay" may be the answer, and "do it" is an order, so neither may
  // end here as mere listening.
  if (context.taskRunning && !jarnAsked && !insists && isBackchannel(reply))
    return { kind: 'ack', reason: 'a backchannel while a task runs is not a turn' }
  if (isUnfinishedUtterance(reply))
    return { kind: 'wait', reason: 'the utterance stops before it says what it wants' }
  if (asksToRepeat(reply)) return repeatLine(line)
  if (WHY_NOT_RE.test(reply) && REFUSAL_RE.test(line)) return explainRefusal(line, lastAsk)

  // With 4 as the last answer, "and times twenty-one?" becomes "what is 4 times 21". A division by
  // zero gives no sum, and the later cases are tried.
  const sum = arithmeticFollowUp(reply, context.lastAnswerValue)
  if (sum)
    return {
      kind: 'ask',
      ask: `what is ${sum.expr}`,
      binds: 'answer',
      reason: 'arithmetic on the last numeric answer',
    }

  // A deletion or a message that was wrong must not be repeated.
  const isRepeatable = lastAsk !== '' && classifyOfferRisk(taskPhraseOf(lastAsk) || lastAsk).risk === 'safe'
  if (isRepeatable && rejectsPick(reply)) {
    // The recorded pick wins over the name read from Jarn's last line. With neither, the addition
    // speaks of "the one you just picked".
    const chosen = trimEndChars(tidyReply(context.lastChosen || CHOSEN_RE.exec(line)?.[1] || ''), '.!?')
    const addition = `, a different one than ${chosen || 'the one you just picked'}`
    return askAgain('rejection of the pick: same goal, a different candidate', addition)
  }
  if (NOT_WHAT_I_ASKED_RE.test(reply) && lastAsk) {
    // For an ask such as "delete the old screenshots" the matter ends here, without a second run.
    if (!isRepeatable)
      return { kind: 'none', reason: 'the result was not the ask, which must not be repeated' }
    return askAgain('the result was not the ask: the ask again, as asked')
  }
  if (assents && !insists && !proposes && isComplaintTurn(context.previousUserTurn ?? ''))
    return { kind: 'ack', reason: 'an "okay" after a complaint is an acknowledgement, not assent' }
  if (offer && (insists || assents)) {
    const ask = offerTaskOf(offer) || taskPhraseOf(offer) || offer
    return { kind: 'ask', ask, binds: 'offer', reason: 'bound to the standing offer' }
  }
  // A plain "yes" does not get this far with effect: without an offer, only insisting, as in "just
  // do it", brings the last ask back.
  if (lastAsk && insists) return askAgain('do-insist on the last ask inside the TTL')
  return { kind: 'none', reason: 'not a bare reply' }
}
