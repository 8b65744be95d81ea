import { userTurnsOfAsk } from '../../../shared/asks/ask-turns.ts'
import { latestLineOf, writeEnvelope } from '../../../shared/asks/envelope.ts'
import { DURING_ASK } from '../../../shared/replies/read-choices.ts'
import { isInterruptWord } from '../../../shared/replies/short-lines.ts'
import { trackTyped } from '../../shared/analytics/track.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { RecentConversation } from '../../shared/conversation/recent-conversation.ts'
import type { Coach } from '../coach/coach.ts'
import { noteTaker } from '../diagnostics/note-taker.ts'
import { isCheckIn } from '../spoken-turns/passing-words.ts'
import type { CurrentTask } from '../task/current-task.ts'
import type { IslandMirror } from '../task/island/mirror.ts'
import type { ControllerBridge } from '../task/neighbours.ts'
import type { OwnWords } from '../task/own-words.ts'
import type { ReadChoice } from '../task/questions/reply-reader.ts'
import type { TaskVoice } from '../task/speech/task-voice.ts'
import type { StartOptions } from './loop/loop-ask.ts'

const STEER_MAX_CHARS = 300
const STILL_WORKING_LINE = "I'm still on it."
const CHOICES = Object.values(DURING_ASK)

interface SteeringDeps {
  task: CurrentTask
  ownWords: OwnWords
  island: IslandMirror
  speaker: TaskVoice
  coach: Pick<Coach, 'claims' | 'takeCommand' | 'takeSteer'>
  loop: Pick<ControllerBridge['loop'], 'hold'>
  readChoice: ReadChoice
  recent: Pick<RecentConversation, 'recordConversationTurn' | 'recordJarnTurn'>
  start(ask: string, options: StartOptions): void
  stop(): void
}

type Mode = 'voice' | 'typed'

/** Applies what the user says while an ask runs. */
export function createSteering(deps: SteeringDeps) {
  const { task, ownWords, island, speaker, coach, loop, recent, start, stop } = deps
  /** Settles when all earlier words have been applied. */
  let earlier: Promise<void> = Promise.resolve()
  let unread = 0
  /** The receipt of the ask that the user's words have stopped, once they were read. */
  let stoppedByWords: CurrentTask['stoppedReceipt'] = null

  /** The loop takes no input while it runs. The ask is restarted with the words, and follows what it did so far. */
  function restart(text: string, mode: Mode, follows: string | null): void {
    const joined = (before: string, words: string) =>
      writeEnvelope([...userTurnsOfAsk(before), latestLineOf(words)])
    const ask = joined(task.ask, text)
    // Either part may hold a text that was pasted.
    ownWords.note(ask, joined(ownWords.of(task.ask) ?? task.ask, ownWords.of(text) ?? text))
    start(ask, {
      source: mode,
      follows: follows ?? undefined,
      shownAs: task.shownAs,
    })
  }

  function change(text: string, mode: Mode, follows: string | null): void {
    restart(text, mode, follows)
    island.narrate(`Adjusting: ${latestLineOf(text)}`)
  }

  function tellProgress(text: string, mode: Mode): void {
    // "It" means the running ask again.
    recent.recordConversationTurn('user', latestLineOf(text), mode)
    recent.recordJarnTurn(STILL_WORKING_LINE, 'local-answer')
    island.narrate(STILL_WORKING_LINE)
    if (mode === 'voice') speaker.voice(STILL_WORKING_LINE)
  }

  function apply(choice: number | null | undefined, text: string, mode: Mode, askId: string | null): void {
    // The user has stopped the ask meanwhile. What they said after that may still be an ask of its own.
    if (task.stoppedReceipt && (choice !== null || task.stoppedReceipt !== stoppedByWords)) return
    const follows = task.loopAskId ?? askId
    if (choice === null) start(text, { source: mode })
    // The planner knows that the latest words may be another wish.
    else if (choice === undefined) restart(text, mode, follows)
    else if (CHOICES[choice] === DURING_ASK.changes) change(text, mode, follows)
    else if (!task.active) return
    else if (CHOICES[choice] === DURING_ASK.stops) {
      stop()
      stoppedByWords = task.stoppedReceipt
    } else if (CHOICES[choice] === DURING_ASK.progress) tellProgress(text, mode)
  }

  /** The ask begins no further step until the words have been read, because they may change it. */
  async function read(text: string, mode: Mode): Promise<void> {
    const askId = task.loopAskId
    const said = task.shownAs ?? userTurnsOfAsk(task.ask).join('\n')
    unread++
    withoutWaiting(() => loop.hold(true))
    const reading = deps.readChoice({
      question: said || task.userAsk,
      choices: CHOICES,
      said: latestLineOf(text),
    })
    const before = earlier
    earlier = (async () => {
      const choice = await reading
      await before
      apply(choice, text, mode, askId)
      if (--unread === 0) withoutWaiting(() => loop.hold(false))
    })()
    await earlier
  }

  function nudge(text: string, mode: Mode = 'voice'): void {
    const line = latestLineOf(text.trim().slice(0, STEER_MAX_CHARS))
    if (!line || !task.active || coach.takeCommand(line)) return
    if (isInterruptWord(line)) {
      stop()
      return
    }
    const isTaken = coach.takeSteer(line, mode)
    trackTyped('task_nudged', { mode, pending: isTaken ? 0 : 1 })
    if (!isTaken) change(line, mode, task.loopAskId)
  }

  return {
    /** Takes words that are known to be about the running ask. */
    nudge,

    /** Takes any other words that the user says while an ask runs. */
    takeWords(text: string, mode: Mode): void {
      noteTaker('the running ask')
      const line = latestLineOf(text)
      if (coach.claims(line) || isInterruptWord(line)) nudge(text, mode)
      else if (isCheckIn(line)) tellProgress(text, mode)
      else withoutWaiting(() => read(text, mode))
    },

    /** Serves the live voice model's steering tool, and returns the line that the model is told. */
    nudgeOrStart(text: string, options: StartOptions): string {
      const steer = text.trim()
      if (!steer) return 'failed: empty steer'
      if (task.active) {
        nudge(steer)
        return 'noted, folding it into the running task'
      }
      start(steer, options)
      return `no task was running, started it: ${steer}`
    },
  }
}
