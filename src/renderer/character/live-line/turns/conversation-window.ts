/*
 * Opens the microphone for a limited time on a push-to-talk line, with the service's turn
 * detection switched on meanwhile. A request either opens the window, moves the end of an open
 * one, waits in a poll until speech has ended, or is refused. The expiry timer doubles as the open
 * state, and the queue poll is separate from it, so a request can wait while no window is open.
 * Every opening, re-arming, extension and closing is reported to the owner as an end time or null.
 */
import type { Line, LineWindow } from '../line.ts'
import { conversationWindowSessionUpdate } from './turn-detection.ts'

export const CONVO_WINDOW_MS = 8000
export const CONVO_WINDOW_QUEUE_MAX_MS = 30_000
export const CONVO_WINDOW_SPEECH_GRACE_MS = 10_000
const CONVO_WINDOW_QUEUE_POLL_MS = 100
const MIN_SPAN_MS = 1000
const STILL_SPEAKING = 'Jarn is still speaking'

type WindowLine = Pick<
  Line,
  'pttMode' | 'channel' | 'owner' | 'turns' | 'activity' | 'life' | 'closing' | 'asks' | 'input' | 'output'
>

/** An armed gate counts, because a reply is about to be requested and would be spoken into the live microphone. */
const speechInFlight = ({ output, input }: WindowLine) => output.speaking || input.gateArmed

/** Returns why no window may open now, or "" when one may. */
function conversationWindowRefusal(line: WindowLine): string {
  // The order matters: speech is checked last, because it is the one refusal that open() turns
  // into a wait. A lasting obstacle such as a closed session must win over it, or the request
  // would be queued in vain.
  if (line.life.closed) return 'the session is closed'
  if (!line.channel.isOpen) return 'the data channel is not open'
  if (!line.pttMode) return 'this is a hands-free session (its mic is already hot)'
  if (line.asks.taskActive) return 'a task owns the session'
  if (line.input.capturing) return 'a push-to-talk turn is open'
  if (line.input.muted) return 'the line is muted'
  return speechInFlight(line) ? STILL_SPEAKING : ''
}

const log = (text: string) => console.log(`[jarn-realtime] ${text}`)

/** A short time after an answer in which a push-to-talk line hears a reply without the keys. */
export class ConversationWindow implements LineWindow {
  readonly #line: WindowLine
  /**
   * Defined exactly while the window is open, since isOpen reads it.
   */
  #expiry: ReturnType<typeof setTimeout> | undefined
  #queuePoll: ReturnType<typeof setInterval> | undefined
  #graceUsed = false
  /** The item of the last speech that the service detected in a window. */
  #detectedItemId = ''

