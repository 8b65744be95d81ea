import { asObject, numberOr } from '../../../../shared/util/json.ts'
import type { KeyValueStore } from '../../../storage/key-value-store.ts'
import { DUCK_TO, type Ducked } from './ducking.ts'
import { type HeldPlayer, heldPlayer } from './players.ts'

const KEY = 'mediaVoiceHold'
export const STRANDED_MAX_AGE_MS = 10 * 60_000

export type RecordStore = Pick<KeyValueStore, 'get' | 'set' | 'delete'>

/** Stores what the hold has changed, so that the next start can undo it after a crash. Never throws. */
export function writeHoldRecord(store: RecordStore, held: HeldPlayer[], ducked: Ducked | undefined): void {
  const positions = Object.fromEntries(held.map(({ id, position }) => [id, position]))
  const players = held.map(({ id }) => id)
  try {
    if (held.length === 0 && !ducked) store.delete(KEY)
    else store.set(KEY, { players, at: Date.now(), ...(held.length > 0 && { positions }), ...ducked })
  } catch {
    // The hold in memory still works.
  }
}

/** Reads and deletes the record of an earlier run. Returns null when there is nothing to undo. */
export function takeHoldRecord(store: RecordStore): { held: HeldPlayer[]; ducked?: Ducked } | null {
  let record: Record<string, unknown> | null
  try {
    record = asObject(store.get(KEY))
    if (record) store.delete(KEY)
  } catch {
    return null
  }
  if (!record) return null
  const ids = Array.isArray(record.players) ? record.players.filter((id) => typeof id === 'string') : []
  const priorVolume = numberOr(record.priorVolume, null)
  if (ids.length === 0 && priorVolume === null) return null
  if (Date.now() - numberOr(record.at, 0) > STRANDED_MAX_AGE_MS) {
    console.log('[jarn-media] stale stranded-media record — ignoring (user owns their player by now)')
    return null
  }
  const positions = asObject(record.positions) ?? {}
  return {
    held: ids.map((id) => heldPlayer(id, numberOr(positions[id], Number.NaN))),
    ...(priorVolume !== null && { ducked: { priorVolume, duckedTo: numberOr(record.duckedTo, DUCK_TO) } }),
  }
}
