import type { CoachStepCard } from '../../../shared/overlay/step-card.ts'
import { speakKeys } from '../../../shared/speech/instructions.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { CurrentTask } from '../task/current-task.ts'
import { IDLE, THINKING } from '../task/guide-state.ts'
import type { IslandMirror } from '../task/island/mirror.ts'
import { NO_QUESTION } from '../task/island/patches.ts'
import type { HeldQuestions } from '../task/questions/held-questions.ts'
import type { TaskVoice } from '../task/speech/task-voice.ts'
import { COACH_DID_IT } from './asks/utterances.ts'

const QUESTION_HOLD_MS = 120_000
const EMOJI_RE = /\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|\u200d|\ufe0f/gu

const stripEmoji = (text: string) => text.replace(EMOJI_RE, '').replace(/ {2,}/g, ' ').trim()

export interface StageDeps {
  jarn: Pick<Window['jarn'], 'showCoachStep' | 'overlayHideRing'>
  task: CurrentTask
  island: IslandMirror
  speaker: TaskVoice
  questions: HeldQuestions
}

/** What the user sees and hears of a tour or a walkthrough: the card, the island and the voice. */
export class CoachStage {
  readonly #deps: StageDeps
  readonly #noteReply: (text: string, source: string) => void

  /** `noteReply` gets what the learner answers to a question. */
  constructor(deps: StageDeps, noteReply: (text: string, source: string) => void) {
    this.#deps = deps
    this.#noteReply = noteReply
  }

  /** Shows the card, with `caption` on the island, and says `line`. */
  presentCoachStep(card: CoachStepCard, caption: string, line: string): void {
    const { jarn, task, island, speaker } = this.#deps
    withoutWaiting(() => jarn.showCoachStep(card))
    island.narrate(caption)
    speaker.voice(speakKeys(line), {
      route: 'coach-narration',
      kind: 'narration',
      taskId: task.timelineTaskId,
      // The pictures and tables that a step names are in the learner's window.
      visualRendered: true,
    })
    island.islandShow()
    island.islandUpdate({
      ...NO_QUESTION,
      task: task.shownAsk,
      active: true,
      listening: false,
      nextAction: null,
    })
    task.setState({ ...IDLE, phase: 'step', active: true, step: { say: line } })
  }

  offerDone(isOffered: boolean): void {
    this.#deps.island.islandUpdate({
      nextAction: isOffered ? { label: 'Done · next step', ask: COACH_DID_IT } : null,
    })
  }

  narrate(line: string): void {
    this.#deps.island.narrate(line)
  }

  noteApp(name: string): void {
    this.#deps.island.noteTaskTarget({ kind: 'app', name })
  }

  /** Takes the last step down, and shows what the learner waits for in its place. */
  showThinking(line: string): void {
    this.clear()
    this.#deps.task.setState(THINKING)
    this.narrate(line)
    this.#deps.island.islandUpdate({ thinking: true })
  }

  /** Resolves to the learner's reply, or to null when the question came down without one. */
  presentCoachAsk(given: string, options: readonly string[]): Promise<string | null> {
    const { questions } = this.#deps
    const question = stripEmoji(given).slice(0, 200)
    const choices = options
      .slice(0, 4)
      .map((choice) => stripEmoji(choice).slice(0, 40))
      .filter(Boolean)
    console.log(
      `[jarn-question] coach ask presented: ${JSON.stringify(question.slice(0, 80))} choices=${choices.length} — waiting on the user`,
    )
    return new Promise((resolve) =>
      questions.presentHeldQuestion({
        question,
        choices,
        spoken: question,
        holdMs: QUESTION_HOLD_MS,
        isPlanners: true,
        onReply: (reply, source) => {
          this.#noteReply(reply, source)
          this.narrate('Got it, one sec…')
          resolve(reply)
        },
        onDropped: () => resolve(null),
      }),
    )
  }

  /** The card goes first, because hiding the ring is what lets an empty overlay hide. */
  clear(): void {
    const { jarn } = this.#deps
    withoutWaiting(() => jarn.showCoachStep(null))
    withoutWaiting(() => jarn.overlayHideRing())
  }
}
