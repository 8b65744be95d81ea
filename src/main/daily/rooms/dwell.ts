import { asObject, numberOr, textOr } from '../../../shared/util/json.ts'

const DAYS_MAX = 30
const MAX_ROOMS = 40
/** A day counts towards a habit from this time on. */
const HABIT_DAY_MIN_MS = 30 * 60_000

/** How long the user has stayed with each set of open applications. A room's signature names its applications. */
export interface RoomDwellState {
  current?: {
    sig: string
    /** When the user entered it. */
    since: number
    dwellMs: number
    sampledAt: number
  }
  /** The milliseconds of each local day, by signature. */
  days: Record<string, Record<string, number>>
  /** When something was last offered for the room. */
  offered: Record<string, number>
}

export interface RoomFacts {
  sig: string
  /** 0 when the user is in another room. */
  dwellMs: number
  /** On how many days the room was used for a real stretch. */
  daysSeen: number
  lastOfferedAt?: number
}

/** Sorts as text in the order of time. */
const dayKey = (at: number): string => new Date(at).toLocaleDateString('sv-SE')

export const roomSignature = (apps: readonly string[]): string =>
  [...new Set(apps.map((name) => name.trim().replaceAll('|', ' ')).filter(Boolean))].sort().join('|')

/** After a longer gap nobody knows whether the user was there. */
const sampleCredit = (elapsedMs: number, intervalMs: number): number =>
  elapsedMs > 0 && elapsedMs <= 2 * intervalMs ? elapsedMs : 0

/** Forgets the rooms that were used longest ago, except the current one. */
function pruneRooms(state: RoomDwellState): RoomDwellState {
  const rooms = Object.entries(state.days)
  if (rooms.length <= MAX_ROOMS) return state
  const newestDay = (days: Record<string, number>) => Object.keys(days).sort().at(-1) ?? ''
  const ranked = rooms.sort(
    ([, a], [, b]) => Number(newestDay(b) > newestDay(a)) - Number(newestDay(a) > newestDay(b)),
  )
  const kept = new Set([...ranked.slice(0, MAX_ROOMS).map(([sig]) => sig), state.current?.sig])
  const only = <Value>(entries: Record<string, Value>) =>
    Object.fromEntries(Object.entries(entries).filter(([sig]) => kept.has(sig)))
  return { ...state, days: only(state.days), offered: only(state.offered) }
}

/** The state after a sample of the open applications; the same object when none counts. */
export function foldSample(
  state: RoomDwellState,
  sig: string,
  now: number,
  intervalMs: number,
): RoomDwellState {
  const { current, days } = state
  if (!sig) return state
  if (current?.sig !== sig) return { ...state, current: { sig, since: now, dwellMs: 0, sampledAt: now } }
  const credit = sampleCredit(now - current.sampledAt, intervalMs)
  const day = dayKey(now)
  const room = { ...days[sig], [day]: (days[sig]?.[day] ?? 0) + credit }
  const latest = Object.entries(room)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .slice(-DAYS_MAX)
  return pruneRooms({
    ...state,
    current: { ...current, dwellMs: current.dwellMs + credit, sampledAt: now },
    days: { ...days, [sig]: Object.fromEntries(latest) },
  })
}

/** What tells whether a room is a habit of the user's. */
export function factsFor({ current, days, offered }: RoomDwellState, sig: string): RoomFacts {
  const lastOfferedAt = offered[sig]
  return {
    sig,
    dwellMs: current?.sig === sig ? current.dwellMs : 0,
    daysSeen: Object.values(days[sig] ?? {}).filter((ms) => ms >= HABIT_DAY_MIN_MS).length,
    ...(lastOfferedAt !== undefined && { lastOfferedAt }),
  }
}

const numbersOf = (value: unknown, isValid: (number: number) => boolean = Number.isFinite) =>
  Object.fromEntries(
    Object.entries(asObject(value) ?? {}).filter(
      (entry): entry is [string, number] => typeof entry[1] === 'number' && isValid(entry[1]),
    ),
  )

/** The valid part of a stored state. */
export function storedRooms(value: unknown): RoomDwellState {
  const { current, days, offered } = asObject(value) ?? {}
  const { sig, since, dwellMs, sampledAt } = asObject(current) ?? {}
  const [name, at] = [textOr(sig, ''), numberOr(sampledAt, undefined)]
  return {
    ...(name &&
      at !== undefined && {
        current: {
          sig: name,
          sampledAt: at,
          since: numberOr(since, at),
          dwellMs: Math.max(0, numberOr(dwellMs, 0)),
        },
      }),
    days: Object.fromEntries(
      Object.entries(asObject(days) ?? {}).flatMap(([room, each]) =>
        asObject(each) ? [[room, numbersOf(each, (ms) => ms > 0)]] : [],
      ),
    ),
    offered: numbersOf(offered),
  }
}
