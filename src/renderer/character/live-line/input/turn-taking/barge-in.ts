/*
 * Decides whether the user's speech should interrupt the voice while it is responding. The checks
 * run from the strongest veto to the weakest evidence, and the first that applies gives the result
 * and its reason. Words count for more than loudness: a transcript can trigger at once, while
 * level alone needs enough duration and no risk of echo.
 */
import { oneLine } from '../../../../../shared/util/one-line.ts'

const BARGE_IN_MIN_SPEECH_MS = 300

const BACKCHANNEL_PHRASES = new Set(
  `yeah, yep, yup, yes, ok, okay, right, sure, cool, nice, wow, true, exactly, alright, oh, ah, hm, hmm, mm, mhm,
  mmhmm, uh huh, mm hm, mm hmm, all right, i see, got it, makes sense, go on`.split(/,\s*/),
)

interface BargeInInputs {
  /** Only an explicit false disables. */
  bargeInEnabled?: boolean
  responding: boolean
  transcript?: string
  bluetoothEchoRisk: boolean
  sustainedSpeechMs?: number
  minSpeechMs?: number
}

type BargeInDecision =
  | { trigger: true; reason: 'transcript' | 'sustained-speech' }
  | {
      trigger: false
      reason:
        | 'disabled'
        | 'not-responding'
        | 'backchannel-suppressed'
        | 'bluetooth-echo-guard'
        | 'below-duration'
    }

/**
 * Turns punctuation into spaces but keeps apostrophes, so "Uh-huh, okay." becomes "uh huh okay".
 */
const normalizeBackchannel = (text: string) => oneLine(text.toLowerCase().replace(/[^\p{L}\p{N}']+/gu, ' '))

/** Whether the text only shows that the user is listening: one phrase, or two in at most three words. */
function isBackchannel(text: string): boolean {
  // An empty transcript gives one empty word, which matches no phrase, so silence is not a
  // backchannel.
  const words = normalizeBackchannel(text).split(' ')
  if (words.length > 3) return false
  let phrases = 0
  for (let at = 0; at < words.length; phrases++) {
    // Pairs come first because "uh" alone is not a phrase but "uh huh" is. At the last word the
    // slice holds just that word, and stepping by 2 still ends the loop.
    if (BACKCHANNEL_PHRASES.has(words.slice(at, at + 2).join(' '))) at += 2
    else if (BACKCHANNEL_PHRASES.has(words[at]!)) at += 1
    else return false
  }
  return phrases <= 2
}

export function shouldTriggerBargeIn({
  bargeInEnabled,
  responding,
  transcript = '',
  bluetoothEchoRisk,
  sustainedSpeechMs = 0,
  minSpeechMs = BARGE_IN_MIN_SPEECH_MS,
}: BargeInInputs): BargeInDecision {
  if (bargeInEnabled === false) return { trigger: false, reason: 'disabled' }
  if (!responding) return { trigger: false, reason: 'not-responding' }
  // Must precede the transcript check, which "okay" would pass.
  if (isBackchannel(transcript)) return { trigger: false, reason: 'backchannel-suppressed' }
  // Needs two adjacent Latin letters or digits. "I" or Japanese text falls through to the checks
  // on level.
  if (/[a-z\d]{2}/i.test(transcript)) return { trigger: true, reason: 'transcript' }
  // Echo cancellation is off with Bluetooth output, so the level may be the voice itself.
  if (bluetoothEchoRisk) return { trigger: false, reason: 'bluetooth-echo-guard' }
  if (sustainedSpeechMs >= minSpeechMs) return { trigger: true, reason: 'sustained-speech' }
  return { trigger: false, reason: 'below-duration' }
}
