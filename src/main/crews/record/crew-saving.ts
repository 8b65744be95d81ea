import { attempt } from '../../../shared/util/attempt.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { writeFileAtomicSync } from '../../storage/atomic-files.ts'
import { durableKey } from './crew-record.ts'
import type { LiveCrew } from './live-crew.ts'

const CREW_PERSIST_DEBOUNCE_MS = 1000
const CREW_PERSIST_MAX_WAIT_MS = 5000
const PUBLISH_MS = 200

interface Unsaved {
  timer?: NodeJS.Timeout
  /** When the first change came that the file lacks. */
  since?: number
  /** What the file holds of the fields that a restart needs. */
  key?: string
}

interface SavingDeps {
  /** Sends all crews to the pages. */
  publish(): void
  onPersist?(crewId: string): void
}

export type CrewSaving = ReturnType<typeof createCrewSaving>

/** Stores the crews: what a restart must find at once, and progress after a moment. */
export function createCrewSaving({ publish, onPersist }: SavingDeps) {
  const states = new WeakMap<LiveCrew, Unsaved>()
  let publishing: NodeJS.Timeout | undefined

  function publishNow(): void {
    clearTimeout(publishing)
    publishing = undefined
    publish()
  }

  /** Several workers make progress many times a second. */
  function publishSoon(): void {
    if (publishing) return
    publishing = setTimeout(publishNow, PUBLISH_MS)
    unrefTimer(publishing)
  }

  const stateOf = (live: LiveCrew): Unsaved => {
    const state = states.get(live) ?? {}
    states.set(live, state)
    return state
  }

  function write(live: LiveCrew, flush: boolean): void {
    const state = stateOf(live)
    clearTimeout(state.timer)
    delete state.timer
    delete state.since
    writeFileAtomicSync(live.paths.crewJson, JSON.stringify(live.record), { flush })
    state.key = durableKey(live.record)
  }

  /** A failure is only logged: the next change writes the whole record again. */
  function persist(live: LiveCrew): void {
    try {
      write(live, false)
    } catch (error) {
      console.warn('[jarn-crew] crew record not saved:', messageOf(error))
    }
    attempt(() => onPersist?.(live.record.run.id))
  }

  function persistSoon(live: LiveCrew): void {
    const state = stateOf(live)
    state.since ??= Date.now()
    clearTimeout(state.timer)
    const wait = Math.min(CREW_PERSIST_DEBOUNCE_MS, state.since + CREW_PERSIST_MAX_WAIT_MS - Date.now())
    state.timer = setTimeout(() => persist(live), Math.max(0, wait))
    unrefTimer(state.timer)
  }

  return {
    persist,

    /** Call it after every change of a crew. */
    changed(live: LiveCrew): void {
      live.record.run.updatedAt = new Date().toISOString()
      if (durableKey(live.record) === stateOf(live).key) {
        persistSoon(live)
        publishSoon()
      } else {
        persist(live)
        publishNow()
      }
    },

    /**
     * Stores what is about to be done to the user's project. Returns false when that fails, and the project must then be
     * left alone.
     */
    persistIntent(live: LiveCrew): boolean {
      try {
        write(live, true)
        return true
      } catch (error) {
        console.warn(
          '[jarn-crew] the intent of a project write could not be saved; nothing is written:',
          messageOf(error),
        )
        return false
      }
    },

    /** Writes a change that still waits. */
    flush(live: LiveCrew): void {
      if (stateOf(live).timer) persist(live)
    },
  }
}
