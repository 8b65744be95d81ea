import { emitDiag } from '../../../../../shared/diag/diag.ts'
import type { ResponseCreateEvent } from '../../../../../shared/voice/realtime/client-events.ts'
import { interactionMark } from '../../../../shared/trace/interaction-clock.ts'
import { currentAskId, lastAskEndProps } from '../../../diagnostics/ask-diagnostics.ts'
import { noteDiagSpoken } from '../../../diagnostics/detail-ring.ts'
import type { Line } from '../../line.ts'
import { masked } from '../../state/masked.ts'
import type { ActiveResponse } from '../../state/response-slot.ts'
import type { Script, VoiceResponses } from '../voice-responses.ts'
import { deliverAnswerResponse, narrationResponse, speechResponse, spokenFacts } from './responses.ts'
import { strictCeiling } from './strict-ceiling.ts'
import type { TaskStart } from './task-start.ts'

const READ_IN_FULL_MAX_CHARS = 2000
/** No event reports the end of a hold or a request that was never acknowledged. */
const RECHECK_MS = 200

function eventOf(script: Script): ResponseCreateEvent {
  switch (script.kind) {
    case 'read-aloud':
      return speechResponse(strictCeiling(script.text, READ_IN_FULL_MAX_CHARS), {
        readInFull: script.readInFull,
      })
    case 'answer':
      return deliverAnswerResponse(strictCeiling(spokenFacts(script.text), READ_IN_FULL_MAX_CHARS), {
        ask: script.ask,
      })
    case 'beat':
      return narrationResponse(script.style, script.text)
  }
}

function noteSpeech({ text, ask }: { text: string; ask?: string }): void {
  // An answer is often sent just after its ask has ended.
  const id = currentAskId() ?? (ask ? lastAskEndProps()?.ask_id : undefined)
  emitDiag('speech', { id, kind: 'tts', chars: text.length, viaRealtime: true })
  noteDiagSpoken(id, 'tts', masked(text), true)
}

export const isOpening = (script: Script): boolean =>
  script.kind === 'read-aloud'
    ? script.opening === true
    : script.kind === 'beat' && ['opener', 'plan'].includes(script.style)

interface QueueDeps {
  line: Pick<Line, 'channel' | 'slot' | 'turns' | 'input' | 'output' | 'closing' | 'life'>
  responses: VoiceResponses
  taskStart: TaskStart
  /** A guard is about to clear the audio buffer, which would also remove a new line. */
  cutPending(): boolean
}

/** Requests responses one at a time: first a reply that the user waits for, then the scripts in order. */
export class ResponseQueue {
  readonly #deps: QueueDeps
  readonly #failedOnce = new WeakSet<Script>()
  #scripts: Script[] = []
  #recheck: ReturnType<typeof setTimeout> | undefined

  constructor(deps: QueueDeps) {
    this.#deps = deps
  }

  get waiting(): boolean {
    return this.#scripts.length > 0 || this.#deps.line.slot.replyOwed
  }

  /** The voice is muted during a hold, and the reply to the hold comes first. */
  get userHasFloor(): boolean {
    const { input, turns } = this.#deps.line
    return input.capturing || input.gateArmed || turns.speaking
  }

  /** Returns true when the script was sent at once. */
  add(script: Script, { first = false } = {}): boolean {
    this.#scripts = first ? [script, ...this.#scripts] : [...this.#scripts, script]
    this.drain()
    return !this.#scripts.includes(script)
  }

  /** The caller was told that the text would be said, so a failed response gets a second try. */
  retryFailed(script: Script): void {
    if (isOpening(script) || this.#failedOnce.has(script)) return
    this.#failedOnce.add(script)
    this.add(script, { first: true })
  }

  /** A response that was just cancelled may still be running, or the service has begun its own reply to a turn. */
  retryRefused(request: ActiveResponse): void {
    const script = this.#deps.responses.scriptOf(request)
    if (script) this.#scripts.unshift(script)
    else if (!request.id) this.#deps.line.slot.replyOwed = true
    this.#recheckSoon()
  }

  /** Removes the scripts that match and returns them. */
  remove(matches: (script: Script) => boolean = () => true): Script[] {
    const removed = this.#scripts.filter(matches)
    this.#scripts = this.#scripts.filter((script) => !removed.includes(script))
    return removed
  }

  requestResponse(reason: string): void {
    const { channel, slot, closing, life } = this.#deps.line
    if (closing.closedByUser || life.closed) return
    slot.reclaimIfUnacknowledged()
    if (channel.isOpen && !slot.busy) this.#sendReplyRequest(reason)
    else {
      slot.replyOwed = true
      console.log(`[jarn-realtime] queued (${reason})`)
    }
    this.#recheckSoon()
  }

  drain(): void {
    const { channel, slot, life } = this.#deps.line
    if (life.closed) return
    slot.reclaimIfUnacknowledged()
    const isFree = channel.isOpen && !slot.busy && !this.userHasFloor && !this.#deps.cutPending()
    if (this.waiting && isFree) this.#sendNext()
    // Until an unacknowledged request is reclaimed, the line counts as speaking and the page tells it nothing.
    if (this.waiting || (slot.active && !slot.active.id)) this.#recheckSoon()
  }

  dispose(): void {
    clearTimeout(this.#recheck)
    this.#scripts = []
    this.#deps.line.slot.replyOwed = false
  }

  #recheckSoon(): void {
    clearTimeout(this.#recheck)
    this.#recheck = setTimeout(() => this.drain(), RECHECK_MS)
  }

  #sendNext(): void {
    const { line, responses, taskStart } = this.#deps
    if (line.slot.replyOwed) {
      this.#sendReplyRequest('queued')
      return
    }
    if (taskStart.acknowledged) this.remove((script) => isOpening(script) && !('retry' in script))
    const script = this.#scripts.shift()
    if (!script) return
    if (isOpening(script)) taskStart.noteAcknowledged()
    if (script.kind === 'answer') taskStart.noteAnswer()
    if (!isOpening(script)) line.input.forgetPressCutLine()
    // It may still be muted from the end of the conversation.
    line.output.setMuted(false)
    // A beat's text is context for the voice, not what it says.
    if (script.kind !== 'beat') noteSpeech(script)
    responses.requested(line.slot.take(script.kind), script)
    if (!line.channel.send(eventOf(script))) line.slot.free()
  }

  #sendReplyRequest(reason: string): void {
    const { channel, slot } = this.#deps.line
    interactionMark('requestSent')
    slot.take('reply')
    slot.replyOwed = false
    console.log(`[jarn-realtime] response.create (${reason})`)
    if (!channel.send({ type: 'response.create' })) slot.free()
  }
}
