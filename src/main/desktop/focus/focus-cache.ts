import type { SystemName } from '../../../platform/operating-system.ts'
import { isUsableOwner, type WindowOwner } from './focus-owner.ts'
import type { FocusReads } from './focus-state.ts'
import {
  FOCUS_CACHE_INPUT_SETTLE_MS,
  type FrontStore,
  type PerceptionFront,
  readStore,
} from './front-store.ts'
import type { AppRef } from './same-app.ts'

/** A window may also come to the front by itself, which the store doesn't report. */
const FOCUS_CACHE_MAX_AGE_MS = 1000
/** The decisions of one focus read share one sample of the store. */
const FOCUS_CACHE_STORE_SAMPLE_MS = 20
const MAX_KNOWN_APPS = 64

/** Only on a Mac is the focus read before each input. */
export const focusCacheEnabled = (system: SystemName): boolean => system === 'darwin'

const blankStats = () => ({
  frontHits: 0,
  frontSpawns: 0,
  ownerHits: 0,
  ownerSpawns: 0,
  /** Why the system had to be asked. */
  misses: {
    disabled: 0,
    'no-store': 0,
    'no-input-echo': 0,
    'user-input': 0,
    'unknown-app': 0,
    cold: 0,
    action: 0,
    'front-changed': 0,
    aged: 0,
  },
})

type FocusCacheStats = ReturnType<typeof blankStats>
type FocusMiss = keyof FocusCacheStats['misses']

/** Reads through the helper daemon. */
export interface DaemonFocusReads {
  /** Null when it has no answer. */
  frontmost(): Promise<AppRef | null>
  /** Undefined means no answer; null means no window. */
  windowOwner(front: AppRef): Promise<WindowOwner | null | undefined>
}

interface FocusCacheDeps {
  enabled(): boolean
  store: FrontStore
  daemonReads?: DaemonFocusReads
  now?(): number
  maxAgeMs?: number
  sampleMs?: number
  inputSettleMs?: number
}

/**
 * Saves focus reads from querying the system. It answers from the store once the system has confirmed it,
 * until user input, an action of Jarn's or a hand-off may have changed the front.
 */
export class FocusCache {
  readonly maxAge: number
  readonly sampleMs: number
  readonly inputSettleMs: number
  readonly #deps: FocusCacheDeps
  readonly #now: () => number
  #stats = blankStats()
  /** Bundle ids by process and name, the latest learned last. */
  readonly #known = new Map<string, string>()
  #entry:
    | { identity: AppRef; owner: WindowOwner; at: number; lastInputAt: number; actions: number }
    | undefined
  #sample: { at: number; front: PerceptionFront | null } | undefined
  #actions = 0
  /** Why the store isn't trusted. */
  #frontDirty: FocusMiss | undefined = 'cold'
  /** The store's last input when the system confirmed it. */
  #syncedInputAt = -1
  #seenInputAt = -1
  /** When a new input was noticed, by this cache's clock. */
  #inputAt: number | undefined
  #lastFrontMiss: FocusMiss | undefined

  constructor(deps: FocusCacheDeps) {
    this.#deps = deps
    this.#now = deps.now ?? Date.now
    this.maxAge = deps.maxAgeMs ?? FOCUS_CACHE_MAX_AGE_MS
    this.sampleMs = deps.sampleMs ?? FOCUS_CACHE_STORE_SAMPLE_MS
    this.inputSettleMs = deps.inputSettleMs ?? FOCUS_CACHE_INPUT_SETTLE_MS
  }

  /** Wraps the two reads so that they are served from the cache when that is safe. */
  read(real: FocusReads): FocusReads {
    this.#sample = undefined
    return {
      frontmost: () => this.#frontmost(real),
      windowOwner: (front) => this.#windowOwner(real, front),
    }
  }

  /** Call after Jarn has acted, because a window may be about to come forward. */
  noteAction(): void {
    this.#actions++
    this.#entry = undefined
    this.#sample = undefined
    this.#frontDirty = 'action'
  }

  invalidate(): void {
    this.#entry = undefined
    this.#sample = undefined
    this.#markCold()
  }

  /** Also forgets what was learned and counted. */
  reset(): void {
    this.invalidate()
    this.#known.clear()
    this.#actions = 0
    this.#stats = blankStats()
  }

