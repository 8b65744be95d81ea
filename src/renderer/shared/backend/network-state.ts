import { createListeners } from '../../../shared/util/listeners.ts'
import { EDGE_RETRY_POLICY, type EdgeFailureClass } from './edge-failure.ts'

type NetworkCondition = 'online' | 'degraded' | 'offline' | 'edge-down' | 'captive-portal'

interface NetworkConditionChange {
  from: NetworkCondition
  to: NetworkCondition
  /** What to show or say about it. */
  line: string
  at: number
}

type PaidCallCheck = { ok: true } | { ok: false; reason: 'offline' | 'edge-down'; line: string }

/** Failures without any answer that count as being offline. */
export const OFFLINE_AFTER = 3
/** Failures of the backend that count as its being down. */
export const EDGE_DOWN_AFTER = 3
/** After this long without a call, one is allowed as a probe. */
export const NETWORK_PROBE_AFTER_MS = 15_000

const CONDITION_LINES: Readonly<Record<NetworkCondition, string>> = {
  online: "I'm back online.",
  degraded: 'The connection is shaky right now.',
  offline: "I can't reach the internet right now.",
  'edge-down': "Jarn's servers aren't answering right now.",
  'captive-portal': 'This network wants you to sign in to it first. Open your browser to do that.',
}

function conditionLine(condition: NetworkCondition): string {
  return CONDITION_LINES[condition]
}

/** A page's view of the network, learned from its calls and from what the operating system says. */
export class NetworkState {
  readonly #now: () => number
  readonly #listeners = createListeners<[change: NetworkConditionChange]>('[jarn-network] the condition')
  #condition: NetworkCondition = 'online'
  #osOffline = false
  #transportFailures = 0
  #serverFailures = 0
  #lastFailureAt = 0

  constructor(now: () => number = Date.now) {
    this.#now = now
  }

  get current(): NetworkCondition {
    return this.#condition
  }

  get osReportsOffline(): boolean {
    return this.#osOffline
  }

  setOsOnline(online: boolean): void {
    this.#osOffline = !online
    if (!online) this.#move('offline')
    else if (this.#blocked) this.reportSuccess()
  }

  reportSuccess(): void {
    this.#transportFailures = 0
    this.#serverFailures = 0
    if (!this.#osOffline) this.#move('online')
  }

  reportCaptivePortal(): void {
    this.#lastFailureAt = this.#now()
    this.#transportFailures = OFFLINE_AFTER
    this.#move('captive-portal')
  }

  reportFailure(cls: EdgeFailureClass): void {
    if (!EDGE_RETRY_POLICY[cls].networkSignal) {
      // A refusal is an answer too: the network delivered it.
      if (cls !== 'aborted' && cls !== 'bad-response') this.reportSuccess()
      return
    }
    this.#lastFailureAt = this.#now()
    if (cls === 'offline') {
      this.#transportFailures += 1
      this.#worsen(this.#transportFailures >= OFFLINE_AFTER ? 'offline' : 'degraded')
    } else {
      this.#serverFailures += 1
      this.#worsen(this.#serverFailures >= EDGE_DOWN_AFTER ? 'edge-down' : 'degraded')
    }
  }

  /** Whether a paid call is likely to succeed. */
  allowsPaidCall(): PaidCallCheck {
    if (this.#osOffline) return { ok: false, reason: 'offline', line: conditionLine('offline') }
    if (!this.#blocked || this.#now() - this.#lastFailureAt >= NETWORK_PROBE_AFTER_MS) return { ok: true }
    const reason = this.#condition === 'edge-down' ? 'edge-down' : 'offline'
    return { ok: false, reason, line: conditionLine(this.#condition) }
  }

  /** Returns an unsubscribe function. */
  subscribe(listener: (change: NetworkConditionChange) => void): () => void {
    return this.#listeners.add(listener)
  }

  get #blocked(): boolean {
    return this.#condition !== 'online' && this.#condition !== 'degraded'
  }

  #worsen(to: NetworkCondition): void {
    if (to !== 'degraded' || !(this.#osOffline || this.#blocked)) this.#move(to)
  }

  #move(to: NetworkCondition): void {
    const from = this.#condition
    if (to === from) return
    this.#condition = to
    this.#listeners.emit({ from, to, line: conditionLine(to), at: this.#now() })
  }
}

/** This page's instance. */
export const networkState = new NetworkState()

/** Follows the operating system's online state. Returns an unsubscribe function. */
export function bindOsReachability(target: Window, state = networkState): () => void {
  const online = () => state.setOsOnline(true)
  const offline = () => state.setOsOnline(false)
  if (!target.navigator.onLine) offline()
  target.addEventListener('online', online)
  target.addEventListener('offline', offline)
  return () => {
    target.removeEventListener('online', online)
    target.removeEventListener('offline', offline)
  }
}
