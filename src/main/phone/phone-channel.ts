import { RealtimeClient } from '@supabase/realtime-js'
import type { PhoneBackend } from './pair-api.ts'
import type { PhoneEnvelope } from './phone-event.ts'

/** This side's key in the list of who is present, and the names of the messages of both sides. */
const PRESENCE_KEY = 'desktop'
const SENT = 'desktop'
const RECEIVED = 'phone'

const STATES = {
  SUBSCRIBED: 'ready',
  CHANNEL_ERROR: 'error',
  TIMED_OUT: 'error',
  CLOSED: 'closed',
} as const

/** After an error the channel joins again by itself, once closed it does not. */
type ChannelState = (typeof STATES)[keyof typeof STATES]

export interface ChannelListener {
  onMessage(message: unknown): void
  onState(state: ChannelState): void
  /** Takes the keys of everybody on the channel: "phone:" and the id for a phone. */
  onPresence(keys: ReadonlySet<string>): void
}

export interface PhoneChannel {
  /** Resolves when the service has the message, and never rejects. Without a joined channel the message is dropped. */
  send(envelope: PhoneEnvelope): Promise<unknown>
  close(): void
}

export type OpenPhoneChannel = (name: string, listener: ChannelListener) => PhoneChannel

/** Creates the client of the channel between this computer and its phones. */
export function createOpenPhoneChannel(backend: PhoneBackend): OpenPhoneChannel {
  return (name, listener) => {
    const client = new RealtimeClient(`${backend.supabaseUrl.replace(/^http/, 'ws')}/realtime/v1`, {
      params: { apikey: backend.supabaseAnonKey },
      accessToken: async () => (await backend.getAccessToken()) ?? null,
      // Every message is JSON text then.
      vsn: '1.0.0',
    })
    // The service admits only the account that owns a private channel.
    const config = { private: true, presence: { key: PRESENCE_KEY }, broadcast: { ack: true } }
    const channel = client.channel(name, { config })
    let open = true
    channel
      .on('broadcast', { event: RECEIVED }, ({ payload }) => open && listener.onMessage(payload))
      .on('presence', { event: 'sync' }, () => {
        if (open) listener.onPresence(new Set(Object.keys(channel.presenceState())))
      })

    function join(): void {
      if (!open) return
      channel.subscribe((state) => {
        if (!open) return
        if (state === 'SUBSCRIBED') void channel.track({})
        listener.onState(STATES[state])
      })
    }
    // A private channel refuses a join that was sent before the token was read.
    void client.setAuth().then(join, join)

    return {
      async send(envelope) {
        if (channel.state !== 'joined') return
        await channel.send({ type: 'broadcast', event: SENT, payload: envelope }).catch(() => {})
      },
      close() {
        open = false
        void client.disconnect()
      },
    }
  }
}
