import type { AnswerExtras, AnswerSection } from '../../../../shared/answers/records.ts'
import type { IslandState } from '../../../../shared/island/state.ts'
import type { AnswerEvent, ConfirmCard, GuideEvent, WorkspaceOrder } from '../../../../shared/loop/events.ts'
import type { LoopOutcome } from '../../../../shared/loop/outcome.ts'
import { deriveLoopAnswerTitle, loopAnswerCard } from '../../outcomes/answer-card.ts'
import { NO_ANSWER } from '../../task/island/patches.ts'

/** An ask that runs on the agent loop, with what its events have brought so far. */
export interface LoopAsk {
  askId: string
  /** The controller's run that shows this ask. It changes when a paused ask resumes. */
  run: number
  ask: string
  source: string
  shownAs?: string
  toolsSeen: string[]
  answer?: AnswerEvent
  guide?: GuideEvent
  workspace?: WorkspaceOrder
  /** Resolves when the ask has ended, also when it was stopped. */
  ended?: Promise<LoopOutcome | undefined>
}

export interface StartOptions {
  source: string
  /** How the live voice line understood the ask. */
  loopReading?: string
  /** The id of the loop ask that this one continues. */
  follows?: string
  /** What is shown and stored in place of the ask, which may be a password that Jarn asked for. */
  shownAs?: string
  /** The card that was on show when the user asked this instead of answering it. */
  pendingConfirm?: ConfirmCard
  /** The user circled something on the screen. */
  pointing?: boolean
  /** Called once, with a word for who took the ask. */
  decided?(word: string): void
}

/** The parts of an answer that the card shows as they came. */
export const extrasPatch = (extras: AnswerExtras = {}): IslandState => ({
  answerCards: extras.cards ?? [],
  answerEmbeds: extras.embeds ?? [],
  answerChips: extras.chips ?? [],
  answerLinks: extras.links ?? [],
  answerDefinitions: extras.definitions ?? [],
  answerHasMore: extras.more ?? false,
  answerCopyTargets: extras.copyTargets ?? [],
  answerCopied: extras.copied ?? false,
  answerCopiedLabel: extras.copiedLabel ?? '',
})

const textsOf = (sections: readonly AnswerSection[] = []): AnswerSection[] =>
  sections.flatMap(({ text }) => (text.trim() ? { text } : []))

export function answerCardPatch(text: string, ask: string, extras?: AnswerExtras) {
  const stockToday = extras?.stockToday
  // The quote's card takes the place of the visuals, so a list stays in the text.
  const { answer, sections, title } = stockToday
    ? { answer: text.trim(), sections: textsOf(extras.sections), title: extras.title }
    : loopAnswerCard(text, extras)
  const answerTitle = deriveLoopAnswerTitle(title, ask, extras)
  return {
    ...NO_ANSWER,
    ...extrasPatch(extras),
    answer,
    answerTitle,
    answerSections: sections,
    answerStockToday: stockToday ? { ...stockToday, forAnswer: answer } : null,
  } satisfies IslandState
}
