/*
 * Watches the starts and ends of asks and emits a signal when the user repeats, follows up,
 * undoes, stops or abandons one. `started` compares the new ask with one that is still running, or
 * else with the one that ended last; `ended` looks for an undo and starts the timer for an open
 * question. Each ask has to be reported to `started` before `ended`, because an undo is found
 * through the link that `started` leaves in `before`.
 */
import type { LoopStatus } from '../../../../shared/loop/outcome.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { ActionLogEntry } from '../action-log/entries.ts'
import { Timer } from '../turn/timer.ts'
import { undoes } from './undo.ts'

export const FOLLOWUP_WINDOW_MS = 60_000
const RE_ASK_SIMILARITY = 0.6
const ASKS_KEPT = 8

export interface FollowupSignal {
  /** The earlier ask, which the signal is about. */
  ask_id: string
  kind: 're_ask' | 'followup' | 'undo' | 'abandoned_card' | 'stop'
  /**
   * In milliseconds and never negative. It runs from start to start for a replaced ask, and from
   * end to end for an undo.
   */
  gap_ms: number
  next_ask_id?: string
  similarity?: number
}

interface AskMoment {
  ask_id: string
  said: string
  at: number
}

interface EndedAsk extends AskMoment {
  entries: readonly ActionLogEntry[]
  status: LoopStatus
}

/** The share of words that two asks have in common. */
function wordOverlap(a: string, b: string): number {
  const [first, second] = [new Set(normText(a).split(' ')), new Set(normText(b).split(' '))]
  const shared = [...first].filter((word) => second.has(word)).length
  // Shared words divided by all different words: "open my notes please" and "open my notes" give 3
  // / (4 + 3 - 3) = 0.75. Splitting yields at least one entry, so the divisor is never zero.
  return Number((shared / (first.size + second.size - shared)).toFixed(2))
}

export type FollowupWatch = ReturnType<typeof createFollowupWatch>

/** Reports what the user does right after an ask. It never acts, and never throws. */
export function createFollowupWatch({
  emit,
  home,
  windowMs = FOLLOWUP_WINDOW_MS,
}: {
  emit(signal: FollowupSignal): void
  home: string
  windowMs?: number
}) {
  const running = new Map<string, AskMoment>()
  // Asks that a newer one took over while they ran. Their late end is swallowed in `ended`.
  const replaced = new Map<string, true>()
  const expiredCards = new Map<string, true>()
  const waitingQuestion = new Timer()
  let last: EndedAsk | undefined
  // The ask that ended before the current one, with the current one's id, kept until it is known
  // whether the current one undoes it.
  let before: { ask: EndedAsk; nextId: string } | undefined

  function signal(found: FollowupSignal): void {
    // A failing receiver must not break the loop that reports to this watch.
    try {
      emit(found)
    } catch (error) {
      console.warn('[jarn-loop] a follow-up signal was lost:', error)
    }
  }

  function signalNextAsk(earlier: AskMoment, next: AskMoment): void {
    const similarity = wordOverlap(earlier.said, next.said)
    const kind = similarity >= RE_ASK_SIMILARITY ? 're_ask' : 'followup'
    signal({
      ask_id: earlier.ask_id,
      kind,
      gap_ms: Math.max(0, next.at - earlier.at),
      next_ask_id: next.ask_id,
      similarity,
    })
  }

  // An ask that isn't running counts as started at `at`, which gives a gap of 0.
  const sinceStart = (askId: string, at: number) => Math.max(0, at - (running.get(askId)?.at ?? at))

  return {
    started(ask: AskMoment): void {
      waitingQuestion.clear()
      const ended = last
      last = before = undefined
      // The same id may start again without counting as its own interruption.
      const interrupted = [...running.values()].findLast(({ ask_id }) => ask_id !== ask.ask_id)
      if (interrupted) {
        running.delete(interrupted.ask_id)
        setNewest(replaced, interrupted.ask_id, true, ASKS_KEPT)
        signalNextAsk(interrupted, ask)
      }
      setNewest(running, ask.ask_id, ask, ASKS_KEPT)
      // An interrupted ask has had its signal above, so the one that ended earlier gets none.
      if (interrupted || !ended || ended.ask_id === ask.ask_id) return
      if (ask.at < ended.at || ask.at - ended.at > windowMs) return
      // An ask after a question is the user's answer to it.
      if (ended.status !== 'needs_user') signalNextAsk(ended, ask)
      // Also reached after an answer to a question, so that an undo is still noticed there.
      before = { ask: ended, nextId: ask.ask_id }
    },

    ended(ask: EndedAsk): void {
      const { ask_id } = ask
      running.delete(ask_id)
      // Returns before `last` is set, so a replaced ask never becomes the one that the next ask is
      // compared with.
      if (replaced.delete(ask_id)) return
      const earlier = before?.nextId === ask_id ? before.ask : undefined
      if (earlier && ask.at - earlier.at <= windowMs && undoes(earlier.entries, ask.entries, home))
        signal({ ask_id: earlier.ask_id, kind: 'undo', gap_ms: ask.at - earlier.at, next_ask_id: ask_id })
      before = undefined
      last = ask
      waitingQuestion.clear()
      // Deleting tells whether the expired card was reported, and uses up the mark at the same
      // time.
      const alreadyReported = expiredCards.delete(ask_id)
      if (ask.status === 'needs_user' && !alreadyReported)
        waitingQuestion.start(windowMs, () => signal({ ask_id, kind: 'abandoned_card', gap_ms: windowMs }))
    },

    stopped: (ask_id: string, at: number): void =>
      signal({ ask_id, kind: 'stop', gap_ms: sinceStart(ask_id, at) }),

    cardExpired(ask_id: string, at: number): void {
      if (expiredCards.has(ask_id)) return
      setNewest(expiredCards, ask_id, true, ASKS_KEPT)
      signal({ ask_id, kind: 'abandoned_card', gap_ms: sinceStart(ask_id, at) })
    },

    dispose(): void {
      waitingQuestion.clear()
      last = before = undefined
      running.clear()
      replaced.clear()
    },
  }
}
