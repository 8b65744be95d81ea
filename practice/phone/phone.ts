import { RealtimeClient } from '@supabase/realtime-js'
import nacl from 'tweetnacl'
import { base64, PeerSeal } from '../../src/main/phone/peer-seal.ts'
import type { PhoneEnvelope, PhoneEvent } from '../../src/main/phone/phone-event.ts'
import type { PracticeAccount } from '../../src/platform/chromium/protocol.ts'
import type { ClaimCodeReply, PairingRequest } from '../../src/shared/backend/protocol/phone-pairing.ts'
import { asObject } from '../../src/shared/util/json.ts'
import { DEFAULT_SETTINGS } from '../service/settings.ts'

/** A phone repeats its hello until the computer answers. */
const HELLO_MS = 2000

/** What a phone remembers of its computer. */
interface Pairing extends ClaimCodeReply {
  /** The phone's own, in Base64. */
  secretKey: string
}

interface PhoneOptions {
  account: PracticeAccount
  name?: string
  pairing?: Pairing | undefined
  onEvent?(event: PhoneEvent): void
}

async function post(address: string, token: string, body: object): Promise<Record<string, unknown>> {
  const reply = await fetch(address, {
    method: 'POST',
    headers: { apikey: DEFAULT_SETTINGS.publicKey, authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  })
  const read = asObject(await reply.json().catch(() => ({}))) ?? {}
  if (!reply.ok) throw new Error(String(read.message ?? read.msg ?? read.error ?? reply.status))
  return read
}

/** The user's phone: it has keys of its own and reaches the computer through the service only. */
export async function createPracticePhone({ account, name = 'Practice phone', ...options }: PhoneOptions) {
  const { address, email, password } = account
  const signIn = `${address}/auth/v1/token?grant_type=password`
  const token = String((await post(signIn, DEFAULT_SETTINGS.publicKey, { email, password })).access_token)
  const events: PhoneEvent[] = []
  /** What the phone has sent, so that a test can send it again. */
  const envelopes: PhoneEnvelope[] = []
  let { pairing } = options
  let client: RealtimeClient | undefined
  let sendNow: (envelope: PhoneEnvelope) => void = () => {}
  let seal: PeerSeal | undefined
  let greeting: NodeJS.Timeout | undefined
  let seesComputer = false

  function send(event: PhoneEvent): void {
    if (!pairing || !seal) throw new Error('The phone is not connected.')
    const envelope = { d: pairing.deviceId, ...seal.seal(event) }
    envelopes.push(envelope)
    sendNow(envelope)
  }

  function greet(): void {
    clearInterval(greeting)
    send({ type: 'pair.hello' })
    greeting = setInterval(() => send({ type: 'pair.hello' }), HELLO_MS)
  }

  function receive(message: unknown): void {
    const envelope = asObject(message)
    const event = envelope?.d === pairing?.deviceId ? seal?.open(envelope ?? {}) : undefined
    if (!event) return
    // What the phone may have missed comes again after each hello.
    const known = event.id ?? event.runId
    if (known && events.some(({ type, id, runId }) => type === event.type && (id ?? runId) === known)) return
    if (event.type === 'pair.ack' || event.type === 'pair.reject') clearInterval(greeting)
    events.push(event)
    options.onEvent?.(event)
  }

  return {
    events,
    envelopes,
    send,
    /** Whether the computer is on the channel. */
    seesComputer: () => seesComputer,
    sendEnvelope: (envelope: PhoneEnvelope) => sendNow(envelope),
    last: (type: string) => events.findLast((event) => event.type === type),

    /** Takes the code that the computer shows. Returns what to keep for the next start. */
    async pair(code: string, keys = nacl.box.keyPair()): Promise<Pairing> {
      const request: PairingRequest = {
        action: 'code.claim',
        code: code.replace(/\s/g, ''),
        name,
        platform: 'practice',
        publicKey: base64(keys.publicKey),
      }
      const reply = await post(`${address}/functions/v1/companion-pair`, token, request)
      pairing = { ...(reply as unknown as ClaimCodeReply), secretKey: base64(keys.secretKey) }
      return pairing
    },

    /** Joins the computer's channel and says hello. The answer is an event. */
    connect(): void {
      if (!pairing) throw new Error('Pair the phone first.')
      const { desktopId, deviceId, publicKey, secretKey } = pairing
      seal = new PeerSeal(publicKey, nacl.box.keyPair.fromSecretKey(Buffer.from(secretKey, 'base64')))
      client = new RealtimeClient(`${address.replace(/^http/, 'ws')}/realtime/v1`, {
        params: { apikey: DEFAULT_SETTINGS.publicKey },
        accessToken: async () => token,
        vsn: '1.0.0',
      })
      const channel = client.channel(`companion:${desktopId}`, {
        config: { private: true, presence: { key: `phone:${deviceId}` } },
      })
      sendNow = (payload) => void channel.send({ type: 'broadcast', event: 'phone', payload })
      channel
        .on('broadcast', { event: 'desktop' }, ({ payload }) => receive(payload))
        .on('presence', { event: 'sync' }, () => {
          const isThere = 'desktop' in channel.presenceState()
          // A computer that has joined anew waits for a hello.
          if (isThere && !seesComputer) greet()
          seesComputer = isThere
        })
      void client.setAuth().then(() =>
        channel.subscribe((state) => {
          if (state === 'SUBSCRIBED') void channel.track({})
        }),
      )
    },

    /** Without a goodbye, as in a tunnel, the computer sends again later what may have been lost. */
    async disconnect({ goodbye = false } = {}): Promise<void> {
      clearInterval(greeting)
      if (goodbye) send({ type: 'pair.bye' })
      await client?.disconnect()
      client = undefined
      seesComputer = false
    },
  }
}
