/*
 * Takes the access that an ask lacks from its present state to granted. `allow` reads the state
 * first: a granted source is announced at once, an undecided one raises the macOS prompt, and any
 * other state opens System Settings and starts a watch that outlives the call. Whichever way
 * succeeds ends in `#granted`, which stops the watch and sends the event. The map of watches is
 * the shared state and holds at most one watch for a source; `dispose` ends those still running.
 */
import type { LocalAccessResult, LocalAccessSource } from '../../../../shared/connectors/local-access.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import {
  ACCESS,
  type AccessStateDeps,
  isLocalAccessSource,
  localAccessState,
  type PrivacySource,
} from './access-state.ts'

/**
 * With a check every 2 seconds, ten minutes make about 300 checks before a watch lapses.
 */
const ACCESS_WATCH_FOR_MS = 10 * 60_000
const ACCESS_WATCH_EVERY_MS = 2000

export interface LocalAccessDeps extends AccessStateDeps {
  /** Tells the user, until the request settles, that the system asks for access. */
  watchPrompt<Reply>(name: string, request: Promise<Reply>): Promise<Reply>
  /** Returns whether the page of System Settings opened. */
  openSettings(address: string): Promise<boolean>
  setMessagesRead(on: boolean): Promise<{ enabled: boolean }>
  /** Announces that the ask can go on. */
  send(event: { source: LocalAccessSource }): void
  /** Calls back whenever the user returns to Jarn. */
  onAppActive(callback: () => void): () => void
}

const log = (line: string) => console.log(`[jarn-local-access] ${line}`)

/** Gets the access that an ask waits for, and announces it once the user has given it. */
export class LocalAccess {
  readonly #deps: LocalAccessDeps
  /** The function that ends each watch. */
  readonly #watches = new Map<LocalAccessSource, () => void>()

  constructor(deps: LocalAccessDeps) {
    this.#deps = deps
  }

  /** Never rejects. */
  async allow(source: unknown): Promise<LocalAccessResult> {
    if (!isLocalAccessSource(source))
      return { ok: false, state: 'unknown', error: 'That request already closed. Ask me again.' }
    // This one is switched on through `setMessagesRead`, so it skips the state check, the prompt
    // and the Settings pane below.
    if (source === 'messages_read') return this.#turnOnMessages()
    let state = await localAccessState(this.#deps, source)
    if (state === 'granted') return this.#granted(source)
    // macOS prompts only while the user hasn't decided, so an earlier refusal has to be undone in
    // System Settings.
    if (state !== 'not-determined') return this.#openSettings(source, state)

    log(`${source} never decided; raising the macOS prompt`)
    const { name, requestAs } = ACCESS[source]
    const { helper, watchPrompt } = this.#deps
    // The reply and a failure are both ignored, because the state read next decides the result.
    await watchPrompt(name, helper('request', { source: requestAs })).catch(() => {})
    state = await localAccessState(this.#deps, source)
    log(`${source} prompt answered: ${state}`)
    return state === 'granted'
      ? this.#granted(source)
      : { ok: false, state, error: `${name} access stayed off.` }
  }

  /** Waits for the switch in System Settings. */
  watch(source: PrivacySource): void {
    // Asking again restarts the ten minutes instead of adding a second timer and listener.
    this.stopWatch(source)
    const startedAt = Date.now()
    let isChecking = false
    const check = async () => {
      // The timer and a return to Jarn can both fire while a state read is pending. The later
      // check is dropped, not queued.
      if (isChecking) return
      isChecking = true
      if (Date.now() - startedAt > ACCESS_WATCH_FOR_MS) {
        log(`${source} watch lapsed`)
        this.stopWatch(source)
      } else {
        const state = await localAccessState(this.#deps, source)
        // The watch may have been stopped or replaced during the read. Comparing `stop` keeps an
        // old watch from announcing the access or ending its successor.
        if (state === 'granted' && this.#watches.get(source) === stop) this.#granted(source)
      }
      isChecking = false
    }
    const timer = setInterval(() => void check(), ACCESS_WATCH_EVERY_MS)
    unrefTimer(timer)
    const stopListening = this.#deps.onAppActive(() => void check())
    const stop = () => {
      clearInterval(timer)
      stopListening()
    }
    this.#watches.set(source, stop)
  }

  stopWatch(source: LocalAccessSource): void {
    this.#watches.get(source)?.()
    this.#watches.delete(source)
  }

  watching(source: LocalAccessSource): boolean {
    return this.#watches.has(source)
  }

  dispose(): void {
    for (const source of [...this.#watches.keys()]) this.stopWatch(source)
  }

  async #turnOnMessages(): Promise<LocalAccessResult> {
    const choice = await this.#deps.setMessagesRead(true).catch(() => ({ enabled: false }))
    return choice.enabled
      ? this.#granted('messages_read')
      : { ok: false, state: 'not-determined', error: 'Jarn could not turn that on. Try again.' }
  }

  async #openSettings(source: PrivacySource, state: LocalAccessResult['state']): Promise<LocalAccessResult> {
    // A rejection counts as not opened, and then no watch starts, since the user has no switch in
    // front of them.
    const hasOpened = await this.#deps.openSettings(ACCESS[source].pane).catch(() => false)
    if (!hasOpened) return { ok: false, state, error: 'Jarn could not open System Settings.' }
    log(`${source} ${state}; opened its Settings pane and watching for the switch`)
    this.watch(source)
    return { ok: true, state, openedSettings: true }
  }

  #granted(source: LocalAccessSource): LocalAccessResult {
    // Stopping before sending keeps a later tick from announcing the same access again. Without a
    // watch this does nothing.
    this.stopWatch(source)
    log(`${source} access on; resuming the parked ask`)
    try {
      this.#deps.send({ source })
    } catch {
      // The character page is gone, and the ask with it.
    }
    return { ok: true, state: 'granted' }
  }
}
