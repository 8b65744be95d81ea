/*
 * Keeps this computer reachable for the user's phones. `connect` registers the computer, loads the
 * paired phones, mints a pairing code and then opens the channel, in that order, because the later
 * steps need the id from the first. Messages from the channel go to `onPhoneEnvelope`, and
 * presence and outages to `phones`. Each `connect` begins with `disconnect`, which raises
 * `attempt`, so work still under way for an earlier attempt finds its number outdated and stops.
 * Reading the status also drives part of this: it renews the code and looks for a sign-in.
 */
import type { Dialogs } from '../../platform/dialogs.ts'
import { type OperatingSystem, SYSTEM_LABELS } from '../../platform/operating-system.ts'
import type { Secrets } from '../../platform/secrets.ts'
import type { PhoneCompanionStatus, PhoneLink } from '../../shared/ipc/phone.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'
import { asObject, numberOr, textOr } from '../../shared/util/json.ts'
import { unrefTimer } from '../../shared/util/unref-timer.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import { createActivityLog } from './activity-log.ts'
import { createAllowPhone } from './allow-phone.ts'
import { createConnectedPhones } from './connected-phones.ts'
import { createDesktopKeys } from './desktop-keys.ts'
import { createMachineName } from './machine-name.ts'
import { createPairApi, PairApiError, type PhoneBackend } from './pair-api.ts'
import { base64 } from './peer-seal.ts'
import type { OpenPhoneChannel, PhoneChannel } from './phone-channel.ts'
import { createPhoneDevices } from './phone-devices.ts'
import type { PhoneEvent } from './phone-event.ts'
import { createPhoneMessages } from './phone-messages.ts'
import { createPhoneRights } from './phone-rights.ts'

const RETRY_MS = 30_000
const REFRESH_MS = 60_000
/** The settings page reads the status every 2 s. */
const SIGNED_OUT_RETRY_MS = 10_000
/**
 * With a read every 2 s, this leaves about seven chances to renew the code before it ends.
 */
const RENEW_CODE_BEFORE_MS = 15_000
const MAX_MACHINE_NAME = 80

const SIGNED_OUT_CODES = ['auth_required', 'reauth']

interface PhoneCompanionDeps {
  backend: PhoneBackend
  /** The switch, this computer's ids and key, and what the user decided about each phone. */
  store: KeyValueStore
  secrets: Secrets
  dialogs: Dialogs
  os: Pick<OperatingSystem, 'name' | 'run'>
  logPath: string
  openChannel: OpenPhoneChannel
  /** Acts on an event of a phone that the user let in. */
  onPhone(event: PhoneEvent): Promise<void>
}

export type PhoneCompanion = ReturnType<typeof createPhoneCompanion>

