import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { CurrentTask } from './current-task.ts'
import { IDLE } from './guide-state.ts'
import type { IslandMirror } from './island/mirror.ts'
import { NO_ANSWER, NO_TASK } from './island/patches.ts'
import type { ControllerBridge, SpeechOutput } from './neighbours.ts'
import type { HeldQuestions } from './questions/held-questions.ts'

const FINISH_LINGER_MS = 1600
const TASK_REST_WAIT_MAX_MS = 30_000
const TASK_REST_POLL_MS = 250

/** Tells whether the rest of the page still needs the island. */
export interface TaskRestProbe {
  /** With `yield`, whoever holds the island also ends the session. */
  hold(): { reason: string; yield?: boolean } | null
  rested(finishedAt: number): void
}

interface GuideSessionDeps {
  task: CurrentTask
  island: IslandMirror
  questions: HeldQuestions
  jarn: Pick<ControllerBridge, 'endGuide'>
  speech: Pick<SpeechOutput, 'voiceSpeaking'>
  explanations: {
    /** Returns true when a drawing is under way; it then calls `end` when it is done. */
    holdSessionEndForExplanation(end: () => void): boolean
  }
}

/** Returns the island to rest after a task, and then lets a queued question come up. */
export class GuideSession {
  taskRest: TaskRestProbe | null = null
  /**
   * Gives the answer that the user was promised, such as that of an ask which waited for a sign-in. Returns false when it
   * can't come now. It comes before all queued questions. Null when none is due.
   */
  promisedAnswer: (() => boolean) | null = null
  readonly #deps: GuideSessionDeps
  readonly #queuedQuestions = new Set<() => boolean>()
  #finishTimer: ReturnType<typeof setTimeout> | undefined

  constructor(deps: GuideSessionDeps) {
    this.#deps = deps
  }

  /**
   * Adds a source of questions that wait for a free moment. Sources are tried in the order they were added, until
   * one returns true. Returns a function that removes the source.
   */
  addQueuedQuestion(present: () => boolean): () => void {
    this.#queuedQuestions.add(present)
    return () => void this.#queuedQuestions.delete(present)
  }

  clearFinishTimer(): void {
    clearTimeout(this.#finishTimer)
  }

  /** Leaves the closing line up for `lingerMs`, and for as long as Jarn is still speaking. */
  endGuideSessionAfterSpeech(lingerMs = FINISH_LINGER_MS): void {
    const deadline = Date.now() + lingerMs + TASK_REST_WAIT_MAX_MS
    const end = () => {
      if (this.#deps.speech.voiceSpeaking() && Date.now() < deadline) this.#after(TASK_REST_POLL_MS, end)
      else this.endGuideSession()
    }
    this.#after(lingerMs, end)
  }

  /**
   * Leaves a receipt up for `lingerMs`, unless a promised answer is due, and then ends the session once nothing holds the
   * island.
   */
  restAfterLinger(lingerMs: number): void {
    const finishedAt = Date.now()
    this.#after(this.promisedAnswer ? 0 : lingerMs, () => this.restAfterTask(finishedAt))
  }

  restAfterTask(finishedAt: number, waitingSince = Date.now()): void {
    const { task, questions, speech } = this.#deps
    const { active, thinking } = task.getState()
    if (active || thinking || questions.isUp) return
    const isSpeaking = speech.voiceSpeaking()
    const hold = isSpeaking ? null : this.taskRest?.hold()
    if (hold?.yield) return
    if ((isSpeaking || hold) && Date.now() - waitingSince < TASK_REST_WAIT_MAX_MS) {
      this.#after(TASK_REST_POLL_MS, () => this.restAfterTask(finishedAt, waitingSince))
      return
    }
    if (hold) return
    this.endGuideSession()
    this.taskRest?.rested(finishedAt)
  }

  endGuideSession(): void {
    const { task, island, questions, jarn, explanations } = this.#deps
    this.clearFinishTimer()
    questions.drop()
    task.setState(IDLE)
    if (this.promisedAnswer?.()) return
    island.islandUpdate({ ...NO_TASK, ...NO_ANSWER })
    const endGuide = () => withoutWaiting(() => jarn.endGuide())
    if (!explanations.holdSessionEndForExplanation(endGuide)) endGuide()
    for (const present of this.#queuedQuestions) if (present()) return
  }

  #after(delayMs: number, action: () => void): void {
    this.clearFinishTimer()
    this.#finishTimer = setTimeout(action, delayMs)
  }
}
