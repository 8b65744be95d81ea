import { answerLeadForSpeech } from '../../../../shared/speech/answer-lead.ts'
import { resultSpeech } from '../../../../shared/speech/result-speech.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { attempt } from '../attempt.ts'
import { type CardBridge, fileAsCards } from '../cards.ts'
import type { SpeakingSession } from '../free-line.ts'
import type { OutcomeInbox } from './outcome-inbox.ts'

/**
 * Carries out the inbox's next decision. `session` is null while this is not the moment to speak. Returns the ids of the
 * hub's outcomes that were spoken, none for a single line or a count, or null when nothing was spoken.
 */
export function flushOutcomeInbox(
  inbox: OutcomeInbox,
  session: SpeakingSession | null,
  jarn: CardBridge,
): string[] | null {
  const decision = inbox.next(Date.now(), session !== null)
  if (decision.kind === 'none') return null
  if (decision.kind === 'away') {
    const { ids, lines } = decision
    inbox.settled(decision, true)
    if (ids.length > 0) withoutWaiting(() => jarn.deliverOutcomes(ids, 'away'))
    if (lines.length > 0) withoutWaiting(() => fileAsCards(jarn, lines, 'notification'))
    console.log(`[jarn-inbox] ${ids.length + lines.length} outcome(s) filed as missed`)
    return null
  }

  // The outcomes that the opener counts stay in the away list.
  const hubIds = decision.kind === 'speak' ? decision.hubIds : []
  // Only an outcome's text is reworded: a reminder holds the user's own words.
  const text = answerLeadForSpeech(hubIds.length > 0 ? resultSpeech(decision.text) : decision.text)
  const notice = decision.kind === 'speak'
  const spoken = text !== '' && attempt(() => session?.speak(text, { notice }) ?? false, false)
  inbox.settled(decision, spoken)
  if (!spoken) return null
  console.log(
    `[jarn-inbox] ${decision.kind === 'opener' ? 'missed count' : `${decision.ids.length} outcome(s)`} spoken`,
  )
  if (hubIds.length > 0) withoutWaiting(() => jarn.deliverOutcomes(hubIds, 'delivered'))
  return hubIds
}