/** The link between this computer and the user's phones. */
export function createPhoneCompanion(deps: PhoneCompanionDeps) {
  const { backend, store, os } = deps
  const pairApi = createPairApi(backend)
  const desktopKeys = createDesktopKeys(deps)
  const machineName = createMachineName(os)

  /** Counts the attempts to connect. What an earlier one still awaits no longer counts. */
  let attempt = 0
  let attemptedAt = 0
  let link: PhoneLink = 'off'
  // Empty until `register` succeeds and again after `disconnect`. While it is empty, no code is
  // minted and no list is loaded.
  let desktopId = ''
  let code = { text: '', expiresAt: 0 }
  let renewingCode = false
  let channel: PhoneChannel | undefined
  // Holds the retry after a failure, or the refresh interval while the channel is open.
  let timer: NodeJS.Timeout | undefined

  const devices = createPhoneDevices({
    pairApi,
    rights: createPhoneRights(store),
    desktopId: () => desktopId,
  })
  // `channel` and `desktopId` are handed over as functions because each new connection replaces
  // them.
  const phones = createConnectedPhones({ devices, desktopKeys, store, channel: () => channel })
  const onPhoneEnvelope = createPhoneMessages({
    devices,
    phones,
    allowPhone: createAllowPhone(deps.dialogs),
    refreshDevices,
    mintCode,
    welcome: async () => ({ type: 'pair.ack', machineName: await machineName(), os: SYSTEM_LABELS[os.name] }),
    audit: createActivityLog(deps.logPath),
    onPhone: deps.onPhone,
  })

  function isEnabled(): boolean {
    try {
      return store.get('enabled') === true
    } catch {
      // The store's file can't be read now, and with it who is allowed.
      return false
    }
  }

  // A new list can show a connected phone as revoked or with another key, so the connections are
  // checked right after it. If loading fails, list and connections stay as they are.
  async function refreshDevices(): Promise<void> {
    await devices.refreshDevices()
    phones.dropDisallowed()
  }

  async function mintCode(): Promise<void> {
    if (!desktopId) return
    const mine = attempt
    const reply = await pairApi({ action: 'code.create', desktopId })
    if (mine !== attempt) return
    // The service gives a duration, so only this computer's clock matters. A reply at 1_000_000
    // with `lastsMs` 600_000 ends at 1_600_000, and is due for renewal once 1_585_000 has passed.
    // Without `lastsMs` the code counts as expired at once.
    code = { text: textOr(reply.code, ''), expiresAt: Date.now() + numberOr(reply.lastsMs, 0) }
  }

  async function register(): Promise<void> {
    const mine = attempt
    // One id is kept for each service address, so a change of backend does not overwrite the id
    // from another.
    const known = asObject(store.get('desktops')) ?? {}
    const stored = textOr(known[backend.supabaseUrl], null)
    const reply = await pairApi({
      action: 'desktop.register',
      desktopId: stored || null,
      name: cutCharsSafe(await machineName(), MAX_MACHINE_NAME),
      publicKey: base64(desktopKeys().publicKey),
    })
    const id = String(reply.desktopId || '')
    // `connect` catches this like any other failure, shows `error` and tries again later.
    if (!id) throw new Error('The pairing service gave this computer no id.')
    // Another account may have signed in meanwhile.
    if (mine !== attempt) return
    desktopId = id
    if (id !== stored) store.set('desktops', { ...known, [backend.supabaseUrl]: id })
  }

  // Leaves `link` and the list of phones alone. The timer is cleared last, so that a retry set by
  // `onState` during `close` is cleared with it.
  function disconnect(): void {
    attempt += 1
    channel?.close()
    channel = undefined
    phones.clear()
    desktopId = ''
    code = { text: '', expiresAt: 0 }
    clearTimeout(timer)
  }

  function retryLater(state: PhoneLink): void {
    link = state
    clearTimeout(timer)
    timer = setTimeout(() => void connect(), RETRY_MS)
    unrefTimer(timer)
  }

  /** Never rejects: a failed attempt is repeated later. */
  async function connect(): Promise<void> {
    disconnect()
    // Has to be read after `disconnect`, which has just raised the number.
    const mine = attempt
    attemptedAt = Date.now()
    link = isEnabled() ? 'connecting' : 'off'
    // No timer is running at this point, so nothing calls the service until `connect` is called
    // again.
    if (link === 'off') return
    try {
      await register()
      if (mine !== attempt) return
      await refreshDevices()
      await mintCode()
    } catch (error) {
      // The failure of an outdated attempt must not set a retry or change the link of the newer
      // one.
      if (mine !== attempt) return
      const signedOut = error instanceof PairApiError && SIGNED_OUT_CODES.includes(error.code)
      return retryLater(signedOut ? 'signed-out' : 'error')
    }
    if (mine === attempt) openChannel()
  }

  function openChannel(): void {
    // A failed refresh is ignored, since the next one follows a minute later.
    timer = setInterval(() => void refreshDevices().catch(() => {}), REFRESH_MS)
    unrefTimer(timer)
    channel = deps.openChannel(`companion:${desktopId}`, {
      onMessage: (message) => void onPhoneEnvelope(message).catch(() => {}),
      onState(state) {
        if (state === 'ready') phones.channelJoined()
        else phones.channelLost()
        // A closed channel needs a whole new connection. In any other state it is kept, and may
        // still become ready by itself.
        if (state === 'closed') retryLater('error')
        else link = state
      },
      onPresence: phones.notePresence,
    })
  }

  // Starts nothing, so the methods that change something can return it without setting off a
  // renewal or a retry.
  function readStatus(): PhoneCompanionStatus {
    const enabled = isEnabled()
    const hasCode = enabled && link !== 'signed-out' && code.expiresAt > Date.now()
    return {
      enabled,
      code: hasCode ? code.text : '',
      codeExpiresAt: hasCode ? code.expiresAt : 0,
      link: enabled ? link : 'off',
      connected: phones.name(),
      phones: devices
        .all()
        .filter(({ revoked }) => !revoked)
        .map(({ revoked: _, publicKey: __, ...phone }) => phone),
    }
  }

  function renewCode(): void {
    // With 15_000 ms left the code stays, with 14_999 it is renewed. The flag keeps the next reads
    // from minting a second code meanwhile, and is reset after a failure too.
    if (renewingCode || code.expiresAt - Date.now() >= RENEW_CODE_BEFORE_MS) return
    renewingCode = true
    void mintCode()
      .catch(() => {})
      .finally(() => {
        renewingCode = false
      })
  }

  function retrySignedOut(): void {
    // `connect` sets `attemptedAt` at once, so frequent reads start an attempt every 10 s at most.
    if (Date.now() - attemptedAt >= SIGNED_OUT_RETRY_MS) void connect()
  }

  return {
    connect,
    /** Sends an event to every connected phone. */
    emit: phones.emit,
    /** The name of the connected phone, or null. */
    connectedName: phones.name,

    /** Reading it also keeps the code fresh, and notices a sign-in. */
    phoneCompanionStatus(): PhoneCompanionStatus {
      const status = readStatus()
      if (status.link === 'ready') renewCode()
      if (status.link === 'signed-out') retrySignedOut()
      return status
    },
    setPhoneCompanionEnabled(on: boolean): PhoneCompanionStatus {
      store.set('enabled', on)
      // Runs up to its first wait before it returns, so the status below already says `connecting`
      // or `off`.
      void connect()
      return readStatus()
    },
    /** Phones that are paired already stay paired. */
    async newPhoneCompanionCode(): Promise<PhoneCompanionStatus> {
      // A failure reaches the caller here, while the renewal in the background swallows it.
      await mintCode()
      return readStatus()
    },
    removePhone(id: string): PhoneCompanionStatus {
      if (devices.get(id)) {
        // The phone is told first, while it is still connected and its key is still at hand.
        phones.sendTo(id, { type: 'pair.reject', reason: 'This phone was removed on the computer.' })
        phones.dropPhone(id)
        devices.remove(id)
      }
      return readStatus()
    },

    /** The phones belong to the account, so a change of it always closes the channel. */
    accountChanged(signedIn: boolean): void {
      devices.clear()
      phones.forgetSent()
      if (signedIn) return void connect()
      disconnect()
      // With the switch on, an attempt every 30 s notices a later sign-in even if nobody reads the
      // status.
      if (isEnabled()) retryLater('signed-out')
    },
    stop(): void {
      // Has to come before `disconnect`, which closes the channel and forgets the connected
      // phones.
      void phones.emit({ type: 'pair.bye' })
      disconnect()
    },
  }
}
