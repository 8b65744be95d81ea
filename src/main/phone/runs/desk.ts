import { isDeepStrictEqual } from 'node:util'
import type { IslandState } from '../../../shared/island/state.ts'
import type { DiagAskEdge } from '../../telemetry/diag/events.ts'

/** An ask may be noted a little before the time of its hand-over. */
const EARLY_MS = 300
const RECENT_ASKS = 20

/** A question on the island. The same words asked again are another question. */
export interface DeskQuestion {
  /** Empty when there is none. */
  readonly text: string
  readonly choices: readonly string[]
}

const NO_QUESTION: DeskQuestion = { text: '', choices: [] }

/** An ask in the character window. */
export interface DeskAsk {
  readonly id: string
  readonly startedAt: number
  /** Undefined while the ask runs. */
  outcome?: string
}

export type Desk = ReturnType<typeof createDesk>

/** What runs in the character window and what it says, from the events that the main process gets anyway. */
export function createDesk() {
  /** The oldest first. */
  let asks: DeskAsk[] = []
  let line = { text: '', at: 0 }
  let action = ''
  let question = NO_QUESTION
  let questionAt = 0

  function endAsks(outcome: string, id?: string): void {
    for (const ask of asks) if (id === undefined || ask.id === id) ask.outcome ??= outcome
  }

  return {
    noteAsk({ phase, id, outcome = '' }: DiagAskEdge): void {
      if (phase === 'end') endAsks(outcome, id)
      else if (id) {
        // One ask runs at a time.
        endAsks('superseded')
        asks = [...asks, { id, startedAt: Date.now() }].slice(-RECENT_ASKS)
      }
    },
    /** The page's process ended, and with it whatever ran there. */
    notePageGone(): void {
      endAsks('interrupted')
      question = NO_QUESTION
    },

    noteIsland(update: IslandState): void {
      const { transcript, transcriptBy, intent, choices } = update
      if (transcriptBy === 'jarn' && transcript) line = { text: transcript, at: Date.now() }
      if (intent !== undefined) action = intent
      if (update.question === undefined) return
      questionAt = Date.now()
      const note = update.loopConfirm?.note
      const text = note ? `${note} ${update.question}` : update.question
      const shown = { text, choices: choices ?? [] }
      if (!isDeepStrictEqual(shown, question)) question = shown
    },

    isBusy: () => asks.some(({ outcome }) => outcome === undefined),
    /** The ask that was handed over at this time. */
    askSince: (time: number): DeskAsk | undefined =>
      asks.find(({ startedAt }) => startedAt >= time - EARLY_MS),
    latestAsk: () => asks.at(-1),
    /** The last line that Jarn said since then; empty when there is none. */
    lineSince: (time: number): string => (line.at >= time ? line.text : ''),
    /** The line of the step under way. */
    action: () => action,
    question: () => question,
    /** When the island last got the question. It gets it again for a reply that doesn't settle it at once. */
    questionAt: () => questionAt,
  }
}
