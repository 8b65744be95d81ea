/*
 * Decides whether a reply may close without the user, and after how long. The first function takes
 * the state of the island and answers yes or no, while the second takes only the text and turns
 * its word count into a delay. Neither keeps state or starts a timer, so the caller has to combine
 * the two.
 */
import type { IslandMode } from '../../../shared/island/sizes.ts'
import { wordsOf } from '../../../shared/speech/word-count.ts'
import type { IslandModeInputs } from './mode-choice.ts'

/** Long enough to come back from a glance elsewhere. */
const STRAY_REPLY_BUFFER_MS = 12_000
const STRAY_REPLY_MAX_READ_MS = 90_000
const STRAY_REPLY_WORDS_PER_SEC = 2.5
/** Scripts that put no spaces between words. */
const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

export interface StrayReplyInputs extends IslandModeInputs {
  mode: IslandMode
  answerText: string
  leaving?: boolean
  inUse?: boolean
  pillHovered?: boolean
  realtimeLiveOrActive?: boolean
  hasPromptDoc?: boolean
  hasConnectorAction?: boolean
  hasBackgroundSnapshot?: boolean
  hasVisuals?: boolean
  hasCards?: boolean
  hasChips?: boolean
  hasCopyTargets?: boolean
  copied?: boolean
  /** It says that the ask did not work. */
  hasFailed?: boolean
}

const hasCopyableAnswerMarkup = (text: string) => /`[^`]+`/.test(text)

/**
 * One truthy entry is enough to keep the reply open, and an input that is left out counts as no
 * reason. The literal names let the compiler check each one against the inputs.
 */
const KEEP_OPEN = [
  'leaving',
  'inUse',
  'sessionPeek',
  'busy',
  'listening',
  'review',
  'composingReply',
  'answerVoiceOwned',
  'pillHovered',
  'realtimeLiveOrActive',
  'hasPromptDoc',
  'hasConnectorAction',
  'hasBackgroundSnapshot',
  'hasVisuals',
  'hasCards',
  'hasChips',
  'hasCopyTargets',
  'copied',
  'hasFailed',
] as const

/** Whether the reply on screen closes by itself: nobody engages with it and it has nothing to act on. */
export function shouldAutoDismissStrayReply(inputs: StrayReplyInputs): boolean {
  // These reasons come before the mode, so they hold for spoken replies too. Text between a pair
  // of backticks counts as something to copy.
  if (KEEP_OPEN.some((reason) => inputs[reason]) || hasCopyableAnswerMarkup(inputs.answerText)) return false
  if (inputs.mode === 'realtime') return Boolean(inputs.ordinaryAnswer)
  return inputs.mode === 'answer' && Boolean(inputs.answerCardUp)
}

function wordCount(text: string): number {
  const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' })
  return wordsOf(text).reduce((count, word) => {
    // A run without spaces would otherwise count as one word, however long it is. The segmenter
    // splits it, and its punctuation is left out of the count.
    if (!UNSPACED.test(word)) return count + 1
    return count + [...segmenter.segment(word)].filter(({ isWordLike }) => isWordLike).length
  }, 0)
}

export function strayReplyAutoDismissMs(text: string): number {
  // 25 words take 10 seconds to read and give 22 with the buffer. From 225 words on, the reading
  // time stays at 90 seconds, so no delay exceeds 102.
  const readingMs = Math.round((wordCount(text) / STRAY_REPLY_WORDS_PER_SEC) * 1000)
  return Math.min(readingMs, STRAY_REPLY_MAX_READ_MS) + STRAY_REPLY_BUFFER_MS
}