  stats(): FocusCacheStats {
    return structuredClone(this.#stats)
  }

  /** Whether a person's last input may still move the front. */
  recentInput(): boolean {
    return this.#inputAt !== undefined && this.#now() - this.#inputAt < this.inputSettleMs
  }

  async #frontmost(real: FocusReads): Promise<AppRef> {
    this.#lastFrontMiss = undefined
    const known = this.#frontFromStore()
    if (known) {
      this.#stats.frontHits++
      return known
    }
    const before = this.#storeFront()
    this.#stats.frontSpawns++
    const actions = this.#actions
    const served =
      this.#lastFrontMiss === 'no-input-echo'
        ? await this.#deps.daemonReads?.frontmost().catch(() => null)
        : null
    const front = served ?? (await real.frontmost())
    if (this.#deps.enabled()) this.#resync(front, before, actions)
    return front
  }

  async #windowOwner(real: FocusReads, front: AppRef): Promise<WindowOwner | null> {
    const before = this.#storeFront()
    const known = this.#ownerFromCache(front, before)
    if (known) {
      this.#stats.ownerHits++
      return { ...known }
    }
    this.#stats.ownerSpawns++
    const actions = this.#actions
    const served =
      before && !before.inputAvailable
        ? await this.#deps.daemonReads?.windowOwner(front).catch(() => undefined)
        : undefined
    const owner = served === undefined ? await real.windowOwner(front) : served
    this.#remember(front, owner, before, actions)
    return owner
  }

  #miss(reason: FocusMiss): null {
    this.#stats.misses[reason]++
    return null
  }

  #missFront(reason: FocusMiss): null {
    this.#lastFrontMiss = reason
    return this.#miss(reason)
  }

  #markCold(): void {
    this.#frontDirty = 'cold'
    this.#syncedInputAt = -1
  }

  /** What the store says now; null while the cache is off. */
  #storeFront(): PerceptionFront | null {
    if (!this.#deps.enabled()) return null
    const now = this.#now()
    if (this.#sample && now - this.#sample.at <= this.sampleMs) return this.#sample.front
    const front = readStore(this.#deps.store)
    if (front?.inputAvailable && front.lastInputAt !== this.#seenInputAt) {
      // The time of the first input is unknown.
      if (this.#seenInputAt !== -1) {
        this.#inputAt = now
        this.#frontDirty = 'user-input'
      }
      this.#seenInputAt = front.lastInputAt
    }
    this.#sample = { at: now, front }
    return front
  }

  #frontFromStore(): AppRef | null {
    if (!this.#deps.enabled()) return this.#missFront('disabled')
    const front = this.#storeFront()
    if (!front) return this.#missFront('no-store')
    if (!front.inputAvailable) return this.#missFront('no-input-echo')
    if (this.#frontDirty) return this.#missFront(this.#frontDirty)
    if (front.lastInputAt !== this.#syncedInputAt) {
      this.#frontDirty = 'user-input'
      return this.#missFront('user-input')
    }
    // Only a learned bundle may be empty.
    const bundle = this.#known.get(keyOf(front.pid, front.app)) ?? (front.bundle || undefined)
    return bundle === undefined ? this.#missFront('unknown-app') : { name: front.app, bundle }
  }

  /** Trusts the store again when it agrees with the system and nothing happened in between. */
  #resync(front: AppRef, before: PerceptionFront | null, actions: number): void {
    this.#sample = undefined
    if (this.#actions !== actions) return
    const after = this.#storeFront()
    const agrees =
      before && after?.inputAvailable && after.lastInputAt === before.lastInputAt && after.app === front.name
    if (agrees && !this.recentInput()) {
      this.#syncedInputAt = after.lastInputAt
      this.#frontDirty = undefined
    } else this.#markCold()
  }

  #ownerFromCache(front: AppRef, store: PerceptionFront | null): WindowOwner | null {
    const entry = this.#entry
    if (!this.#deps.enabled()) return this.#miss('disabled')
    if (!store) return this.#miss('no-store')
    if (!store.inputAvailable) return this.#miss('no-input-echo')
    if (this.recentInput()) return this.#miss('user-input')
    if (!entry) return this.#miss('cold')
    if (entry.actions !== this.#actions) return this.#miss('action')
    const { identity, owner } = entry
    if (owner.pid !== store.pid || identity.name !== front.name || identity.bundle !== front.bundle)
      return this.#miss('front-changed')
    if (entry.lastInputAt !== store.lastInputAt) return this.#miss('user-input')
    return this.#now() - entry.at > this.maxAge ? this.#miss('aged') : owner
  }

  #remember(front: AppRef, owner: WindowOwner | null, before: PerceptionFront | null, actions: number): void {
    this.#entry = undefined
    if (!isUsableOwner(owner)) return
    this.#learn(owner.pid, front)
    if (!this.#deps.enabled() || this.#actions !== actions) return
    this.#sample = undefined
    const after = this.#storeFront()
    if (after?.pid !== owner.pid || !after.inputAvailable || this.recentInput()) return
    if (before && before.lastInputAt !== after.lastInputAt) return
    const { lastInputAt } = after
    this.#entry = { identity: { ...front }, owner: { ...owner }, at: this.#now(), lastInputAt, actions }
  }

  #learn(pid: number, { name, bundle }: AppRef): void {
    if (!name) return
    const key = keyOf(pid, name)
    this.#known.delete(key)
    const [oldest] = this.#known.keys()
    if (oldest !== undefined && this.#known.size >= MAX_KNOWN_APPS) this.#known.delete(oldest)
    this.#known.set(key, bundle)
  }
}

const keyOf = (pid: number, name: string) => `${pid}\0${name}`
