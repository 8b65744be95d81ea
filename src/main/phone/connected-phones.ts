import type nacl from 'tweetnacl'
import { PeerSeal } from './peer-seal.ts'
import type { PhoneChannel } from './phone-channel.ts'
import type { PhoneDevice, PhoneDevices } from './phone-devices.ts'
import type { PhoneEvent } from './phone-event.ts'

interface ConnectedPhonesDeps {
  devices: Pick<PhoneDevices, 'get'>
  desktopKeys(): nacl.BoxKeyPair
  /** Undefined while no channel is open. */
  channel(): PhoneChannel | undefined
}

export type ConnectedPhones = ReturnType<typeof createConnectedPhones>

/** The phones that get every event and may write here. Each one has said hello since the channel was opened. */
export function createConnectedPhones({ devices, desktopKeys, channel }: ConnectedPhonesDeps) {
  /** The key of each phone by its id, the last to connect at the end. */
  const connected = new Map<string, string>()
  /** By public key, for the whole run: a new seal would accept an old message again. */
  const seals = new Map<string, PeerSeal>()
  let present = new Set<string>()

  function sealFor({ publicKey }: PhoneDevice): PeerSeal {
    const seal = seals.get(publicKey) ?? new PeerSeal(publicKey, desktopKeys())
    seals.set(publicKey, seal)
    return seal
  }

  function sendTo(id: string, event: PhoneEvent): void {
    const device = devices.get(id)
    if (device) channel()?.send({ d: id, ...sealFor(device).seal(event) })
  }

  const dropPhone = (id: string) => void connected.delete(id)

  return {
    sealFor,
    /** Sends to this phone, also when it is not connected. */
    sendTo,
    emit(event: PhoneEvent): void {
      for (const id of connected.keys()) sendTo(id, event)
    },
    add({ id, publicKey }: PhoneDevice): void {
      // The channel may have closed while the user was asked.
      if (!channel()) return
      connected.delete(id)
      connected.set(id, publicKey)
    },
    has: (id: string) => connected.has(id),
    dropPhone,
    /** Drops the phones that are no longer allowed, after a change of the devices. */
    dropDisallowed(): void {
      for (const [id, publicKey] of connected) {
        const device = devices.get(id)
        if (!device?.approved || device.revoked || device.publicKey !== publicKey) dropPhone(id)
      }
    },
    /** Drops the phones that have left the channel. A phone may say hello before it is seen there. */
    notePresence(keys: ReadonlySet<string>): void {
      for (const id of connected.keys())
        if (present.has(`phone:${id}`) && !keys.has(`phone:${id}`)) dropPhone(id)
      present = new Set(keys)
    },
    clear(): void {
      connected.clear()
      present.clear()
    },
    /** The name of the phone that connected last, or null. */
    name: (): string | null => devices.get([...connected.keys()].at(-1) ?? '')?.name ?? null,
  }
}
