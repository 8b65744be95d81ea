import type nacl from 'tweetnacl'
import { asObject } from '../../shared/util/json.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import { isLogged } from './activity-log.ts'
import { PeerSeal } from './peer-seal.ts'
import type { PhoneChannel } from './phone-channel.ts'
import type { PhoneDevice, PhoneDevices } from './phone-devices.ts'
import type { PhoneEnvelope, PhoneEvent } from './phone-event.ts'

/** How long events are kept for a phone that loses its connection, and how many. */
const KEEP_MS = 12 * 60 * 60_000
const KEEP_COUNT = 200
/** So long after a connection broke off, the phone may still be listed on the channel. */
const UNNOTICED_MS = 75_000
/** The next one of these replaces it. */
const SHORT_LIVED = ['live.frame', 'live.unavailable', 'agents.list']
const OPENED = 'opened'

interface ConnectedPhonesDeps {
  devices: Pick<PhoneDevices, 'get'>
  desktopKeys(): nacl.BoxKeyPair
  store: KeyValueStore
  /** Undefined while no channel is open. */
  channel(): PhoneChannel | undefined
}

export type ConnectedPhones = ReturnType<typeof createConnectedPhones>

/** The phones that get every event and may write here. Each one has said hello since the channel was opened. */
export function createConnectedPhones({ devices, desktopKeys, store, channel }: ConnectedPhonesDeps) {
  /** The key of each phone by its id, the last to connect at the end. */
  const connected = new Map<string, string>()
  /** By public key, for the whole run: a new seal would open an old message again. */
  const seals = new Map<string, PeerSeal>()
  /** When each phone last wrote, by public key. It has received what was sent before. */
  const heardAt = new Map<string, number>()
  /** From when on a phone may have received nothing, by public key, until it writes or says hello again. */
  const lostAt = new Map<string, number>()
  let sent: { event: PhoneEvent; at: number }[] = []
  let present = new Set<string>()

  /** The messages that each phone's seal has opened, by public key. */
  const opened = () => asObject(store.get(OPENED)) ?? {}

  function sealFor({ publicKey }: PhoneDevice): PeerSeal {
    const seal = seals.get(publicKey) ?? new PeerSeal(publicKey, desktopKeys(), opened()[publicKey])
    seals.set(publicKey, seal)
    return seal
  }

  async function sendTo(id: string, event: PhoneEvent): Promise<void> {
    const device = devices.get(id)
    try {
      if (device) await channel()?.send({ d: id, ...sealFor(device).seal(event) })
    } catch {
      // The phone's key is malformed.
    }
  }

  function sendMissed(id: string, since = Number.POSITIVE_INFINITY): void {
    for (const { event, at } of sent) if (at >= since && Date.now() - at < KEEP_MS) void sendTo(id, event)
  }

  const noteLost = (publicKey: string, since: number) =>
    void lostAt.set(publicKey, Math.min(since, lostAt.get(publicKey) ?? since))

  /** For a connection that broke off at an unknown time. */
  const lastCertain = (publicKey: string) => Math.max(heardAt.get(publicKey) ?? 0, Date.now() - UNNOTICED_MS)

  function dropPhone(id: string, since = Date.now()): void {
    const publicKey = connected.get(id)
    if (publicKey) noteLost(publicKey, since)
    connected.delete(id)
  }

  return {
    /** Returns null for a message that this phone did not seal, or that came before. */
    open(device: PhoneDevice, envelope: Partial<Record<keyof PhoneEnvelope, unknown>>): PhoneEvent | null {
      const { publicKey } = device
      const seal = sealFor(device)
      const event = seal.open(envelope)
      // A phone says hello after it was away.
      if (event && event.type !== 'pair.hello') {
        heardAt.set(publicKey, Date.now())
        if (connected.has(device.id)) lostAt.delete(publicKey)
      }
      // What had an effect must not have it again after a restart.
      if (event && isLogged(event)) store.set(OPENED, { ...opened(), [publicKey]: seal.opened() })
      return event
    },
    /** Sends to this phone, also when it is not connected. */
    sendTo: (id: string, event: PhoneEvent) => void sendTo(id, event),
    /** Resolves when the service has it. */
    async emit(event: PhoneEvent): Promise<void> {
      const at = Date.now()
      if (!SHORT_LIVED.includes(event.type))
        sent = [...sent.filter((each) => at - each.at < KEEP_MS), { event, at }].slice(-KEEP_COUNT)
      await Promise.all([...connected.keys()].map((id) => sendTo(id, event)))
    },
    /** Greets the phone and sends it what it may have missed, unless the user has just let it in. */
    connect({ id, publicKey }: PhoneDevice, welcome: PhoneEvent, isNew: boolean): void {
      // The channel may have closed while the user was asked.
      if (!channel()) return
      // A phone that is still listed here has lost its connection unnoticed.
      const since = lostAt.get(publicKey) ?? (connected.has(id) ? heardAt.get(publicKey) : undefined)
      connected.delete(id)
      connected.set(id, publicKey)
      void sendTo(id, welcome)
      if (!isNew) sendMissed(id, since)
      lostAt.delete(publicKey)
      heardAt.set(publicKey, Date.now())
    },
    has: (id: string) => connected.has(id),
    dropPhone: (id: string) => dropPhone(id),
    /** Drops the phones that are no longer allowed, after a change of the devices. */
    dropDisallowed(): void {
      for (const [id, publicKey] of connected) {
        const device = devices.get(id)
        if (!device?.approved || device.revoked || device.publicKey !== publicKey) dropPhone(id)
      }
    },
    /** Drops the phones that have left the channel. A phone may say hello before it is seen there. */
    notePresence(keys: ReadonlySet<string>): void {
      for (const [id, publicKey] of connected)
        if (present.has(`phone:${id}`) && !keys.has(`phone:${id}`)) dropPhone(id, lastCertain(publicKey))
      present = new Set(keys)
    },
    /** This computer's own connection broke off. The phones may not notice, and then say no hello. */
    channelLost(): void {
      for (const publicKey of connected.values()) noteLost(publicKey, lastCertain(publicKey))
    },
    channelJoined(): void {
      for (const [id, publicKey] of connected) sendMissed(id, lostAt.get(publicKey))
    },
    clear(): void {
      for (const id of connected.keys()) dropPhone(id)
      present.clear()
    },
    /** The phones of another account must not get what was sent to these. */
    forgetSent(): void {
      sent = []
    },
    /** The name of the phone that connected last, or null. */
    name: (): string | null => devices.get([...connected.keys()].at(-1) ?? '')?.name ?? null,
  }
}
