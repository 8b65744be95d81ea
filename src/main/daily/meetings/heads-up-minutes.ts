import { DEFAULT_HEADS_UP_MINUTES, HEADS_UP_MINUTES } from '../../../shared/daily/meetings.ts'
import { oneOf } from '../../../shared/util/json.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'

const SETTING_KEY = 'calendar.headsUpMinutes'

/** How many minutes before a meeting the user is told of it; 0 when never. */
export function readHeadsUpMinutes(store: Pick<KeyValueStore, 'get'>): number {
  try {
    return oneOf(HEADS_UP_MINUTES, store.get(SETTING_KEY)) ?? DEFAULT_HEADS_UP_MINUTES
  } catch {
    return DEFAULT_HEADS_UP_MINUTES
  }
}

/** Stores one of the choices. Any other value changes nothing. */
export function writeHeadsUpMinutes(store: Pick<KeyValueStore, 'set'>, minutes: unknown): void {
  const choice = oneOf(HEADS_UP_MINUTES, minutes)
  if (choice === undefined) return
  store.set(SETTING_KEY, choice)
  console.log(`[jarn-calendar] starting-soon heads-up: ${choice === 0 ? 'off' : `${choice} min`}`)
}
