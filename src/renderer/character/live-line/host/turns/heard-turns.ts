import { masked } from '../../state/masked.ts'
import type { LineSlot } from '../line-slot.ts'
import type { LineView } from '../view/line-view.ts'
import { pointsAtScreen } from './turn-kinds.ts'

interface HeardTurnsDeps {
  slot: Pick<LineSlot, 'handsFree'>
  view: Pick<LineView, 'shown' | 'show' | 'update' | 'addTurn'>
  /** Identifies the question or card on show. */
  openQuestion(): unknown
  /** Whether the user's latest words are meant for what Jarn has said since it asked. */
  isForLaterLine(words: string): boolean
  pushScreenContext(options: { force: boolean }): void
}

export type HeardTurns = ReturnType<typeof createHeardTurns>

/** Follows what the user says on the line. */
export function createHeardTurns(deps: HeardTurnsDeps) {
  const { slot, view, openQuestion, pushScreenContext } = deps
  let screenForced = false
  let questionAtStart: unknown
  let latest: { words: string; question: unknown; isForLater: boolean } | null = null

  return {
    notePartial(text: string): void {
      const userPartial = masked(text.trim())
      const beginsTurn = !view.shown.userPartial
      if (!userPartial) {
        view.update({ userPartial })
        return
      }
      if (beginsTurn) {
        screenForced = false
        // A hold that is made while a question is up never reaches the line.
        questionAtStart = slot.handsFree ? openQuestion() : undefined
      }
      const force = !screenForced && pointsAtScreen(userPartial)
      screenForced ||= force
      if (force || beginsTurn) pushScreenContext({ force })
      view.show({ userPartial })
    },

    noteSpokenTurn(words: string): void {
      const isForLater = questionAtStart !== undefined && deps.isForLaterLine(words)
      latest = { words, question: questionAtStart, isForLater }
      questionAtStart = undefined
      view.show({ userPartial: '', pttTurnOpen: view.shown.capturing })
      view.addTurn({ role: 'user', text: words })
    },

    /** Whether the user's latest words were heard while the question on show was up, but leave it open. */
    leavesQuestionOpen: (): boolean => latest?.isForLater === true && latest.question === openQuestion(),

    /**
     * The user's latest words, if the question now on show was already up when they began and they are meant for it; else
     * null.
     */
    replyToQuestion: (): string | null =>
      latest?.question && latest.question === openQuestion() && !latest.isForLater ? latest.words : null,
  }
}
