import type { IslandState } from '../../../shared/island/state.ts'
import type { Keyboard } from './keyboard.ts'
import { type IslandModel, visibleWindow } from './model.ts'

interface AnswerKeyboardDeps {
  keyboard: Keyboard
  /** Returns a function that tells whether anybody has used the computer since. */
  watchUntouched(): () => Promise<boolean>
  /** Whether the user is pressing keys or buttons now, and not only since before this time. */
  isUserActiveSince(time: number): boolean
}

/** The key or press that sent the ask may be reported this much later. */
const SENDING_KEY_MS = 500

export type AnswerKeyboard = ReturnType<typeof createAnswerKeyboard>

/**
 * Gives the island the keyboard with the answer to a typed ask, once. What the user types below the answer would otherwise
 * land in their app, which may send it to somebody.
 */
export function createAnswerKeyboard(
  model: IslandModel,
  { keyboard, watchUntouched, isUserActiveSince }: AnswerKeyboardDeps,
) {
  let askedAt = 0
  let ask: { isUntouched(): Promise<boolean>; answered: boolean } | undefined

  const isAnswerShown = () => model.view.mode === 'answer' && visibleWindow(model) !== null

  /** Call when the mode, the content or the window's visibility has changed. */
  async function takeWithAnswer(): Promise<void> {
    const { active, thinking } = model.content
    // Until the ask has ended, Jarn may still type into the user's app.
    if (!ask?.answered || active || thinking || !isAnswerShown()) return
    const { isUntouched } = ask
    ask = undefined
    if ((await isUntouched()) && !ask && isAnswerShown()) keyboard.takeUnasked()
  }

  return {
    takeWithAnswer,

    /** Whether the user is typing or clicking in another window, where a question would cut a sentence in two. */
    isUserElsewhere(): boolean {
      if (model.window?.isFocused() || model.pointer.overIsland) return false
      return isUserActiveSince(askedAt + SENDING_KEY_MS)
    },

    /** Call when the user has sent an ask, or the reply to a question, from the island. */
    noteAsk(): void {
      askedAt = Date.now()
      ask = { isUntouched: watchUntouched(), answered: false }
    },

    noteUpdate({ answer, answerVia }: IslandState): void {
      // A background task may report, and a spoken ask may be answered, before the typed one is.
      const isOthers = answerVia?.source === 'background' || answerVia?.source === 'voice'
      if (ask && answer && !isOthers) ask.answered = true
      void takeWithAnswer()
    },
  }
}
