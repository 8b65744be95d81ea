import { extractCommandFromPrompt } from '../../../../shared/answers/prompt-command.ts'
import type { ConfirmDetail } from '../../../../shared/island/records.ts'
import type { IslandState } from '../../../../shared/island/state.ts'
import { asksForSecret, maskToldSecrets } from '../../../../shared/memory/looks-secret.ts'
import { choiceLabels } from '../../../../shared/replies/choices.ts'
import type { SpeechTag } from '../../../../shared/speech/speech-tag.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import type { CurrentTask } from '../current-task.ts'
import { asking, THINKING } from '../guide-state.ts'
import type { IslandMirror } from '../island/mirror.ts'
import { NO_QUESTION } from '../island/patches.ts'
import type { TaskVoice } from '../speech/task-voice.ts'
import {
  type OpenQuestion,
  type ReadChoice,
  type ReplyReading,
  readByModel,
  readPlainly,
} from './reply-reader.ts'
import { withoutAddresses } from './web-addresses.ts'

/** Far more than usual, because what a long text asks stands at its end. */
export const QUESTION_MAX = 1000
const COMMAND_QUESTION_MAX = 1800
const CHOICES_MAX = 4
const MEMBERS_MAX = 8
const MEMBER_MAX = 60
const HOLD_MIN_MS = 1000
const HOLD_GRACE_MS = 500
export const NEEDS_YES_LINE = 'For that I need a plain yes.'
/** A question may read a message out before a yes, so no claim of a result or a picture is taken out of it. */
const SPOKEN_AS_IT_IS: SpeechTag = { route: 'task-progress', kind: 'narration', visualRendered: true }

export interface HeldQuestion {
  question: string
  /** Empty or absent for a question that is only shown. */
  spoken?: string
  /** The loop has just read the question out. */
  wasSpoken?: boolean
  /** What the island's line of what Jarn does says of it, when the question itself would be cut in the wrong place. */
  caption?: string
  holdMs: number
  choices?: readonly string[]
  /** Returns what a reply can mean beside the choices that are shown. */
  also?(): readonly string[]
  /** The items that the question is about. */
  members?: readonly string[]
  confirm?: ConfirmDetail
  asked?: OpenQuestion['asked']
  plainYes?: OpenQuestion['plainYes']
  /** Stands for the question where the model reads the reply. It names nothing that others have written. */
  readAs?: string
  /** The operation whose question this is. Its outcome reads the question out. */
  operationId?: string
  /** The planner has asked. It gets the user's words as they are. */
  isPlanners?: boolean
  /** The question is about another matter than the task that the user may have stopped, so it is shown all the same. */
  apart?: true
  /**
   * Receives the reply, with the choice that it means if it means one. The question is already down and the island shows
   * that Jarn is working.
   */
  onReply(reply: string, source: string, choice?: string): void
  /** The question came down without a reply: it expired, or a stop, an ask or another question replaced it. */
  onDropped?(): void
  /** Nobody replied in time. Takes the place of the end of the session. */
  onExpired?(): void
}

/** Returns what a reply can mean, or null when the question takes any words. */
function openQuestion(held: HeldQuestion): OpenQuestion | null {
  const { isPlanners, readAs: question = held.question, choices = [], also, asked, plainYes } = held
  if (isPlanners || choices.length === 0) return null
  return { question, choices: [...choices, ...(also?.() ?? [])], asked, plainYes }
}

interface HeldQuestionsDeps {
  readChoice: ReadChoice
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
  /** The voice has said something since Jarn's last question, such as the end of a timer. */
  hasSaidMore = false
  readonly #deps: HeldQuestionsDeps
  #held: HeldQuestion | null = null
  /** What the island shows of the question. */
  #shown: IslandState = {}
  /** What the voice says of the question. */
  #spoken = ''
  /** The reply that the model reads now. */
  #reading: object | null = null
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(deps: HeldQuestionsDeps) {
    this.#deps = deps
  }

  get isUp(): boolean {
    return this.#held !== null
  }

  /** Whether the question on show is that of the operation. */
  isOf(operationId: string): boolean {
    return this.#held?.operationId === operationId
  }

  /** Whether the reply to the question on show may be a password. */
  get asksForSecret(): boolean {
    const { question = '', choices = [], confirm } = this.#held ?? {}
    return !confirm && choices.length === 0 && asksForSecret(question)
  }

  /** Whether the reply is a plain yes to the question on show. */
  isYes(reply: string): boolean {
    return this.#verdictOf(reply) === 'yes'
  }

