import type { Platform } from '../../../platform/platform.ts'
import type { Apps } from '../../desktop/apps/install.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Memory } from '../../memory/install.ts'
import type { Storage } from '../../storage/install.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { factsFor, foldSample, type RoomFacts, roomSignature, storedRooms } from './dwell.ts'

const FIRST_SAMPLE_DELAY_MS = 2 * 60_000
const SAMPLE_INTERVAL_MS = 5 * 60_000
const ROOM_LOG_MIN_MS = 10 * 60_000

const KEYS = ['current', 'days', 'offered'] as const

const minutesOf = (ms: number): number => Math.round(ms / 60_000)

interface RoomsDeps {
  platform: Pick<Platform, 'os' | 'power'>
  lifecycle: Pick<Lifecycle, 'keep' | 'onStart' | 'onCleanUp'>
  storage: Pick<Storage, 'openStore'>
  apps: Pick<Apps, 'runningAppsDetailed' | 'isJarnApp'>
  memory: Pick<Memory, 'isEnabled'>
}

/** Samples which applications are open together, and for how long. */
export function installRooms({ platform, lifecycle, storage, apps, memory }: RoomsDeps) {
  const { os, power } = platform
  const forget = () => {
    for (const key of KEYS) store.delete(key)
  }
  const store = storage.openStore(lifecycle.keep('rooms', { memory: forget }))
  const read = () => storedRooms(Object.fromEntries(KEYS.map((key) => [key, store.get(key)])))

  async function sample(): Promise<void> {
    // Applications that stay open while the user is away are no habit.
    if (
      !memory.isEnabled() ||
      !axControlAllowed() ||
      power.isLocked() ||
      power.idleSeconds() * 1000 >= SAMPLE_INTERVAL_MS
    )
      return
    const open = (await apps.runningAppsDetailed()).filter(
      ({ name, bundle = '' }) => !apps.isJarnApp(name, bundle),
    )
    const before = read()
    const state = foldSample(
      before,
      roomSignature(open.map(({ name }) => name)),
      Date.now(),
      SAMPLE_INTERVAL_MS,
    )
    if (state === before) return
    const left = before.current
    if (left && left.sig !== state.current?.sig && left.dwellMs >= ROOM_LOG_MIN_MS) {
      const count = state.current?.sig.split('|').length
      const rooms = Object.keys(state.days).length
      console.log(
        `[jarn-room] room changed: apps=${count} (previous held ${minutesOf(left.dwellMs)} min) rooms=${rooms}`,
      )
    }
    for (const [key, value] of Object.entries(state)) store.set(key, value)
  }
  const tick = () => void sample().catch((error) => console.warn('[jarn-room] no sample:', error))

  lifecycle.onStart('rooms', () => {
    if (os.name !== 'darwin') return
    const { current, days } = read()
    const dwell = current ? ` current dwell=${minutesOf(current.dwellMs)} min` : ''
    console.log(
      `[jarn-room] sampler on: every ${minutesOf(SAMPLE_INTERVAL_MS)} min, rooms remembered=${Object.keys(days).length}${dwell}`,
    )
    let timer = setTimeout(() => {
      tick()
      timer = setInterval(tick, SAMPLE_INTERVAL_MS).unref()
    }, FIRST_SAMPLE_DELAY_MS).unref()
    lifecycle.onCleanUp('will-quit', 'rooms', () => clearTimeout(timer))
  })

  return {
    /** What is known of the set of applications that is open now. */
    currentRoom(): RoomFacts | null {
      const state = read()
      return state.current ? factsFor(state, state.current.sig) : null
    },
  }
}
