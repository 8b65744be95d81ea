import { DEFAULT_HEADS_UP_MINUTES, HEADS_UP_MINUTES } from '../../../shared/daily/meetings.ts'
import { oneOf } from '../../../shared/util/json.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'

const SETTING_KEY = 'calendar.headsUpMinutes'

/** How many minutes before a meeting the user is told of it; 0 when never. */
export function readHeadsUpMinutes(store: Pick<KeyValueStore, 'get'>): number {
  try {
    return oneOf(HEADS_UP_MINUTES, store.get(SETTING_KEY) as number) ?? DEFAULT_HEADS_UP_MINUTES
  } catch {
    return DEFAULT_HEADS_UP_MINUTES
  }
}

/** Stores one of the choices, and returns what is in force. */
export function writeHeadsUpMinutes(store: Pick<KeyValueStore, 'get' | 'set'>, minutes: unknown): number {
  const choice = oneOf(HEADS_UP_MINUTES, minutes as number)
  if (choice === undefined) return readHeadsUpMinutes(store)
  store.set(SETTING_KEY, choice)
  console.log(`[jarn-calendar] starting-soon heads-up: ${choice === 0 ? 'off' : `${choice} min`}`)
  return choice
}
