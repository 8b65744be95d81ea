import { stripInjectedContext } from '../../../../../shared/speech/delivery/injected-context.ts'
import { SpokenBeats } from '../../../speaking/spoken-beats.ts'
import type { Line } from '../../line.ts'
import type { AnswerOptions, NarrateKind, OutputServices, SpeakOptions } from '../../parts/output.ts'
import { excerpt } from '../../state/masked.ts'
import { RecentIds } from '../../state/recent-ids.ts'
import type { Script } from '../voice-responses.ts'
import { isOpening, type ResponseQueue } from './queue.ts'
import { spokenFacts } from './responses.ts'
import { startAckLine } from './start-ack.ts'
import type { TaskStart } from './task-start.ts'

const DUPLICATE_SPOKEN_LINE_MS = 8000
const FULL_READ_LINES_MAX = 20

const HELD_LINE_NAMES: Record<Script['kind'], string> = {
  'read-aloud': 'queued line',
  answer: 'deferred conversational answer',
  beat: 'deferred line',
}

const log = (what: string, text: string) => console.log(`[jarn-realtime] ${what}: ${excerpt(text, 60)}`)

interface SpeakerDeps {
  line: Pick<Line, 'channel' | 'closing' | 'output'>
  services: OutputServices
  queue: ResponseQueue
  taskStart: TaskStart
  /** The scripts that were sent, but whose sound has not begun. */
  unheard(): Script[]
}

/** Decides which of the texts that the line is given will be said. */
export class Speaker {
  readonly #deps: SpeakerDeps
  readonly #beats: SpokenBeats
  readonly #fullReadLines = new RecentIds(FULL_READ_LINES_MAX)
  readonly #dropped = new WeakSet<Script>()

  constructor(deps: SpeakerDeps) {
    this.#deps = deps
    this.#beats = new SpokenBeats(DUPLICATE_SPOKEN_LINE_MS, () => deps.services.lastAskStartedAt())
  }

  /** A duplicate counts as taken, so that the caller does not say it another way. */
  speak(
    line: string,
    { readInFull, loopLine = false, loopAck = false, conversational, ask, notice }: SpeakOptions = {},
  ): boolean {
    if (conversational) return this.deliverAnswer(line, { ask }, loopLine)
    const text = stripInjectedContext(line)
    if (!text || !this.#maySpeak(notice)) return false
    // Before the page's first ask, a repeated line is a new notice.
    const exact = this.#deps.services.lastAskStartedAt() > 0
    if (!this.#admit(text, loopAck, 'duplicate line suppressed', exact)) return true
    if (readInFull) this.#fullReadLines.add(text)
    this.#deps.queue.add({ kind: 'read-aloud', text, ask, readInFull, opening: loopAck })
    return true
  }

  speakAgain(line: string): void {
    this.#beats.clear()
    this.speak(line, { readInFull: this.#fullReadLines.has(line) })
  }

  /** An answer replaces one that waits, unless it `continues` it: the agent speaks one answer in several lines. */
  deliverAnswer(facts: string, { ask }: AnswerOptions = {}, continues = false): boolean {
    const { line, queue } = this.#deps
    if (line.closing.closedByUser) return true
    const text = stripInjectedContext(facts)
    if (!spokenFacts(text) || !line.channel.isOpen) return false
    if (!this.#admit(text, false, 'duplicate conversational answer suppressed')) return true
    queue.remove((script) =>
      script.kind === 'answer' ? !continues || script.ask !== ask : isOpening(script),
    )
    if (!queue.add({ kind: 'answer', text, ask }))
      log('conversational answer queued behind active speech', text)
    return true
  }

  /** Only a finding waits for its turn. The other beats are out of place once something else has been said. */
  narrate(style: NarrateKind, text: string): boolean {
    const { line, queue, taskStart } = this.#deps
    const script: Script = { kind: 'beat', style, text }
    if (!text.trim() || !this.#maySpeak()) return false
    if (style !== 'finding' && (line.output.speaking || queue.userHasFloor)) return false
    if (isOpening(script) && taskStart.acknowledged) return false
    queue.remove(({ kind }) => kind === 'beat')
    queue.add(script)
    return true
  }

  /** The queue drops the line if the voice model turns out to have spoken in the response that started the task. */
  sayStartLine(ask: string): void {
    const text = startAckLine(ask)
    if (!text || this.#deps.taskStart.acknowledged) return
    console.log(`[jarn-realtime] start line (model was silent): ${excerpt(text, 100)}`)
    this.speak(text, { loopAck: true })
  }

  /** To be called before the audio is cleared. */
  dropHeldLines({ handOff }: { handOff: boolean }): void {
    const { queue, services, unheard } = this.#deps
    // The service may report the same barge-in that a press has already handled.
    const dropped = [...unheard(), ...queue.remove()].filter((script) => !this.#dropped.has(script))
    for (const script of dropped) this.#dropped.add(script)
    // A line that was never said is no duplicate when it comes back.
    for (const { text } of dropped) this.#beats.forget(text)
    if (!handOff || services.taskNarrationEnabled()) return
    for (const script of dropped) {
      const worthKeeping = script.kind === 'beat' ? script.style === 'finding' : !isOpening(script)
      if (worthKeeping && this.#handOff(script.text))
        log(`${HELD_LINE_NAMES[script.kind]} handed to the delivery queue (barge-in)`, script.text)
    }
  }

  #handOff(text: string): boolean {
    try {
      return this.#deps.services.handOffHeldLine(text, 'interrupted')
    } catch {
      return false
    }
  }

  #maySpeak(isNotice = false): boolean {
    const { channel, closing } = this.#deps.line
    return channel.isOpen && (isNotice || !closing.closedByUser)
  }

  #admit(text: string, isAck: boolean, refusal: string, exact = true): boolean {
    if (this.#beats.isDuplicate(text, isAck, { exact })) {
      log(refusal, text)
      return false
    }
    this.#beats.record(text, isAck)
    return true
  }
}
