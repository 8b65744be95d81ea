/*
 * Runs an HTTP server and a WebSocket server on one local port, with one recogniser behind both,
 * so phrases added through the result count for recordings and captions alike. `answer` checks the
 * key and picks the route. A token that it hands out opens the caption socket once. Finished
 * transcriptions stay in memory, where the caller can look at them.
 */
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { WebSocketServer } from 'ws'
import { z } from 'zod'
import type { SpeechSettings } from '../../service/settings.ts'
import { messageOf } from '../../src/shared/util/message-of.ts'
import { serveCaptions } from './caption-session.ts'
import { toWav } from './pcm.ts'
import { createRecogniser } from './recogniser.ts'
import { decodeRecording } from './recording.ts'
import { synthesise } from './voice.ts'

const KEY = 'practice-speech-key'
const TRANSCRIPTIONS_KEPT = 100

const SpeechBody = z.object({ text: z.string().min(1), model_id: z.string() })

interface Transcription {
  text: string
  keyterms: string[]
  language: string | null
  /** The recogniser's own time. */
  ms: number
}

/** One of the stock voices, which the real service no longer has. */
const EXPIRED_VOICE = 'JBFqnCBsd6RMkjVDRZzb'

const refuse = (status: number, message: string, code = 'invalid_request') =>
  Response.json({ detail: { status: code, message } }, { status })

export type PracticeSpeech = Awaited<ReturnType<typeof startPracticeSpeech>>

/** Starts a server that plays the outside speech service: recordings, the caption socket and a voice. */
export async function startPracticeSpeech() {
  const recogniser = createRecogniser()
  const tokens = new Set<string>()
  let transcriptions: Transcription[] = []

  async function transcribe(body: Response): Promise<Response> {
    const form = await body.formData()
    const file = form.get('file')
    // A plain text field named "file" arrives as a string and is refused too.
    if (!(file instanceof Blob) || !form.has('model_id'))
      return refuse(422, 'A file and a model are required.')
    const startedAt = performance.now()
    // Undecodable sound becomes a 400 here; as a rejection it would end in the 500 of the server's
    // handler.
    const sound = await decodeRecording(Buffer.from(await file.arrayBuffer())).catch(() => null)
    if (!sound) return refuse(400, 'The file is not playable sound.')
    const text = await recogniser.recognise(sound)
    const keyterms = form.getAll('keyterms').map(String)
    const language = form.get('language_code') as string | null
    const ms = performance.now() - startedAt
    // Makes a new array each time, so a list that was handed out earlier stays as it was. The
    // 101st entry pushes out the oldest.
    transcriptions = [...transcriptions, { text, keyterms, language, ms }].slice(-TRANSCRIPTIONS_KEPT)
    return Response.json({ text, language_code: 'eng', language_probability: 1 })
  }

  async function speak(body: Response): Promise<Response> {
    const { data } = SpeechBody.safeParse(await body.json())
    if (!data) return refuse(422, 'A text and a model are required.')
    const wav = new Uint8Array(toWav(await synthesise(data.text)))
    return new Response(wav, { headers: { 'content-type': 'audio/wav' } })
  }

  async function answer(request: IncomingMessage): Promise<Response> {
    // The content type carries the boundary of a multipart form, without which `formData` cannot
    // split the body.
    const headers = { 'content-type': request.headers['content-type'] ?? '' }
    // The body is read to its end before the key is checked, so a refused request leaves nothing
    // unread on a connection that is kept open.
    const body = new Response(new Uint8Array(await buffer(request)), { headers })
    if (request.headers['xi-api-key'] !== KEY) return refuse(401, 'Invalid API key', 'invalid_api_key')
    // Any method but POST gets an empty path, which matches no route and ends in the 404 below.
    const path = request.method === 'POST' ? (request.url ?? '') : ''
    if (path === '/v1/speech-to-text') return transcribe(body)
    // Must stand before the general voice route, whose prefix matches this path as well.
    if (path === `/v1/text-to-speech/${EXPIRED_VOICE}`)
      return refuse(404, 'The voice was not found.', 'voice_not_found')
    if (path.startsWith('/v1/text-to-speech/')) return speak(body)
    if (path !== '/v1/single-use-token/realtime_scribe') return refuse(404, 'Not found')
    // The 24 bytes become 32 characters, which need no escaping in the socket's address.
    const token = randomBytes(24).toString('base64url')
    tokens.add(token)
    return Response.json({ token })
  }

  const server = createServer({ keepAliveTimeout: 600_000 }, async (request, response) => {
    // A failed answer still has to become a reply, or the client would wait for one in vain.
    const reply = await answer(request).catch((error) => refuse(500, messageOf(error)))
    response.writeHead(reply.status, Object.fromEntries(reply.headers))
    response.end(Buffer.from(await reply.arrayBuffer()))
  })
  const sockets = new WebSocketServer({ server, path: '/v1/speech-to-text/realtime' })
  sockets.on('connection', (socket, request) => {
    // Without a listener, an "error" event is thrown and could end the whole process.
    socket.on('error', () => socket.terminate())
    const query = new URLSearchParams(request.url?.split('?')[1])
    // `delete` tells whether the token was there, so checking it and using it up are one step. A
    // second connection with the same token is turned away.
    if (tokens.delete(query.get('token') ?? '')) return serveCaptions(socket, query, recogniser)
    socket.send(JSON.stringify({ message_type: 'auth_error', error: 'The token is unknown or was used.' }))
    // 1008 is the close code for a broken policy. The message goes first, since nothing can be
    // sent after the close.
    socket.close(1008)
  })
  // Port 0 lets the system pick a free port, which can be read only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`

  return {
    ...recogniser,
    /** The settings with which a service reaches this server. */
    settings: { url: `http://${host}`, key: KEY } satisfies SpeechSettings,
    /** Where pages open the caption socket. */
    streamUrl: `ws://${host}`,
    /** The latest recordings that were transcribed, oldest first. */
    transcriptions: () => transcriptions,

    async close() {
      // Set up before the server closes, so that the event cannot be missed.
      const closed = once(server, 'close')
      // `closeAllConnections` leaves out connections that were upgraded to WebSockets, and the
      // server would wait for them.
      for (const socket of sockets.clients) socket.terminate()
      server.close()
      server.closeAllConnections()
      await closed
    },
  }
}
