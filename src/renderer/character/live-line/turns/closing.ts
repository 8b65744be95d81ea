import { plainReply } from '../../../../shared/replies/plain-reply.ts'
import { isInterruptWord, isQuietAsk } from '../../../../shared/replies/short-lines.ts'
import {
  cancelsLastAsk,
  closerAckLine,
  closerAnswersQuestion,
  isConversationClosing,
  matchCloser,
  saysFinished,
  tellsHowTheyAre,
} from '../../spoken-turns/closers.ts'
import type { Line, LineClosing } from '../line.ts'
import type { AsksServices } from '../parts/asks.ts'

const REASON = 'conversation closed by user'

type ClosingLine = Pick<
  Line,
  'pttMode' | 'owner' | 'turns' | 'goal' | 'asks' | 'input' | 'output' | 'life' | 'interrupt'
>
type ClosingServices = Pick<AsksServices, 'offers' | 'questionOpen' | 'concernsTasks'>

/** Silences the line and stops the running task when the user ends the conversation. */
export class Closing implements LineClosing {
  readonly #line: ClosingLine
  readonly #services: ClosingServices
  #closedByUser = false

  constructor(line: ClosingLine, services: ClosingServices) {
    this.#line = line
    this.#services = services
  }

  get closedByUser(): boolean {
    return this.#closedByUser
  }

  reopen(): void {
    this.#closedByUser = false
    this.#line.output.setMuted(false)
  }

  handleConversationClosing(text: string): boolean {
    if (tellsHowTheyAre(text, this.#line.goal.lastAssistantLine())) return false
    if (this.#services.questionOpen() && saysFinished(text)) return false
    // The window silences the task, which goes on.
    if (this.#line.asks.taskActive && isQuietAsk(text)) return false
    // "Stop that" may mean a background task, and "I'm done" answer its question.
    if (!this.#line.asks.taskActive && this.#services.concernsTasks(text)) return false
    // It may mean a timer or whatever else was just done.
    if (!this.#line.asks.taskActive && cancelsLastAsk(text)) return false
    const explicit = isConversationClosing(text) || this.#interruptsAnswer(text)
    const ackLine = explicit ? undefined : this.#ackLineFor(text)
    if (!explicit && !ackLine) return false

    this.#silence()
    const stopped = this.#line.owner.callTool({ name: 'stop_task', args: {} })
    if (ackLine) void this.#acknowledge(ackLine, stopped)
    else console.log('[jarn-realtime] conversation closed locally — no reply requested')
    return true
  }

  /** "Hold on" and "can you stop" are no asks. They do not end a hands-free conversation, whose line a stop closes. */
  #interruptsAnswer(text: string): boolean {
    if (!this.#line.pttMode || this.#line.asks.taskActive || this.#services.questionOpen()) return false
    // The offer on show stays open.
    if (this.#services.offers.pending() && plainReply(text) === 'wait') return false
    return !matchCloser(text) && (isInterruptWord(text) || isQuietAsk(text))
  }

  #ackLineFor(text: string): string | undefined {
    const closer = matchCloser(text)
    if (!closer || this.#line.asks.taskActive) return undefined
    // The end of a hands-free conversation would leave the user's next words unheard.
    if (closer === 'thanks' && !this.#line.pttMode) return undefined
    const isAnswer = closerAnswersQuestion(closer, this.#line.goal.lastAssistantLine())
    return isAnswer && this.#services.offers.pendingKind() !== 'next-step' ? undefined : closerAckLine(closer)
  }

  #silence(): void {
    const { owner, turns, goal, asks, output } = this.#line
    this.#closedByUser = true
    asks.userSpokeSinceLastTask = false
    goal.consume(turns.commitSeq)
    output.dropDenial()
    output.armOverride(null)
    this.#services.offers.clear()
    this.#line.interrupt({ hard: true, reason: REASON })
    output.setMuted(true)

    owner.notify('onCaptureEnd', { committed: false, reason: 'conversation-ended' })
    owner.notify('onAssistantPartial', '')
    owner.notify('onSpokenLine', '')
  }

  /** Waits for the stop, because the stop interrupts the line and would cut the acknowledgement off. */
  async #acknowledge(ackLine: string, stopped: Promise<unknown>): Promise<void> {
    const { turns, life, input, output } = this.#line
    const seq = turns.commitSeq
    await stopped
    if (life.closed || !this.#closedByUser || turns.commitSeq !== seq || input.capturing) return
    this.reopen()
    output.speak(ackLine)
    this.#closedByUser = true
    console.log(`[jarn-realtime] conversation closed locally, acknowledged ("${ackLine}")`)
  }
}
