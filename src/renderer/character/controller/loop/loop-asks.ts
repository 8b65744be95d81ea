import type { ConfirmCard, LoopEvent } from '../../../../shared/loop/events.ts'
import type { LoopOutcome, SpokenLine, StopCause } from '../../../../shared/loop/outcome.ts'
import type { LoopPlace, LoopRequest, PageAnswer } from '../../../../shared/loop/request.ts'
import { isActingTool } from '../../../../shared/loop/steps.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { mayContinueWork } from '../../ask-kinds/unfinished-work.ts'
import { LoopConfirms } from '../../confirm/loop-confirms.ts'
import { buildPendingConfirmSnapshot } from '../../confirm/prompt.ts'
import { isClarifyingConfirmFollowUp, loopOfferFollowed, refusesFirst } from '../../confirm/replies.ts'
import { noteAction, noteScreenTurn } from '../../diagnostics/ask-diagnostics.ts'
import type { Explanations } from '../../explain/explanations.ts'
import type { LearnedMemories } from '../../task/conversation/learned-memories.ts'
import type { TaskSessions } from '../../task/conversation/task-sessions.ts'
import type { CurrentTask } from '../../task/current-task.ts'
import type { IslandMirror } from '../../task/island/mirror.ts'
import type { ControllerBridge } from '../../task/neighbours.ts'
import type { OwnWords } from '../../task/own-words.ts'
import type { HeldQuestions } from '../../task/questions/held-questions.ts'
import type { TaskVoice } from '../../task/speech/task-voice.ts'
import type { TaskTelemetry } from '../../task/task-telemetry.ts'
import { answerCardPatch, type LoopAsk, type StartOptions } from './loop-ask.ts'
import { answerOf, type LoopEnding } from './loop-ending.ts'

const PAGE_ANSWERS_MAX = 4
/** Longer than the loop waits for a step that was stopped. */
const STOP_WAIT_MS = 3000
const VOICE_SOURCES: readonly string[] = ['voice', 'realtime-tool']

interface LoopAsksDeps {
  loop: ControllerBridge['loop']
  task: CurrentTask
  ownWords: Pick<OwnWords, 'of'>
  island: IslandMirror
  speaker: TaskVoice
  questions: HeldQuestions
  telemetry: TaskTelemetry
  sessions: TaskSessions
  learned: LearnedMemories
  ending: LoopEnding
  explanations: Pick<Explanations, 'presentExplanation' | 'drawingOwnsWrapUp'>
  places(): LoopPlace[]
  /** How the user wants answers for now, and the tool that they prefer for such an ask. The loop knows what is saved. */
  style(): string[]
  start(ask: string, options: StartOptions): void
  /** Opens a task for an ask that the loop is already running, and returns its run. */
  openTask(ask: string, source: string, shownAs?: string): number
}

/** Sends asks to the agent loop and follows their events. Events of any other ask than the current one are dropped. */
export class LoopAsks {
  readonly #deps: LoopAsksDeps
  readonly #confirms: LoopConfirms
  #current: LoopAsk | null = null
  /** The ask that waits on its card while the user asks something about that card. */
  #paused: { ask: LoopAsk; card: ConfirmCard; earlierAskIds: readonly string[] } | null = null
  #pageAnswers: PageAnswer[] = []
  #unsubscribe: (() => void) | null = null

