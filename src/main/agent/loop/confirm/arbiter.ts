/**
 * Decides which confirm card is on screen, as a reducer without side effects. Each event yields a
 * new state plus a list of effects, which the caller must carry out in order: settlements first,
 * then the card to present. New entries wait in line unless they preempt, and every way of ending
 * a card goes through the same settling step. Settled ids are remembered up to this number, so a
 * repeated request for one of them changes nothing.
 */
const SETTLED_IDS_KEPT = 64

interface ConfirmEntry {
  confirmId: string
  askId: string
  source: string
  prompt: string
  danger: string
  createdAt: number
}

export interface ArbiterState {
  /** The card on screen. */
  readonly active?: ConfirmEntry
  readonly queue: readonly ConfirmEntry[]
  /** Oldest first. A late duplicate of one of these is never shown. */
  readonly settledIds: readonly string[]
}

export type ArbiterEvent =
  | { type: 'enqueue'; entry: ConfirmEntry; preempt?: boolean }
  | { type: 'resolve'; confirmId: string; approved: boolean }
  | { type: 'timeout'; confirmId: string }
  | { type: 'abort_ask'; askId: string }
  | { type: 'reset' }

type SettleReason = 'user' | 'timeout' | 'aborted' | 'reset'

export type ArbiterEffect =
  | { type: 'present'; entry: ConfirmEntry }
  | { type: 'settle'; confirmId: string; askId: string; approved: boolean | null; reason: SettleReason }

interface Transition {
  state: ArbiterState
  effects: ArbiterEffect[]
}

export const INITIAL_ARBITER_STATE: ArbiterState = { queue: [], settledIds: [] }

const entriesOf = ({ active, queue }: ArbiterState) => (active ? [active, ...queue] : [...queue])

function enqueue(state: ArbiterState, entry: ConfirmEntry, preempt: boolean): Transition {
  const entries = entriesOf(state)
  const isKnown =
    state.settledIds.includes(entry.confirmId) ||
    entries.some(({ confirmId }) => confirmId === entry.confirmId)
  if (isKnown) return { state, effects: [] }
  if (state.active && !preempt) return { state: { ...state, queue: [...state.queue, entry] }, effects: [] }
  // The displaced card goes to the front of the queue: with `a` on screen and `b` waiting, a
  // preempting `c` gives `c` active and `[a, b]` queued.
  return { state: { ...state, active: entry, queue: entries }, effects: [{ type: 'present', entry }] }
}

/** Settles the matching entries, and presents the next one if the card on screen was among them. */
function settle(
  state: ArbiterState,
  matches: (entry: ConfirmEntry) => boolean,
  approved: boolean | null,
  reason: SettleReason,
): Transition {
  const entries = entriesOf(state)
  const settled = entries.filter(matches)
  if (settled.length === 0) return { state, effects: [] }
  const [active, ...queue] = entries.filter((entry) => !settled.includes(entry))
  const effects = settled.map(
    ({ confirmId, askId }): ArbiterEffect => ({ type: 'settle', confirmId, askId, approved, reason }),
  )
  // Compares by identity, which works because filtering keeps the same objects. Removing only
  // queued cards therefore never presents the current one again.
  if (active && active !== state.active) effects.push({ type: 'present', entry: active })
  const settledIds = [...state.settledIds, ...settled.map(({ confirmId }) => confirmId)]
  return { state: { active, queue, settledIds: settledIds.slice(-SETTLED_IDS_KEPT) }, effects }
}

/** Keeps one confirm card on screen at a time. Only that card can be answered or time out. */
export function reduceConfirmArbiter(state: ArbiterState, event: ArbiterEvent): Transition {
  // A queued card with the right id does not match, so a stale answer or timer leaves the state as
  // it is.
  const onScreen = (id: string) => (entry: ConfirmEntry) => entry === state.active && entry.confirmId === id
  switch (event.type) {
    case 'enqueue':
      return enqueue(state, event.entry, event.preempt ?? false)
    case 'resolve':
      return settle(state, onScreen(event.confirmId), event.approved, 'user')
    case 'timeout':
      // Null means nobody answered, which callers can tell apart from a refusal, `false`.
      return settle(state, onScreen(event.confirmId), null, 'timeout')
    case 'abort_ask':
      return settle(state, ({ askId }) => askId === event.askId, null, 'aborted')
    case 'reset':
      return settle(state, () => true, null, 'reset')
  }
}