  constructor(line: WindowLine) {
    this.#line = line
    line.channel.on('input_audio_buffer.speech_started', ({ item_id }) => {
      if (this.isOpen) this.#detectedItemId = item_id
    })
    // The commit may arrive after the window has expired, so it is matched by item id and not by
    // isOpen.
    line.channel.on('input_audio_buffer.committed', ({ item_id }) => {
      if (item_id === this.#detectedItemId) line.input.armTranscriptGate('conversation-window', true)
    })
  }

  get isOpen(): boolean {
    return this.#expiry !== undefined
  }

  open(ms = CONVO_WINDOW_MS): boolean {
    const line = this.#line
    // Checked before the refusals, so that a conversation the user has ended is not queued behind
    // speech.
    if (line.closing.closedByUser) return false
    const refusal = conversationWindowRefusal(line)
    // Waiting counts as success: true means that the window is open or queued, not that the
    // microphone is live.
    if (refusal === STILL_SPEAKING) {
      this.#queue(ms)
      return true
    }
    if (refusal) {
      log(`conversation window refused — ${refusal}`)
      return false
    }

    this.#dropQueued()
    const spanMs = Math.max(ms, MIN_SPAN_MS)
    // Must be read before #expireIn sets the timer, after which isOpen is true in either case.
    const isNew = !this.isOpen
    const interruptResponse = !line.input.bluetoothOutput
    const device = line.input.deviceOpen ? 'device already open' : 'device re-opening'
    // A re-armed window gets a fresh grace, even if the earlier span had used its own.
    this.#graceUsed = false
    this.#expireIn(spanMs)
    line.activity.note()
    if (isNew) {
      line.channel.send(conversationWindowSessionUpdate(true, { interruptResponse }))
      // Drops audio buffered before the window, which would otherwise become part of the first
      // detected turn.
      line.channel.send({ type: 'input_audio_buffer.clear' })
      line.input.windowOpened(() => {
        // The output device is known only once the microphone has been opened.
        const mayInterrupt = !line.input.bluetoothOutput
        if (mayInterrupt !== interruptResponse)
          line.channel.send(conversationWindowSessionUpdate(true, { interruptResponse: mayInterrupt }))
      })
    }
    log(
      `conversation window ${isNew ? 'OPEN' : 're-armed'} for ${spanMs / 1000}s — semantic_vad on (interrupt_response=${interruptResponse}), mic live (${device})`,
    )
    line.owner.notify('onConversationWindow', Date.now() + spanMs)
    return true
  }

  close(reason: string, { keepDevice = false } = {}): void {
    const { input, channel, owner, turns } = this.#line
    // Comes before the open check, so that close() also withdraws a request that is still waiting.
    this.#dropQueued()
    if (!this.isOpen) return
    clearTimeout(this.#expiry)
    // Cleared before the calls below, so that a nested close() returns early and nothing is
    // switched off twice.
    this.#expiry = undefined
    // Speech that is cut off here is discarded, and the next hold may be committed under its item id.
    if (turns.speaking) this.#detectedItemId = ''
    turns.speaking = false

    // A hold that is already capturing needs the microphone, so it stays open even if the caller
    // did not ask for that.
    const kept = keepDevice || input.capturing
    input.windowClosed({ keepDevice: kept })
    channel.send(conversationWindowSessionUpdate(false))
    channel.send({ type: 'input_audio_buffer.clear' })
    log(
      `conversation window CLOSED (${reason || 'unspecified'}) — turn_detection back to null, mic ${kept ? 'handed to the hold' : 'shut'}`,
    )
    owner.notify('onConversationWindow', null)
  }

  #expireIn(ms: number): void {
    clearTimeout(this.#expiry)
    this.#expiry = setTimeout(() => this.#expire(), ms)
  }

  #expire(): void {
    // The grace is given only once. A user who starts at 7000 ms and talks on is extended at 8000
    // and cut off at 18,000.
    if (this.#graceUsed || !this.#line.turns.speaking) {
      this.close(this.#graceUsed ? 'grace ceiling' : 'window expired')
      return
    }
    this.#graceUsed = true
    this.#expireIn(CONVO_WINDOW_SPEECH_GRACE_MS)
    log(
      `conversation window expired mid-reply — one ${CONVO_WINDOW_SPEECH_GRACE_MS / 1000}s grace, then it closes regardless`,
    )
    this.#line.owner.notify('onConversationWindow', Date.now() + CONVO_WINDOW_SPEECH_GRACE_MS)
  }

  #queue(ms: number): void {
    if (this.#queuePoll === undefined) log('conversation window queued — it opens when Jarn stops speaking')
    // A newer request replaces the waiting one, with its own span and a new deadline.
    this.#dropQueued()
    const deadline = Date.now() + CONVO_WINDOW_QUEUE_MAX_MS
    this.#queuePoll = setInterval(() => {
      if (Date.now() > deadline) {
        this.#dropQueued()
        log('queued conversation window dropped — Jarn spoke past the queue limit')
      } else if (!speechInFlight(this.#line)) {
        // The poll is stopped before open() runs, so a request that is refused by then is not
        // tried again.
        this.#dropQueued()
        this.open(ms)
      }
    }, CONVO_WINDOW_QUEUE_POLL_MS)
  }

  #dropQueued(): void {
    clearInterval(this.#queuePoll)
    this.#queuePoll = undefined
  }
}
