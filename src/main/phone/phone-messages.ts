import { asObject } from '../../shared/util/json.ts'
import type { createAllowPhone } from './allow-phone.ts'
import type { ConnectedPhones } from './connected-phones.ts'
import type { PhoneDevice, PhoneDevices } from './phone-devices.ts'
import type { PhoneEvent } from './phone-event.ts'

interface PhoneMessagesDeps {
  devices: PhoneDevices
  phones: ConnectedPhones
  allowPhone: ReturnType<typeof createAllowPhone>
  /** Loads the paired phones again. */
  refreshDevices(): Promise<void>
  /** The code of a phone that has asked is used up. */
  mintCode(): Promise<void>
  /** What a phone is told of this computer. */
  welcome(): Promise<PhoneEvent>
  /** Never rejects. */
  audit(phone: string, event: PhoneEvent): Promise<void>
  /** Acts on an event of a connected phone. */
  onPhone(event: PhoneEvent): Promise<void>
}

/** Decides what may come in from the channel. */
export function createPhoneMessages(deps: PhoneMessagesDeps) {
  const { devices, phones, allowPhone } = deps

  /** Returns whether the phone was let in. */
  async function letIn(device: PhoneDevice): Promise<boolean> {
    const { allowed, first } = allowPhone(device)
    const answer = await allowed
    if (!first) return answer
    void deps.mintCode().catch(() => {})
    if (answer) await devices.approve(device)
    else {
      phones.sendTo(device.id, { type: 'pair.reject', reason: 'Declined on the computer.' })
      devices.remove(device.id)
    }
    return answer
  }

  async function greet(device: PhoneDevice): Promise<void> {
    const { id, publicKey } = device
    const isNew = !device.approved
    if (isNew && !(await letIn(device))) return
    const welcome = await deps.welcome()
    // The user or the service may have decided otherwise meanwhile.
    const current = devices.get(id)
    if (!current?.approved || current.publicKey !== publicKey) return
    phones.connect(current, welcome, isNew)
  }

  /** Takes whatever came over the channel. Anything that no allowed phone sealed is dropped. */
  return async function onPhoneEnvelope(message: unknown): Promise<void> {
    const envelope = asObject(message)
    const id = envelope?.d
    if (!envelope || typeof id !== 'string' || !id) return
    if (!devices.get(id)) await deps.refreshDevices().catch(() => {})
    const device = devices.get(id)
    if (!device || device.revoked) return
    const event = phones.open(device, envelope)
    if (!event) return
    if (event.type === 'pair.hello') return greet(device)
    if (!device.approved || !phones.has(id)) return
    if (event.type === 'pair.bye') return phones.dropPhone(id)
    void deps.audit(device.name, event)
    await deps.onPhone(event)
  }
}
