/*
 * Collects timing for each turn of a spoken conversation and turns it into a log line or summary
 * statistics. `markSpeechEnd` opens a turn, and the later marks fill in the newest one, so they
 * must arrive before the next turn opens. Audio or a barge-in with no turn on record opens one
 * itself. Old turns drop off the front once the limit is passed.
 */
import { computeLatencyStats } from './latency-stats.ts'

/** Times are epoch milliseconds; `v2vMs` and `bargeInStopMs` are durations. */
interface DuplexTurnMetrics {
  turnId: number
  /**
   * Null when the turn was opened by audio or a barge-in and not by the user's speech.
   */
  speechEndMs: number | null
  firstAudioMs: number | null
  /** From the end of the user's speech to the first audio of the reply. */
  v2vMs: number | null
  bargeInOnsetMs: number | null
  playbackStoppedMs: number | null
  /**
   * From the first onset to the latest stop of playback.
   */
  bargeInStopMs: number | null
  interrupted: boolean
  mergedEarlyTurn: boolean
  truncatedItemId: string | null
  truncatedAudioEndMs: number | null
  mood: string | null
  /**
   * Empty when no reason was given, and then left out of the log line.
   */
  endpointReason: string
}

type TurnOptions = Partial<Pick<DuplexTurnMetrics, 'speechEndMs' | 'mergedEarlyTurn' | 'endpointReason'>>

/** The reply and barge-in latencies of a line's latest turns. */
export class DuplexMetricsTracker {
  readonly #maxTurns: number
  readonly #turns: DuplexTurnMetrics[] = []
  /**
   * Keeps counting when old turns are dropped, so an id is never reused within a tracker.
   */
  #nextTurnId = 1

  constructor(maxTurns = 100) {
    this.#maxTurns = maxTurns
  }

  startTurn({ speechEndMs = null, mergedEarlyTurn = false, endpointReason = '' }: TurnOptions = {}) {
    const turn: DuplexTurnMetrics = {
      turnId: this.#nextTurnId++,
      speechEndMs,
      firstAudioMs: null,
      v2vMs: null,
      bargeInOnsetMs: null,
      playbackStoppedMs: null,
      bargeInStopMs: null,
      interrupted: false,
      mergedEarlyTurn,
      truncatedItemId: null,
      truncatedAudioEndMs: null,
      mood: null,
      endpointReason,
    }
    this.#turns.push(turn)
    // One turn is added at a time, so removing one is enough to keep the limit.
    if (this.#turns.length > this.#maxTurns) this.#turns.shift()
    return turn
  }

  markSpeechEnd(ms = Date.now(), endpointReason = ''): DuplexTurnMetrics {
    return this.startTurn({ speechEndMs: ms, endpointReason })
  }

  /** Keeps the first time and the latest mood. */
  markFirstAudio(ms = Date.now(), mood?: string): DuplexTurnMetrics {
    const turn = this.currentTurn() ?? this.startTurn()
    turn.firstAudioMs ??= ms
    // Uses the kept first time, so later audio doesn't change the result. Clamped to 0 in case the
    // audio is stamped before the end of speech.
    if (turn.speechEndMs !== null) turn.v2vMs = Math.max(0, turn.firstAudioMs - turn.speechEndMs)
    if (mood) turn.mood = mood
    return turn
  }

  /** Keeps the first onset and the latest stop. */
  markBargeIn(
    onsetMs: number,
    stoppedMs = Date.now(),
    truncate?: { itemId: string; audioEndMs: number },
  ): DuplexTurnMetrics {
    const turn = this.currentTurn() ?? this.startTurn()
    turn.interrupted = true
    turn.bargeInOnsetMs ??= onsetMs
    turn.playbackStoppedMs = stoppedMs
    // A second barge-in in the same turn lengthens this: an onset at 2000 with stops at 2040 and
    // 2090 gives 40, then 90.
    turn.bargeInStopMs = Math.max(0, stoppedMs - turn.bargeInOnsetMs)
    if (truncate) {
      turn.truncatedItemId = truncate.itemId
      turn.truncatedAudioEndMs = truncate.audioEndMs
    }
    return turn
  }

  markMergedEarlyTurn(): void {
    // Unlike the other marks, this opens no turn when there is none.
    const turn = this.currentTurn()
    if (turn) turn.mergedEarlyTurn = true
  }

  currentTurn(): DuplexTurnMetrics | undefined {
    return this.#turns.at(-1)
  }

  /**
   * This is the tracker's own array, not a copy, so later turns show up in it.
   */
  allTurns(): readonly DuplexTurnMetrics[] {
    return this.#turns
  }

  /**
   * Turns without a latency are null and are skipped by the statistics, so `n` can be smaller than
   * `turns`.
   */
  summary() {
    const turns = this.#turns
    return {
      turns: turns.length,
      interruptedCount: turns.filter(({ interrupted }) => interrupted).length,
      mergedCount: turns.filter(({ mergedEarlyTurn }) => mergedEarlyTurn).length,
      v2v: computeLatencyStats(turns.map(({ v2vMs }) => v2vMs)),
      bargeInStop: computeLatencyStats(turns.map(({ bargeInStopMs }) => bargeInStopMs)),
    }
  }

  formatTurnLog(turn: DuplexTurnMetrics): string {
    const { v2vMs, bargeInStopMs, truncatedItemId, truncatedAudioEndMs } = turn
    // Latencies are compared with null and not tested for truth, so one of 0 ms is still printed.
    return [
      `[jarn-duplex] turn=#${turn.turnId}`,
      v2vMs !== null && `v2v=${Math.round(v2vMs)}ms`,
      bargeInStopMs !== null && `bargeInStop=${Math.round(bargeInStopMs)}ms`,
      truncatedItemId &&
        truncatedAudioEndMs !== null &&
        `truncate=${truncatedItemId}@${truncatedAudioEndMs}ms`,
      turn.mergedEarlyTurn && 'merged=true',
      turn.mood && `mood=${turn.mood}`,
      turn.endpointReason && `endpoint=${turn.endpointReason}`,
    ]
      .filter(Boolean)
      .join(' ')
  }
}
