import type { IslandState } from '../../../shared/island/state.ts'
import type { DiagAskEdge } from '../../telemetry/diag/events.ts'

/** An ask may be noted a little before the time of its hand-over. */
const EARLY_MS = 300
const RECENT_ASKS = 20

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
  let question = { text: '', choices: [] as readonly string[] }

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
    notePageGone: () => endAsks('interrupted'),

    noteIsland(update: IslandState): void {
      const { transcript, transcriptBy, intent, choices } = update
      if (transcriptBy === 'jarn' && transcript) line = { text: transcript, at: Date.now() }
      if (intent !== undefined) action = intent
      if (update.question !== undefined) question = { text: update.question, choices: choices ?? [] }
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
    /** The question on the island. Its text is empty when there is none. */
    question: () => question,
  }
}
