import type { OperationOutcome } from '../../../../shared/daily/operations.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { SpeechContract } from '../../speaking/speech-contract.ts'
import type { SpeakingSession } from '../free-line.ts'
import { HandledIds } from '../handled-ids.ts'
import { terminalAwayOpener } from './away-line.ts'

const TERMINAL_AWAY_MAX_AGE_MS = 12 * 60 * 60_000
const TERMINAL_AWAY_ARM_MS = 60_000

interface TerminalAwayDeps {
  jarn: Pick<Window['jarn'], 'resultCheckQuiet' | 'deliverOutcomes'>
  contract: Pick<SpeechContract, 'applySpeechContract' | 'commitSpeechCue'>
  /** The hub's pending and away outcomes. */
  outcomes(): readonly OperationOutcome[]
  /** The voice has taken the line. */
  onSpoken(): void
}

/** Tells the user of the terminal results that they missed, the next time they turn to Jarn. */
export class TerminalAwayOpener {
  readonly #deps: TerminalAwayDeps
  readonly #said = new HandledIds()
  /** 0 while it is not armed. */
  #armedUntil = 0

  constructor(deps: TerminalAwayDeps) {
    this.#deps = deps
  }

  get armed(): boolean {
    return this.#armedUntil > 0
  }

  /** The user has turned to Jarn. Resolves to true when that armed the opener. */
  async engage(source: 'typed' | 'notch'): Promise<boolean> {
    if (this.armed || this.#owed().length === 0) return false
    const quiet = await this.#deps.jarn.resultCheckQuiet().catch(() => null)
    if (quiet?.locked || quiet?.inMeeting) {
      console.log(
        `[jarn-termwatch] away opener held: ${quiet.locked ? 'locked' : 'in a meeting'} (${source})`,
      )
      return false
    }
    if (!quiet || this.#owed().length === 0) return false
    this.#armedUntil = Date.now() + TERMINAL_AWAY_ARM_MS
    console.log(`[jarn-termwatch] away opener armed (${source})`)
    return true
  }

  /** `session` is null while this is not the moment to speak. A refused line is tried until the arming runs out. */
  flushTerminalAway(session: SpeakingSession | null): void {
    const { jarn, contract } = this.#deps
    if (!this.armed) return
    const owed = this.#owed()
    const text = terminalAwayOpener(owed)
    if (!text || Date.now() > this.#armedUntil) this.#armedUntil = 0
    if (!this.armed || !session) return

    const ids = owed.map(({ id }) => id)
    const tag = { route: 'ambient', kind: 'completion', taskId: `terminal-away:${ids.join(',')}` } as const
    const line = contract.applySpeechContract(text, tag)
    if (line === null || !session.speak(line)) return
    contract.commitSpeechCue(tag)
    this.#said.add(ids)
    this.#armedUntil = 0
    withoutWaiting(() => jarn.deliverOutcomes(ids, 'delivered'))
    this.#deps.onSpoken()
    console.log(`[jarn-termwatch] away opener said (${ids.length} result(s))`)
  }

  /** Nothing that the hub lists now is said any more. */
  clear(): void {
    this.#said.add(this.#deps.outcomes().map(({ id }) => id))
    this.#armedUntil = 0
  }

  #owed(): OperationOutcome[] {
    return this.#deps
      .outcomes()
      .filter(({ id, kind, state }) => kind === 'terminal-command' && state === 'away' && !this.#said.has(id))
      .filter(({ at }) => Date.now() - at <= TERMINAL_AWAY_MAX_AGE_MS)
  }
}
