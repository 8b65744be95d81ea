import { masked } from '../../state/masked.ts'
import type { LineSlot } from '../line-slot.ts'
import type { LineView } from '../view/line-view.ts'
import { pointsAtScreen } from './turn-kinds.ts'

interface HeardTurnsDeps {
  slot: Pick<LineSlot, 'handsFree'>
  view: Pick<LineView, 'shown' | 'show' | 'update' | 'addTurn'>
  /** Identifies the question or card on show. */
  openQuestion(): unknown
  pushScreenContext(options: { force: boolean }): void
}

export type HeardTurns = ReturnType<typeof createHeardTurns>

/** Follows what the user says on the line. */
export function createHeardTurns({ slot, view, openQuestion, pushScreenContext }: HeardTurnsDeps) {
  let screenForced = false
  let questionAtStart: unknown
  let latest: { words: string; question: unknown } | null = null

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
      latest = { words, question: questionAtStart }
      questionAtStart = undefined
      view.show({ userPartial: '', pttTurnOpen: view.shown.capturing })
      view.addTurn({ role: 'user', text: words })
    },

    /** The user's latest words, if the question now on show was already up when they began; else null. */
    replyToQuestion: (): string | null =>
      latest?.question && latest.question === openQuestion() ? latest.words : null,
  }
}
