/*
 * Greets on a tap if the cadence, the microphone, the mute state and any open question allow it.
 * With no session to take the greeting, the time of the tap is parked and the line is asked to
 * connect; the owner then calls flushPendingTapGreeting once it is live. The text is built only
 * when it is about to be spoken, so it is never parked itself.
 */
import type { GreetingCadence } from '../../live-line/output/greeting-cadence.ts'
import type { DeliveryLine } from '../free-line.ts'
import { readBusyQuiet } from '../quiet/busy-quiet.ts'
import { type GreetingSources, greetingContext } from './context.ts'

export const TAP_GREET_STALE_MS = 6000
const QUESTION_IS_OPEN = 'a question is open and Jarn is waiting on the answer'

interface TapGreetingDeps {
  jarn: Pick<Window['jarn'], 'busyQuiet'>
  line: Pick<DeliveryLine, 'liveSession' | 'attachAmbient'>
  cadence: Pick<GreetingCadence, 'eligible' | 'accepted' | 'direction'>
  sources: GreetingSources
  isCapturing(): boolean
  isMuted(): boolean
  questionIsUp(): boolean
}

/** Says hello when the talk keys are tapped, at most as often as the cadence allows. */
export class TapGreeting {
  readonly #deps: TapGreetingDeps
  /** When a greeting began to wait for the line. */
  #parkedAt: number | null = null

  constructor(deps: TapGreetingDeps) {
    this.#deps = deps
  }

  async runTapGreeting(): Promise<void> {
    if (!this.#mayGreet()) return
    const busy = await readBusyQuiet(this.#deps.jarn)
    // A missing answer does not count as quiet, so the greeting goes on.
    if (busy?.quiet) {
      console.log(
        `[jarn-realtime] greeting skipped — on a call or sharing the screen (${busy.reasons.join(', ')})`,
      )
      return
    }
    // Checked again because a recording, a mute or a question may have begun during the await.
    if (!this.#mayGreet()) return
    if (this.#greet()) {
      console.log('[jarn-realtime] greeting → companion line (from memory)')
      return
    }
    // Also reached when a live session refused the greeting, not just when there was none.
    this.#parkedAt = Date.now()
    console.log('[jarn-realtime] greeting parked for the connecting session')
    this.#deps.line.attachAmbient()
  }

  /** Call when the line has turned live. */
  flushPendingTapGreeting(): void {
    const { cadence, isCapturing, questionIsUp } = this.#deps
    const parkedAt = this.#parkedAt
    // Cleared before the checks, so a parked greeting gets one try whatever they decide.
    this.drop()
    if (parkedAt === null || isCapturing()) return
    if (Date.now() - parkedAt > TAP_GREET_STALE_MS)
      console.log('[jarn-realtime] parked tap greeting dropped — the connect outlived the moment')
    else if (questionIsUp()) console.log(`[jarn-realtime] parked greeting dropped — ${QUESTION_IS_OPEN}`)
    else if (cadence.eligible() && this.#greet())
      console.log('[jarn-realtime] greeting → freshly-live session (from memory)')
  }

  drop(): void {
    this.#parkedAt = null
  }

  #mayGreet(): boolean {
    const { cadence, isCapturing, isMuted, questionIsUp } = this.#deps
    if (!cadence.eligible() || isCapturing() || isMuted()) return false
    if (questionIsUp()) console.log(`[jarn-realtime] greeting skipped — ${QUESTION_IS_OPEN}`)
    return !questionIsUp()
  }

  #greet(): boolean {
    const { line, cadence, sources } = this.#deps
    const taken =
      line.liveSession()?.narrate('greeting', greetingContext(cadence.direction(), sources)) ?? false
    // The cadence counts a greeting only once a session took it, so a refused one does not use up
    // the turn.
    if (taken) cadence.accepted()
    return taken
  }
}
