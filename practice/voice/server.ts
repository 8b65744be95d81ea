import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { z } from 'zod'
import type { VoiceSettings } from '../../service/settings.ts'
import { parseJson } from '../../src/shared/util/json.ts'
import { messageOf } from '../../src/shared/util/message-of.ts'
import type { Sound } from '../speech/pcm.ts'
import type { Recogniser } from '../speech/recogniser.ts'
import { SecretRequest, type SessionSettings } from './protocol.ts'
import type { VoiceReply } from './rules.ts'
import { createSession } from './session.ts'
import type { answerOffer } from './transport.ts'

const KEY = 'practice-voice-key'
const CALLS_KEPT = 20
const CORS = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers': 'authorization, content-type',
  'access-control-expose-headers': 'location, retry-after',
}

/** Models that the real service has switched off, or will soon. */
const RETIRED = [
  'gpt-realtime',
  'gpt-realtime-2025-08-28',
  'gpt-realtime-mini',
  'gpt-4o-transcribe',
  'gpt-4o-mini-transcribe',
  'whisper-1',
]

const refuse = (status: number, code: string, message: string, headers = {}) =>
  Response.json({ error: { type: 'invalid_request_error', code, message } }, { status, headers })

/** The ways in which the service can fail a new call. */
const FAULTS = {
  deny: async () => refuse(403, 'access_denied', 'The call was denied.'),
  'rate-limit': async () => refuse(429, 'rate_limit_exceeded', 'Rate limit reached.', { 'retry-after': '2' }),
  stall: () => new Promise<never>(() => {}),
}

export type PracticeVoice = Awaited<ReturnType<typeof startPracticeVoice>>

/** Starts a server that plays the outside voice service: it mints client secrets and takes WebRTC calls. */
export async function startPracticeVoice(recogniser: Recogniser) {
  const secrets = new Map<string, { settings: SessionSettings; expiresAt: number }>()
  const replies: VoiceReply[] = []
  const calls: Awaited<ReturnType<typeof answerOffer>>[] = []
  let fault: keyof typeof FAULTS | undefined
  let expectedWords: string | undefined

  async function recognise(sound: Sound): Promise<string> {
    const words = await recogniser.recognise(sound)
    return expectedWords === undefined || words === expectedWords ? words : ''
  }

  function mintSecret(bearer: string, body: string): Response {
    if (bearer !== KEY) return refuse(401, 'invalid_api_key', `Incorrect API key provided: ${bearer}`)
    const { data, error } = SecretRequest.safeParse(parseJson(body))
    if (!data) return refuse(400, 'invalid_value', z.prettifyError(error))
    const { model, audio } = data.session
    const retired = RETIRED.find((name) => name === model || name === audio.input.transcription?.model)
    if (retired) return refuse(404, 'model_not_found', `The model "${retired}" does not exist.`)
    const value = `ek_${randomBytes(16).toString('hex')}`
    const expiresAt = Date.now() + data.expires_after.seconds * 1000
    secrets.set(value, { settings: data.session, expiresAt })
    return Response.json({ value, expires_at: Math.floor(expiresAt / 1000), session: data.session })
  }

  async function takeCall(bearer: string, offer: string): Promise<Response> {
    const { settings, expiresAt = 0 } = secrets.get(bearer) ?? {}
    if (!settings || expiresAt < Date.now())
      return refuse(401, 'invalid_api_key', 'The client secret is unknown or has expired.')
    if (fault) return FAULTS[fault]()
    if (!/^m=audio /m.test(offer)) return refuse(400, 'invalid_offer', 'The offer has no audio section.')
    // The WebRTC library takes long to load, and most practice runs make no call.
    const transport = await import('./transport.ts')
    const script = { takeReply: () => replies.shift(), onSay: recogniser.addPhrases }
    const call = await transport.answerOffer(offer, (send) =>
      createSession({ settings, script, recognise, send }),
    )
    calls.push(call)
    for (const old of calls.splice(0, calls.length - CALLS_KEPT)) void old.close()
    return new Response(call.answer, { status: 201, headers: { 'content-type': 'application/sdp' } })
  }

  async function answer(request: IncomingMessage): Promise<Response> {
    const body = await text(request)
    if (request.method !== 'POST') return new Response(null, { status: 204 })
    const bearer = request.headers.authorization?.replace(/^Bearer /, '') ?? ''
    const [path] = (request.url ?? '').split('?')
    if (path === '/v1/realtime/client_secrets') return mintSecret(bearer, body)
    if (path === '/v1/realtime/calls') return takeCall(bearer, body)
    return refuse(404, 'not_found', 'Not found')
  }

  const server = createServer({ keepAliveTimeout: 600_000 }, async (request, response) => {
    const reply = await answer(request).catch((error) => refuse(500, 'server_error', messageOf(error)))
    response.writeHead(reply.status, { ...CORS, ...Object.fromEntries(reply.headers) })
    response.end(await reply.text())
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  async function drop(): Promise<void> {
    await Promise.all(calls.map((call) => call.close()))
  }

  return {
    /** The settings with which a service reaches this server. Pages call the same address. */
    settings: { url, key: KEY } satisfies VoiceSettings,
    /** The sessions of the latest calls, oldest first. */
    sessions: () => calls.map(({ session }) => session),
    openSessions: () => calls.filter((call) => call.isOpen()).map(({ session }) => session),
    /** Queues replies to the next turns of the conversation, in place of the rules. */
    reply: (...next: VoiceReply[]) => void replies.push(...next),
    /**
     * Transcribes any other words as empty, until it is called without an argument. A page loses sound on a busy
     * machine; a test can then repeat the turn, and no misheard ask has run.
     */
    acceptOnly(words?: string): void {
      expectedWords = words
    },
    /** Fails every new call in this way, until it is called without an argument. */
    failCalls(way?: keyof typeof FAULTS): void {
      fault = way
    },
    /** Cuts every open call as a lost network does: the client notices only after some seconds. */
    drop,

    async close() {
      const closed = once(server, 'close')
      server.close()
      server.closeAllConnections()
      await Promise.all([closed, drop()])
    },
  }
}
