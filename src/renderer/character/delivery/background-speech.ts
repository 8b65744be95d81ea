import type { OperationOutcome, OperationsSnapshot } from '../../../shared/daily/operations.ts'
import { PAGE_KEYS } from '../../../shared/kept/page-keys.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { Speech } from '../speaking/speech.ts'
import { createBackgroundFlushScheduler } from './flush-scheduler.ts'
import { createFreeLine, type DeliveryLine } from './free-line.ts'
import { flushOutcomeInbox } from './inbox/flush.ts'
import { OutcomeInbox } from './inbox/outcome-inbox.ts'
import type { NewBeat } from './queue/beat.ts'
import { QueuedDeliveries, type QueuedDeliveriesDeps } from './queue/queued-deliveries.ts'
import { TerminalAwayOpener } from './terminal/away-opener.ts'

/** "0" switches the inbox off, and lines then wait in the delivery queue. */
export const OUTCOME_INBOX_KEY = PAGE_KEYS.outcomeInbox.at

interface BackgroundSpeechDeps extends Pick<QueuedDeliveriesDeps, 'storage' | 'agentSessions'> {
  jarn: Window['jarn']
  line: DeliveryLine
  speech: Pick<Speech, 'contract' | 'isMuted' | 'outputIsSilent'>
  isCapturing(): boolean
  narratingWalkthrough(): boolean
  /** A task runs or its question is up. */
  taskIsOpen(): boolean
  /** False for a question that has to wait, because a yes would be taken for the answer to something else. */
  mayAsk(outcome: OperationOutcome): boolean
  /** Returns a line to add after a spoken outcome, or null. */
  takeAfterword(): string | null
}

/** Says what arrives outside the conversation at a free moment of the live line, or files it as a card. */
export class BackgroundSpeech {
  readonly queued: QueuedDeliveries
  readonly #deps: BackgroundSpeechDeps
  readonly #inbox: OutcomeInbox
  readonly #terminalAway: TerminalAwayOpener
  readonly #free: ReturnType<typeof createFreeLine>
  readonly #scheduler = createBackgroundFlushScheduler({
    flush: () => this.flush(),
    owed: () => this.#owed(),
  })
  readonly #spokenListeners = createListeners<[operationId?: string]>('spoken outcome')
  #outcomes: readonly OperationOutcome[] = []
  /** Something waits that is worth opening a line for. */
  #wantsLine = false
  /** The computer was muted when this was last read. */
  #outputIsSilent = false

  /**
   * Calls back when the voice has taken what came of an operation, or what it asks. A single line, such as a timer's end, has
   * no operation. Returns an unsubscribe function.
   */
  readonly onOutcomeSpoken = this.#spokenListeners.add

  constructor(deps: BackgroundSpeechDeps) {
    const { jarn, line, speech, storage, agentSessions, taskIsOpen, mayAsk } = deps
    const outcomes = () => this.#outcomes
    this.#deps = deps
    this.#free = createFreeLine({ ...deps, isMuted: () => this.#isUnheard() })
    this.#inbox = new OutcomeInbox(() => !taskIsOpen() && !line.isAnswering(), mayAsk)
    const onSpoken = this.#spokenListeners.emit
    this.#terminalAway = new TerminalAwayOpener({ jarn, contract: speech.contract, outcomes, onSpoken })
    this.queued = new QueuedDeliveries({
      jarn,
      storage,
      outcomes,
      agentSessions,
      freeSession: this.#free.idleSession,
      onParked: this.#scheduler.kick,
      onSpoken,
    })
  }

  inboxOn(): boolean {
    return this.#deps.storage.getItem(OUTCOME_INBOX_KEY) !== '0'
  }

  sync({ outcomes }: OperationsSnapshot): void {
    this.#outcomes = outcomes
    this.#inbox.sync(outcomes)
    this.#scheduler.kick()
  }

  /** Says the line at the next free moment, and opens a live line for it. */
  say(beat: NewBeat): void {
    if (this.inboxOn()) this.#inbox.say(beat.text, Date.now())
    else this.queued.parkSpoken(beat)
    this.openLineAndFlush()
  }

  /** Takes a reminder's or a notification's line. Returns false when the speech contract drops it. */
  sayResultCheckLine(line: string): boolean {
    // Without `visualRendered`, a reminder "to take a look at the chart" would be dropped as a false claim.
    const tag = { route: 'ambient', kind: 'narration', visualRendered: true } as const
    const text = this.#deps.speech.contract.applySpeechContract(line, tag)
    if (text !== null) this.say({ kind: 'outcome', text })
    return text !== null
  }

  openLineAndFlush(): void {
    this.#wantsLine = true
    withoutWaiting(() => this.flush())
  }

  /** A typed ask opens its own line; a tap does not. */
  async engageTerminalAway(source: 'typed' | 'notch'): Promise<void> {
    if (!(await this.#terminalAway.engage(source))) return
    this.#scheduler.kick()
    const { line, speech, narratingWalkthrough } = this.#deps
    if (source !== 'notch' || narratingWalkthrough()) return
    if (!line.liveSession() && !speech.isMuted())
      console.log('[jarn-termwatch] away opener: no voice line up, attaching an ambient session to say it')
    this.openLineAndFlush()
  }

  async flush(): Promise<void> {
    const { jarn, line, speech, isCapturing, takeAfterword } = this.#deps
    this.#outputIsSilent = await speech.outputIsSilent()
    // Opening a line cancels a microphone capture. A line that is up may end before it has spoken.
    if (this.#wantsLine && !line.liveSession() && !isCapturing()) {
      this.#wantsLine = false
      if (!this.#isUnheard()) line.attachAmbient()
    }
    this.#terminalAway.flushTerminalAway(this.#free.idleSession())
    const spoken = this.inboxOn() ? flushOutcomeInbox(this.#inbox, this.#free.session(), jarn) : null
    if (spoken?.length === 0) this.#spokenListeners.emit()
    else if (spoken) this.#inbox.say(takeAfterword() ?? '', Date.now())
    for (const { id, operationId } of this.#outcomes)
      if (spoken?.includes(id)) this.#spokenListeners.emit(operationId)
    this.queued.flushDelegatedAnnouncements()
    if (!this.#hasWaiting()) this.#wantsLine = false
    this.#scheduler.kick()
  }

  /** The conversation has moved on: replies and questions that still wait are dropped. */
  clearBackgroundSpeech(): void {
    this.queued.dropReplies()
  }

  resetForAccount(): void {
    this.#wantsLine = false
    this.queued.clear()
    this.#inbox.clear()
    this.#terminalAway.clear()
  }

  dispose(): void {
    this.#scheduler.stop()
  }

  /** Nobody could hear the voice. What waits for it becomes a card. */
  #isUnheard(): boolean {
    return this.#outputIsSilent || this.#deps.speech.isMuted()
  }

  #hasWaiting(): boolean {
    return this.queued.size > 0 || this.#terminalAway.armed || (this.inboxOn() && this.#inbox.hasWaiting)
  }

  #owed(): boolean {
    return this.#hasWaiting() || (this.#inbox.hasMissed && this.#deps.line.liveSession() !== null)
  }
}
