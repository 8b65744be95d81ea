import type { IslandState } from '../../../shared/island/state.ts'
import type { Keyboard } from './keyboard.ts'
import { type IslandModel, visibleWindow } from './model.ts'

interface AnswerKeyboardDeps {
  keyboard: Keyboard
  /** Returns a function that tells whether anybody has used the computer since. */
  watchUntouched(): () => Promise<boolean>
  /** Whether the user is typing or clicking now, and not only since before this time. */
  isPressingSince(time: number): Promise<boolean>
}

interface TypedAsk {
  isUntouched(): Promise<boolean>
  hasAnswer: boolean
  /** The island has taken the keyboard with the answer, or left it to the app that the user has turned to. */
  isDone: boolean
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
  { keyboard, watchUntouched, isPressingSince }: AnswerKeyboardDeps,
) {
  let askedAt = 0
  let ask: TypedAsk | undefined

  const isAnswerShown = () => model.view.mode === 'answer' && visibleWindow(model) !== null

  /** Whether the last typed ask has its answer, and has ended. Until then, Jarn may still type into the user's app. */
  const hasAnswered = () => ask?.hasAnswer === true && !model.content.active && !model.content.thinking

  /** Call when the mode, the content or the window's visibility has changed. */
  async function takeWithAnswer(): Promise<void> {
    const pending = ask
    const mayTake = () => pending === ask && !pending?.isDone && hasAnswered() && isAnswerShown()
    if (!pending || !mayTake()) return
    const isUntouched = await pending.isUntouched()
    if (!isUntouched) pending.isDone = true
    // Otherwise the page still reports an earlier view, and its next report looks again.
    if (!mayTake()) return
    pending.isDone = true
    keyboard.takeUnasked()
  }

  return {
    hasAnswered,
    takeWithAnswer,

    /** Call when the pointer keeps the panel open after typed words such as "thanks", which get no answer. */
    async takeWithPanel(): Promise<void> {
      const pending = ask
      if (!pending || pending.isDone) return
      pending.isDone = true
      // The page may only now report the strip of these words, which would give the keyboard back.
      pending.hasAnswer = true
      if ((await pending.isUntouched()) && pending === ask) keyboard.takeUnasked()
    },

    /** Call when a question has come up. While the user types in another window, it would cut a sentence in two. */
    async takeWithQuestion(): Promise<void> {
      const isAtIsland = model.window?.isFocused() || model.pointer.overIsland
      if (!isAtIsland && (await isPressingSince(askedAt + SENDING_KEY_MS))) return
      if (model.view.mode === 'question') keyboard.take()
    },

    /** Call when the user has pressed another app. */
    notePressElsewhere(): void {
      if (ask) ask.isDone = true
    },

    /** Call when the user has sent an ask, or the reply to a question, from the island. */
    noteAsk(): void {
      askedAt = Date.now()
      ask = { isUntouched: watchUntouched(), hasAnswer: false, isDone: false }
    },

    noteUpdate({ answer, answerVia }: IslandState): void {
      // A background task may report, and a spoken ask may be answered, before the typed one is.
      const isOthers = answerVia?.source === 'background' || answerVia?.source === 'voice'
      if (ask && answer && !isOthers) ask.hasAnswer = true
      void takeWithAnswer()
    },
  }
}
