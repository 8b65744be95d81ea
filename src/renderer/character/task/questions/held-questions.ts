import { extractCommandFromPrompt } from '../../../../shared/answers/prompt-command.ts'
import type { ConfirmDetail } from '../../../../shared/island/records.ts'
import { asksForSecret, maskToldSecrets } from '../../../../shared/memory/looks-secret.ts'
import { choiceLabels } from '../../../../shared/replies/choices.ts'
import { type AskedQuestion, readReply } from '../../../../shared/replies/read-reply.ts'
import type { SpeechTag } from '../../../../shared/speech/speech-tag.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import type { CurrentTask } from '../current-task.ts'
import { asking, THINKING } from '../guide-state.ts'
import type { IslandMirror } from '../island/mirror.ts'
import { NO_QUESTION } from '../island/patches.ts'
import type { TaskVoice } from '../speech/task-voice.ts'
import { withoutAddresses } from './web-addresses.ts'

/** Far more than usual, because what a long text asks stands at its end. */
export const QUESTION_MAX = 1000
const COMMAND_QUESTION_MAX = 1800
const CHOICES_MAX = 4
const MEMBERS_MAX = 8
const MEMBER_MAX = 60
const HOLD_MIN_MS = 1000
const HOLD_GRACE_MS = 500
/** A question may read a message out before a yes, so no claim of a result or a picture is taken out of it. */
const SPOKEN_AS_IT_IS: SpeechTag = { route: 'task-progress', kind: 'narration', visualRendered: true }

export interface HeldQuestion {
  question: string
  /** Empty or absent for a question that is only shown. */
  spoken?: string
  holdMs: number
  choices?: readonly string[]
  /** The items that the question is about. */
  members?: readonly string[]
  confirm?: ConfirmDetail
  /** What a yes and a no look like, for a question that they answer. */
  asked?: AskedQuestion
  /** The question is about another matter than the task that the user may have stopped, so it is shown all the same. */
  apart?: true
  /** Receives the reply. The question is already down and the island shows that Jarn is working. */
  onReply(reply: string, source: string): void
  /** The question came down without a reply: it expired, or a stop, an ask or another question replaced it. */
  onDropped?(): void
  /** Nobody replied in time. Takes the place of the end of the session. */
  onExpired?(): void
}

interface HeldQuestionsDeps {
  task: CurrentTask
  island: IslandMirror
  speaker: TaskVoice
  onPresent(): void
  onExpired(): void
}

/**
 * Holds the one question on the island. A question carries its own reply handler and takes it along when it
 * comes down, so a reply can only ever reach the question that is on show.
 */
export class HeldQuestions {
  readonly #deps: HeldQuestionsDeps
  #held: HeldQuestion | null = null
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(deps: HeldQuestionsDeps) {
    this.#deps = deps
  }

  get isUp(): boolean {
    return this.#held !== null
  }

  /** Whether the reply to the question on show may be a password. */
  get asksForSecret(): boolean {
    const { question = '', choices = [], confirm } = this.#held ?? {}
    return !confirm && choices.length === 0 && asksForSecret(question)
  }

  /** Whether the reply is a yes to the question on show. */
  isYes(reply: string): boolean {
    return readReply(reply, this.#held?.asked) === 'yes'
  }

  presentHeldQuestion(held: HeldQuestion): void {
    const { task, island, speaker, onPresent } = this.#deps
    const whole = held.question.trim()
    if (held.apart) task.stoppedReceipt = null
    if (!whole || task.stoppedReceipt) {
      held.onDropped?.()
      return
    }
    this.drop()
    onPresent()

    const command = extractCommandFromPrompt(whole)
    const question = ellipsize(whole, command ? COMMAND_QUESTION_MAX : QUESTION_MAX)
    const choices = choiceLabels(
      (held.choices ?? []).slice(0, CHOICES_MAX).map((choice) => withoutAddresses(choice) || choice),
    ).filter(Boolean)
    const members = (held.members ?? [])
      .map((member) => member.trim().slice(0, MEMBER_MAX))
      .filter(Boolean)
      .slice(0, MEMBERS_MAX)
    const listed = (label: string, items: string[]) =>
      items.length > 0 ? ` ${label}: ${items.join(', ')}` : ''
    console.log(
      `[jarn-question] holding "${maskToldSecrets(question)}" on the notch for ${Math.round(held.holdMs / 1000)}s${listed('with choices', choices)}${listed('about', members)}`,
    )

    this.#hold(held)
    island.islandShow()
    island.narrate(command?.lead ?? held.confirm?.summary ?? question)
    if (held.spoken)
      speaker.voice(command && held.spoken.trim() === whole ? command.lead : held.spoken, SPOKEN_AS_IT_IS)
    island.islandUpdate({
      task: task.shownAsk,
      active: true,
      question,
      choices,
      members,
      loopConfirm: held.confirm ?? null,
      thinking: false,
      speaking: false,
      listening: false,
    })
    task.setState(asking(question, choices))
  }

  /** For when the user is typing a reply. A confirm card keeps its time, because the loop waits no longer for it. */
  extendHold(): void {
    if (this.#held && !this.#held.confirm) this.#hold(this.#held)
  }

  /** Hands the reply to the question on show. Returns false when there is none or the reply is blank. */
  answer(reply: string, source: string): boolean {
    const text = reply.trim()
    const held = text ? this.#release() : null
    if (!held) return false
    this.#showWorking()
    held.onReply(text, source)
    return true
  }

  /** Forgets the question. The caller decides what the island shows in its place. */
  drop(): void {
    this.#release()?.onDropped?.()
  }

  /** Takes the question down while its task goes on. */
  withdraw(): void {
    this.drop()
    this.#showWorking()
  }

  #hold(held: HeldQuestion): void {
    clearTimeout(this.#timer)
    this.#held = held
    this.#timer = setTimeout(() => this.#expire(), Math.max(HOLD_MIN_MS, held.holdMs) + HOLD_GRACE_MS)
  }

  #release(): HeldQuestion | null {
    const held = this.#held
    this.#held = null
    clearTimeout(this.#timer)
    return held
  }

  #expire(): void {
    if (this.#deps.task.active) {
      this.withdraw()
      return
    }
    const onExpired = this.#held?.onExpired ?? this.#deps.onExpired
    this.drop()
    onExpired()
  }

  #showWorking(): void {
    this.#deps.task.setState(THINKING)
    this.#deps.island.islandUpdate({ ...NO_QUESTION, thinking: true, transcript: '', intent: '' })
  }
}
