import { join } from 'node:path'
import nacl from 'tweetnacl'
import { vi } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import type { PairingRequest } from '../../shared/backend/protocol/phone-pairing.ts'
import { keychain } from '../account/client.testing.ts'
import { createKeyValueStores } from '../storage/key-value-store.ts'
import { base64, PeerSeal } from './peer-seal.ts'
import type { ChannelListener } from './phone-channel.ts'
import { createPhoneCompanion } from './phone-companion.ts'
import type { PhoneEnvelope, PhoneEvent } from './phone-event.ts'

/** A pairing service with the rows that the companion reads. */
function createService() {
  const service = {
    devices: [] as Record<string, unknown>[],
    calls: [] as PairingRequest[],
    desktopKey: '',
    codes: 0,
    /** Answers this action with a refusal. */
    refuse: undefined as { action: string; status: number; body: object } | undefined,
    /** Runs before an action is answered. */
    before: async (_action: string) => {},
  }

  function answer(request: PairingRequest): object {
    if (request.action === 'desktop.register') {
      service.desktopKey = request.publicKey
      return { desktopId: request.desktopId ?? 'desktop-1' }
    }
    if (request.action === 'devices.list') return { devices: service.devices }
    if (request.action === 'code.create') return { code: `code-${++service.codes}`, lastsMs: 600_000 }
    const device = service.devices.find(({ id }) => 'deviceId' in request && id === request.deviceId)
    Object.assign(device ?? {}, request.action === 'device.approve' ? { approved: true } : { revoked: true })
    return {}
  }

  vi.stubGlobal('fetch', async (_address: string, { body }: { body: string }) => {
    const request: PairingRequest = JSON.parse(body)
    service.calls.push(request)
    await service.before(request.action)
    const { refuse } = service
    if (refuse && request.action.startsWith(refuse.action))
      return Response.json(refuse.body, { status: refuse.status })
    return Response.json(structuredClone(answer(request)))
  })
  return service
}

/** This computer's side with a played service, channel and user, and phones with real keys. */
export function createPhoneWorld() {
  const folder = tempFolder()
  const service = createService()
  const user = { token: 'token' as string | null, questions: [] as string[], allows: async () => true }
  const received: PhoneEvent[] = []
  const channels: { name: string; open: boolean; sent: PhoneEnvelope[]; listener: ChannelListener }[] = []
  const channel = () => channels.at(-1)!

  function launch() {
    return createPhoneCompanion({
      backend: {
        supabaseUrl: 'http://127.0.0.1:1',
        supabaseAnonKey: 'public',
        getAccessToken: async () => user.token,
      },
      store: createKeyValueStores(folder).open('phones'),
      secrets: keychain,
      dialogs: {
        async showMessage({ message }) {
          user.questions.push(message)
          return (await user.allows()) ? 0 : 1
        },
      },
      os: { name: 'darwin', run: async () => ({ code: 0, stdout: 'Ana’s Mac\n', stderr: '' }) },
      // There is no such folder: a line of the log could be written after the test has ended.
      logPath: join(folder, 'logs', 'activity.log'),
      openChannel(name, listener) {
        const opened = { name, open: true, sent: [] as PhoneEnvelope[], listener }
        channels.push(opened)
        listener.onState('ready')
        return {
          send: async (envelope) => world.isOnline && opened.sent.push(envelope),
          close() {
            opened.open = false
          },
        }
      },
      onPhone: async (event) => void received.push(event),
    })
  }

  /** A phone that has taken the pairing code, so that the service lists it. */
  function pairPhone(id: string, fields: object = {}) {
    let keys = nacl.box.keyPair()
    const row = { id, name: `Phone ${id}`, publicKey: base64(keys.publicKey), approved: false, ...fields }
    service.devices.push(row)
    const seal = () => new PeerSeal(service.desktopKey, keys)
    return {
      row,
      changeKey() {
        keys = nacl.box.keyPair()
        row.publicKey = base64(keys.publicKey)
      },
      seal: (event: PhoneEvent) => ({ d: id, ...seal().seal(event) }),
      send(event: PhoneEvent) {
        channel().listener.onMessage(this.seal(event))
      },
      /** Everything on the current channel that this phone can open. */
      heard: () =>
        channel()
          .sent.filter(({ d }) => d === id)
          .flatMap((envelope) => seal().open(envelope) ?? []),
    }
  }

  const world = { service, user, received, channels, channel, launch, pairPhone, isOnline: true }
  return world
}
