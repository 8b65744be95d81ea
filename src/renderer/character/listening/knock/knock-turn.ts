/*
 * Opens a voice turn through the given hooks and ends it by what the microphone hears. Level
 * samples and a timer both feed `settle`, which asks the endpointer for a verdict and then
 * releases or cancels the turn. The endpointer doubles as the flag that a turn is being watched.
 */
import { KNOCK_MAX_TURN_MS, KnockEndpointer, type KnockVerdict } from './endpointer.ts'

/**
 * Stays below the 250 ms that the endpointer counts per check at most, or its clock would run slow
 * without samples.
 */
const KNOCK_TICK_MS = 100
export const KNOCK_NO_SPEECH_REASON = 'knock-no-speech'

interface KnockHooks {
  /** The turn must be open when this returns. */
  press(): void
  turnOpen(): boolean
  release(): void
  cancel(reason: string): void
}

const log = (line: string) => console.log(`[jarn-knock] ${line}`)

/** A voice turn that a double knock opens, and that ends when the user stops talking. */
export function createKnockTurn({ press, turnOpen, release, cancel }: KnockHooks) {
  let endpointer: KnockEndpointer | null = null
  let ticker: ReturnType<typeof setInterval> | undefined

  function stopWatching(): void {
    endpointer = null
    clearInterval(ticker)
  }

  function settle(judge: (endpointer: KnockEndpointer) => KnockVerdict): void {
    // The turn may have been closed elsewhere. Dropping the endpointer skips the judging, so no
    // hook runs for a closed turn.
    if (!turnOpen()) stopWatching()
    const verdict = endpointer && judge(endpointer)
    if (!verdict) return
    // Comes before the hooks, so that a sample or tick during them cannot end the turn twice.
    stopWatching()
    if (verdict === 'no-speech') {
      log('hands-free turn: nothing was said, closing it quietly')
      cancel(KNOCK_NO_SPEECH_REASON)
      return
    }
    log(
      verdict === 'end'
        ? 'hands-free turn: end of speech, sending'
        : `hands-free turn: still talking at ${KNOCK_MAX_TURN_MS / 1000}s, sending what was said`,
    )
    release()
  }

  return {
    /** Returns whether a turn was started. */
    start(peakMg: number): boolean {
      if (endpointer || turnOpen()) {
        log(`double (${peakMg} mg) ignored, a voice turn is already open`)
        return false
      }
      press()
      if (!turnOpen()) {
        log('the voice turn did not open, nothing to end')
        return false
      }
      endpointer = new KnockEndpointer(Date.now())
      ticker = setInterval(() => settle((watched) => watched.check(Date.now())), KNOCK_TICK_MS)
      log('hands-free turn open, it ends when you stop talking')
      return true
    },
    level: (rms: number) => settle((watched) => watched.sample(rms, Date.now())),
    active: () => endpointer !== null,
    dispose: stopWatching,
  }
}