  constructor(deps: LoopAsksDeps) {
    this.#deps = deps
    this.#confirms = new LoopConfirms({
      questions: deps.questions,
      loop: deps.loop,
      onOtherReply: (pendingConfirm, reply, source) => deps.start(reply, { source, pendingConfirm }),
    })
  }

  /** Makes way for a new ask. An ask whose card the new one is about is paused; every other is stopped. */
  yieldTo({ pendingConfirm: card }: StartOptions): void {
    const ask = card?.ask_id === this.#current?.askId ? this.#current : null
    if (ask) this.#setCurrent(null)
    this.stopAsks('user_new_ask')
    if (ask && card) this.#paused = { ask, card, earlierAskIds: this.#deps.task.earlierAskIds }
  }

  stopAsks(cause: StopCause): void {
    this.#stopPaused(cause)
    const current = this.#current
    this.#setCurrent(null)
    if (current) withoutWaiting(() => this.#deps.loop.stop(current.askId, cause))
  }

  /** Later asks may refer to one that never reached the loop. */
  notePageAnswer(answer: PageAnswer): void {
    this.#pageAnswers = [...this.#pageAnswers, answer].slice(-PAGE_ANSWERS_MAX)
  }

  /** They may repeat what the user has now had forgotten. */
  forgetPageAnswers(): void {
    this.#pageAnswers = []
  }

  /** Sends the current task's ask. Resolves when the ask has ended. */
  async run(options: StartOptions): Promise<void> {
    const { task, loop, ending, sessions, places, style } = this.#deps
    this.#unsubscribe ??= loop.onEvent((event) => this.#onLoopEvent(event))
    const ask = this.#follow(task.taskAskId, task.runId)
    const { choiceOffer: offer } = ending
    const follows = options.follows || loopOfferFollowed(ask.ask, offer, Date.now()) || undefined
    const unfinished = mayContinueWork(task.userAsk) ? sessions.unfinishedAsks() : []
    task.sentToLoop = { continues: follows ?? unfinished[0] }
    const request: LoopRequest = {
      ask_id: ask.askId,
      said: ask.ask,
      own: this.#deps.ownWords.of(ask.ask),
      reading: options.loopReading,
      via: VOICE_SOURCES.includes(ask.source) ? 'voice' : 'typed',
      pointing: options.pointing || undefined,
      secret: task.shownAs === undefined ? undefined : true,
      follows,
      unfinished: unfinished.length > 0 ? unfinished : undefined,
      pending_confirm: this.#paused ? buildPendingConfirmSnapshot(this.#paused.card) : undefined,
      places: places(),
      style: style(),
      page_answers: this.#pageAnswers,
      offer: offer?.line ? { askId: offer.askId, line: offer.line } : undefined,
    }
    ending.choiceOffer = null
    ask.ended = loop.run(request).then(
      ({ outcome }) => outcome,
      (error: unknown) => {
        console.error('[jarn-guide] the loop did not take the ask', error)
        return undefined
      },
    )
    this.#end(ask, await ask.ended)
  }

  /** Stops the current ask, and resolves to what its steps came to. */
  async stopForOutcome(): Promise<LoopOutcome | undefined> {
    const ended = this.#current?.ended
    this.stopAsks('user_stop')
    return settledWithin(Promise.resolve(ended), STOP_WAIT_MS, undefined)
  }

  dispose(): void {
    this.#unsubscribe?.()
    this.#unsubscribe = null
  }

  #follow(askId: string, run: number): LoopAsk {
    const { task, learned, sessions } = this.#deps
    const ask = { askId, run, ask: task.ask, source: task.source, shownAs: task.shownAs, toolsSeen: [] }
    this.#setCurrent(ask)
    learned.noteAskSent(askId, sessions.session?.id)
    return ask
  }

  #setCurrent(ask: LoopAsk | null): void {
    this.#current = ask
    this.#deps.task.loopAskId = ask?.askId ?? null
    if (ask) this.#deps.island.islandUpdate({ askId: ask.askId })
  }

  #stopPaused(cause: StopCause): void {
    const askId = this.#dropPaused()
    if (askId) withoutWaiting(() => this.#deps.loop.stop(askId, cause))
  }

  /** The paused ask gets no record of its own, so the one that runs now has its id. Returns that id. */
  #dropPaused(): string | undefined {
    const { task } = this.#deps
    const paused = this.#paused
    this.#paused = null
    if (paused) task.earlierAskIds = [...task.earlierAskIds, ...paused.earlierAskIds, paused.ask.askId]
    return paused?.ask.askId
  }

  #onLoopEvent(event: LoopEvent): void {
    const { task, island, learned, telemetry, openTask } = this.#deps
    if (event.kind === 'learned') learned.saveLoopLearned(event.ask_id, event.facts, event.rules)
    if (event.kind === 'resumed')
      this.#adopt(event.ask_id, () => openTask(event.said, task.source, task.shownAs))
    if (event.kind === 'confirm_closed' && event.confirm_id === this.#paused?.card.confirm_id)
      this.#stopPaused('user_new_ask')

    const ask = this.#current
    if (ask?.askId !== event.ask_id) return
    switch (event.kind) {
      case 'say':
        this.#say(event.line)
        break
      case 'reading':
        telemetry.commitLoopRoute(ask.askId, event.mode, 'reading')
        break
      case 'step':
        ask.toolsSeen.push(event.tool)
        if (isActingTool(event.tool)) noteAction(ask.askId)
        if (!this.#deps.questions.isUp) island.islandUpdate({ thinking: true })
        break
      case 'screen_turn':
        noteScreenTurn(event)
        break
      case 'confirm':
        this.#confirms.present(event)
        break
      case 'confirm_closed':
        this.#confirms.close(event.confirm_id)
        break
      case 'guide':
        ask.guide = event
        break
      case 'workspace':
        ask.workspace = event.order
        break
      case 'explanation':
        void this.#deps.explanations.presentExplanation(event.beats, { fromTool: true })
        break
      case 'answer':
        ask.answer = event
        if (!this.#paused) island.islandUpdate(answerCardPatch(event.text, task.shownAsk, event.extras))
        break
      case 'ended':
        this.#end(ask, event.outcome)
        break
      // A question is put up from the outcome, which follows at once.
    }
  }

  /** Follows an ask that the main process restarted after a sign-in, unless the user has moved on. */
  #adopt(askId: string, openTask: () => number): void {
    const { task, loop } = this.#deps
    if (task.active || task.stoppedReceipt || !task.ask)
      withoutWaiting(() => loop.stop(askId, 'user_new_ask'))
    else this.#follow(askId, openTask())
  }

  #say({ kind, text, shown }: SpokenLine): void {
    if (kind !== 'answer' && kind !== 'question') this.#deps.island.narrate(shown ?? text)
    const speak = () => this.#deps.speaker.voiceLoopLine(text, kind === 'ack')
    if (kind !== 'answer' || !this.#deps.explanations.drawingOwnsWrapUp(speak)) speak()
  }

  #end(ask: LoopAsk, outcome: LoopOutcome | undefined): void {
    const { task, telemetry, ending, openTask } = this.#deps
    if (this.#paused?.ask === ask) this.#dropPaused()
    if (this.#current !== ask) {
      telemetry.finalizeTask('loop', 'aborted', {}, ask.run)
      return
    }
    this.#setCurrent(null)
    const paused = this.#paused
    if (!paused || refusesFirst(ask.ask) || !isClarifyingConfirmFollowUp(outcome, ask.toolsSeen)) {
      this.#stopPaused('user_new_ask')
      ending.end(ask, outcome)
      return
    }

    const answer = answerOf(ask, outcome)
    telemetry.commitLoopRoute(ask.askId, outcome?.mode, 'outcome')
    ending.closeTask(ask, outcome, answer)
    this.#paused = null
    paused.ask.run = openTask(paused.ask.ask, paused.ask.source, paused.ask.shownAs)
    task.earlierAskIds = paused.earlierAskIds
    this.#setCurrent(paused.ask)
    this.#confirms.present(paused.card, { note: answer })
  }
}