  /** Whether the question on show asks for a yes, and the reply is no plain no. */
  mayApprove(reply: string): boolean {
    return this.#held?.asked?.choices !== undefined && this.#verdictOf(reply) !== 'no'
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
    island.narrate(held.caption ?? command?.lead ?? held.confirm?.summary ?? question)
    const { spoken = '', wasSpoken } = held
    this.#spoken = command && spoken.trim() === whole ? command.lead : spoken
    if (spoken) this.hasSaidMore = false
    if (!wasSpoken) speaker.voice(this.#spoken, SPOKEN_AS_IT_IS)
    this.#shown = {
      task: task.shownAsk,
      active: true,
      question,
      choices,
      members,
      loopConfirm: held.confirm ?? null,
      thinking: false,
      speaking: false,
      listening: false,
    }
    island.islandUpdate(this.#shown)
    task.setState(asking(question, choices))
  }

  /** Asks the question on show once more, also aloud. Returns false when there is none. */
  askAgain(): boolean {
    if (!this.#held) return false
    this.extendHold()
    this.#deps.island.islandUpdate({ ...this.#shown, transcript: '' })
    this.#deps.speaker.voiceAgain(this.#spoken, SPOKEN_AS_IT_IS)
    return true
  }

  /** For when the user is typing a reply. A confirm card keeps its time, because the loop waits no longer for it. */
  extendHold(): void {
    if (this.#held && !this.#held.confirm) this.#hold(this.#held)
  }

  /**
   * Hands the reply to the question on show. Words that only the model can read leave it up meanwhile, so that a press on
   * "No" counts at once. Returns false when there is no question or the reply is blank.
   */
  answer(reply: string, source: string): boolean {
    const said = reply.trim()
    const held = this.#held
    if (!said || !held) return false
    this.#reading = null
    const open = openQuestion(held)
    if (!open) {
      this.#settle(said, source)
      return true
    }
    const plain = readPlainly(this.#wholeChoice(said), open)
    if (plain && plain.kind !== 'wait')
      this.#settle(said, source, plain.kind === 'choice' ? plain.choice : undefined)
    else {
      // The island takes one reply for each time that it gets the question.
      this.#deps.island.islandUpdate(this.#shown)
      if (!plain) void this.#read(held, open, said, source)
    }
    return true
  }

  /**
   * Has the model read the words, and hands them to the question on show if they mean its yes. All others leave it up.
   * Resolves to whether they mean the yes.
   */
  async answerIfYes(said: string, source: string): Promise<boolean> {
    const held = this.#held
    const open = held && openQuestion(held)
    const yes = open?.asked?.choices?.[0]
    if (!yes) return false
    const reading = await readByModel(said, open, this.#deps.readChoice)
    const isYes = reading.kind === 'choice' ? reading.choice === yes : reading.kind === 'needs-yes'
    if (!isYes || this.#held !== held) return false
    this.#take(reading, said, source)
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

  #verdictOf(reply: string): 'yes' | 'no' | null {
    const { question = '', choices = [], asked } = this.#held ?? {}
    const reading = readPlainly(reply, { question, choices, asked })
    if (reading?.kind !== 'choice') return null
    const at = asked?.choices?.indexOf(reading.choice) ?? -1
    return at < 0 ? null : at === 0 ? 'yes' : 'no'
  }

  /** Returns the choice whose shortened label the reply is, or the reply. */
  #wholeChoice(said: string): string {
    const at = this.#shown.choices?.findIndex((label) => label.toLowerCase() === said.toLowerCase()) ?? -1
    return this.#held?.choices?.[at] ?? said
  }

  async #read(held: HeldQuestion, open: OpenQuestion, said: string, source: string): Promise<void> {
    const own = {}
    this.#reading = own
    const reading = await readByModel(said, open, this.#deps.readChoice)
    if (this.#reading !== own || this.#held !== held) return
    this.#reading = null
    this.#take(reading, said, source)
  }

  #take(reading: ReplyReading, said: string, source: string): void {
    if (reading.kind === 'choice') this.#settle(said, source, reading.choice)
    else if (reading.kind === 'other') this.#settle(said, source)
    else if (reading.kind === 'needs-yes') {
      this.#deps.island.showNotice(NEEDS_YES_LINE)
      this.#deps.speaker.voice(NEEDS_YES_LINE)
    }
  }

  #settle(said: string, source: string, choice?: string): void {
    const held = this.#release()
    this.#showWorking()
    held?.onReply(said, source, choice)
  }

  #hold(held: HeldQuestion): void {
    clearTimeout(this.#timer)
    this.#held = held
    this.#timer = setTimeout(() => this.#expire(), Math.max(HOLD_MIN_MS, held.holdMs) + HOLD_GRACE_MS)
  }

  #release(): HeldQuestion | null {
    const held = this.#held
    this.#held = null
    this.#reading = null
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
    this.#deps.island.islandUpdate({
      ...NO_QUESTION,
      thinking: true,
      transcript: '',
      intent: '',
      voiceNotice: '',
    })
  }
}
