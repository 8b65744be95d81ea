import type { JsonObject } from '../../shared/util/json.ts'
import { objectsOf } from '../../shared/util/present.ts'
import { createSerialQueue } from '../../shared/util/serial-queue.ts'
import type { PairApi } from './pair-api.ts'
import type { PhoneRights } from './phone-rights.ts'

/** A phone that is paired with this computer. */
export interface PhoneDevice {
  id: string
  name: string
  platform: string
  /** Whether the user allowed the phone with this key. */
  approved: boolean
  revoked: boolean
  pairedAt: string
  lastSeenAt: string
  /** In Base64. */
  publicKey: string
}

interface PhoneDevicesDeps {
  pairApi: PairApi
  rights: PhoneRights
  /** Empty while this computer is not registered. */
  desktopId(): string
}

export type PhoneDevices = ReturnType<typeof createPhoneDevices>

const textOf = (value: unknown) => String(value ?? '')

/** The phones that the service lists for this computer, held against what the user decided about them here. */
export function createPhoneDevices({ pairApi, rights, desktopId }: PhoneDevicesDeps) {
  const devices = new Map<string, PhoneDevice>()
  // One at a time, so that no list from before an approval or a removal undoes it.
  const inTurn = createSerialQueue()

  function read(listed: JsonObject): PhoneDevice {
    const id = textOf(listed.id)
    const publicKey = textOf(listed.publicKey)
    return {
      id,
      name: textOf(listed.name) || 'Phone',
      platform: textOf(listed.platform),
      approved: listed.approved === true && rights.isAllowed(id, publicKey),
      revoked: listed.revoked === true || rights.isRemoved(id),
      pairedAt: textOf(listed.createdAt),
      lastSeenAt: textOf(listed.lastSeenAt),
      publicKey,
    }
  }

  /** A failed call is repeated after the next `refreshDevices`. */
  const reportRemoval = (deviceId: string) =>
    inTurn(async () => {
      if (!rights.isRemoved(deviceId)) return
      await pairApi({ action: 'device.revoke', deviceId })
      rights.removalConfirmed(deviceId)
    }).catch(() => {})

  return {
    get: (id: string) => devices.get(id),
    all: () => [...devices.values()],
    clear: () => devices.clear(),

    refreshDevices: () =>
      inTurn(async () => {
        const asked = desktopId()
        if (!asked) return
        const reply = await pairApi({ action: 'devices.list', desktopId: asked })
        // The account may have changed meanwhile.
        if (desktopId() !== asked) return
        devices.clear()
        for (const listed of objectsOf(reply.devices)) {
          const device = read(listed)
          if (device.id) devices.set(device.id, device)
          if (!rights.isRemoved(device.id)) continue
          if (listed.revoked === true) rights.removalConfirmed(device.id)
          else void reportRemoval(device.id)
        }
      }),

    /** Lets the phone in, unless its key has changed or it was removed since the user was asked. */
    approve: ({ id, publicKey }: PhoneDevice) =>
      inTurn(async () => {
        const sameAsAsked = () => {
          const current = devices.get(id)
          return current?.publicKey === publicKey && !current.revoked ? current : undefined
        }
        if (!sameAsAsked()) return
        await pairApi({ action: 'device.approve', deviceId: id })
        const current = sameAsAsked()
        if (!current) return
        rights.allow(id, publicKey)
        current.approved = true
      }),

    /** Takes effect at once, also when the service can't be reached. */
    remove(id: string): void {
      rights.remove(id)
      const device = devices.get(id)
      if (device) Object.assign(device, { approved: false, revoked: true })
      void reportRemoval(id)
    },
  }
}
