import { randomUUID } from 'node:crypto'
import type { SystemName } from '../../../platform/operating-system.ts'
import type { EventProperties } from '../../../shared/analytics/events.ts'
import type { AnalyticsEvent } from '../../../shared/backend/protocol/telemetry.ts'
import type { DesktopConfig } from '../../config/configuration.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { realTimers, type Timers } from '../../storage/retry-timer.ts'
import type { SealedKeyValueStore } from '../../storage/sealed-key-value-store.ts'
import { createDelivery, type Delivery } from './delivery.ts'
import { scrub } from './properties.ts'

export type AnalyticsStorage = Pick<SealedKeyValueStore, 'get' | 'set' | 'remove'>

export interface AnalyticsOptions {
  /** An empty key leaves analytics off. */
  config: Pick<DesktopConfig, 'posthogKey' | 'posthogHost'>
  storage: AnalyticsStorage
  /** Holds unsent events between runs. Separate from the settings, which are small and written often. */
  unsentStore: KeyValueStore
  version: string
  packaged: boolean
  osName: SystemName
  timers?: Timers
}

/** The identity state that is attached to events. */
export interface AnalyticsState {
  /** The install's anonymous id. */
  deviceId: string
  /** The account that last was identified, in this run or an earlier one. */
  identityOwner: string | null
  /** The accounts of this install, newest last. */
  knownUserIds: string[]
  /** Person properties that were set before the user was identified. */
  deferred: { set: EventProperties; setOnce: EventProperties }
  /** What the user typed as their name. */
  profileName: string
  /** Whether each permission was granted when it was last looked at. */
  permissionsSeen: Record<string, boolean>
  /** The campaign that first led here; empty when none did. */
  firstTouch: Record<string, string>
  /** The id by which the web site knows the visitor, until it is joined to an account. */
  webDistinctId: string | null
  webDistinctIdOwner: string | null
  mergedWebId: string | null
  mergedWebIdOwner: string | null
}

/** One configuration of analytics. Pending work is dropped when the client has been replaced. */
export interface AnalyticsClient extends AnalyticsState {
  on: boolean
  storage: AnalyticsStorage
  unsentStore: KeyValueStore
  timers: Timers
  delivery: Delivery
  /** These go with every event. */
  superProps: EventProperties
  /** The account that was identified in this run. */
  userId: string | null
  /** The properties last sent to the account's profile. */
  lastProfile: EventProperties
  /** Whether the account itself came with a full name. */
  ssoName: boolean
  mergingWebId: string | null
  onceFiredThisRun: Set<string>
  /** Calls queued until the stored state is loaded; absent afterwards. */
  waiting?: ((client: AnalyticsClient) => void)[]
}

export const ANALYTICS_KEYS = {
  deviceId: 'jarn_distinct_id',
  identityOwner: 'jarn_identity_owner',
  knownUserIds: 'jarn_known_user_ids',
  deferred: 'jarn_deferred_person',
  profileName: 'jarn_profile_name',
  permissionsSeen: 'jarn_permissions_seen',
  firstTouch: 'jarn_first_touch',
  webDistinctId: 'jarn_web_distinct_id',
  webDistinctIdOwner: 'jarn_web_distinct_id_owner',
  mergedWebId: 'jarn_web_distinct_id_merged',
  mergedWebIdOwner: 'jarn_web_distinct_id_merged_owner',
} as const satisfies Record<keyof AnalyticsState, string>

const UNSENT_KEY = 'events'

let current: AnalyticsClient | undefined
const early: (() => void)[] = []

export const currentClient = () => current

/** Runs the call now, or once analytics is configured. */
export function onceConfigured(call: () => void): void {
  if (current) attempt(call)
  else early.push(call)
}

/** Runs the work in call order once the stored state is loaded. Does nothing while analytics is off. */
export function withAnalytics(work: (client: AnalyticsClient) => void): void {
  if (!current?.on) return
  const client = current
  if (client.waiting) client.waiting.push(work)
  else attempt(() => work(client))
}

/** Analytics errors never reach the caller. */
export function attempt(work: () => void): void {
  try {
    work()
  } catch (error) {
    console.warn('[jarn-analytics] a call failed:', error)
  }
}

/** Updates and persists the state. If storing fails, the change still applies to this run. */
export function remember(client: AnalyticsClient, change: Partial<AnalyticsState>): void {
  Object.assign(client, change)
  for (const [field, value] of Object.entries(change)) {
    const key = ANALYTICS_KEYS[field as keyof AnalyticsState]
    const stored =
      value === null || value === '' ? client.storage.remove(key) : client.storage.set(key, value)
    stored.catch(() => {})
  }
}

const NOTHING_KNOWN: AnalyticsState = {
  deviceId: '',
  identityOwner: null,
  knownUserIds: [],
  deferred: { set: {}, setOnce: {} },
  profileName: '',
  permissionsSeen: {},
  firstTouch: {},
  webDistinctId: null,
  webDistinctIdOwner: null,
  mergedWebId: null,
  mergedWebIdOwner: null,
}

async function readState(storage: AnalyticsStorage): Promise<AnalyticsState> {
  const read = Object.entries(NOTHING_KNOWN).map(async ([field, initial]) => {
    const stored = await storage.get(ANALYTICS_KEYS[field as keyof AnalyticsState]).catch(() => undefined)
    const fits = typeof stored === typeof (initial ?? '') && Array.isArray(stored) === Array.isArray(initial)
    return [field, fits ? stored : structuredClone(initial)] as const
  })
  return Object.fromEntries(await Promise.all(read)) as unknown as AnalyticsState
}

/** Replaces the current client and runs the calls that were waiting for one. */
export async function openClient(options: AnalyticsOptions): Promise<void> {
  const { config, storage, unsentStore, version, packaged, osName, timers = realTimers } = options
  const environment = packaged ? 'production' : 'development'
  current?.delivery.stop()
  const client: AnalyticsClient = {
    ...structuredClone(NOTHING_KNOWN),
    on: config.posthogKey !== '' && config.posthogHost !== '',
    storage,
    unsentStore,
    timers,
    delivery: createDelivery({
      token: config.posthogKey,
      apiHost: config.posthogHost.replace(/\/$/, ''),
      environment,
      timers,
    }),
    superProps: { app_version: version, environment, platform: osName },
    userId: null,
    lastProfile: {},
    ssoName: false,
    mergingWebId: null,
    onceFiredThisRun: new Set(),
    waiting: [],
  }
  current = client
  for (const call of early.splice(0)) attempt(call)
  if (!client.on) return

  Object.assign(client, await readState(storage))
  Object.assign(client.superProps, scrub(client.firstTouch))
  if (client.deviceId === '') {
    const now = new Date().toISOString()
    const setOnce = { first_seen: now, desktop_first_seen: now, first_app_version: version }
    remember(client, { deviceId: randomUUID(), deferred: { set: {}, setOnce } })
  }
  attempt(() => {
    const unsent = unsentStore.get(UNSENT_KEY)
    if (Array.isArray(unsent)) client.delivery.resume(unsent as AnalyticsEvent[])
  })

  const calls = client.waiting ?? []
  client.waiting = undefined
  for (const call of calls) attempt(() => call(client))
}

/** Stores the undelivered events for the next run. */
export function keepUnsentEvents(): void {
  withAnalytics(({ delivery, unsentStore }) => {
    const held = delivery.held()
    if (held.length > 0) unsentStore.set(UNSENT_KEY, held)
    else unsentStore.delete(UNSENT_KEY)
  })
}
