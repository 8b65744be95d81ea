/*
 * Relays messages between a computer and its phones over WebSockets, using topics, joins,
 * heartbeats and presence. `upgrade` admits a connection, `onMessage` parses and answers each
 * message, and `take` either joins the socket to a channel or hands the message to `act`. They
 * share the `members` set, which holds one entry for each socket and channel; `onChannel` checks
 * the sessions again at each use and drops those that have ended. A client has to join a channel
 * before it can do anything there, and counts as present only after a "track" event.
 */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { z } from 'zod'
import { type JsonObject, parseJson } from '../../src/shared/util/json.ts'
import type { Service } from '../http/endpoint.ts'
import { LOOPBACK_HOST } from '../http/serve.ts'
import { openPairing } from './pairing.ts'

const PATH = '/realtime/v1/websocket'
/**
 * The computer's id follows directly: "realtime:companion:abc" is the channel of the computer
 * "abc".
 */
const TOPIC = 'realtime:companion:'
const HEARTBEAT_TOPIC = 'phoenix'
const PHONE_KEY = 'phone:'
const MAX_MESSAGE_BYTES = 1_000_000
/** Clients send a heartbeat every 25 s. */
const SILENT_MS = 60_000

const Message = z.object({
  topic: z.string(),
  event: z.string(),
  ref: z.string().nullish(),
  payload: z.record(z.string(), z.unknown()),
})
type Message = z.infer<typeof Message>

const JoinPayload = z.object({
  access_token: z.string(),
  config: z.object({ presence: z.object({ key: z.string().min(1) }) }),
})

/** One connection on one computer's channel. */
interface Member {
  socket: WebSocket
  desktopId: string
  /**
   * Looked up again whenever the channel is used, and replaced by an "access_token" event, so a
   * long connection can outlive its first token.
   */
  token: string
  /** "desktop", or "phone:" and the phone's id. */
  key: string
  /** Set once the member has announced itself. */
  presence?: JsonObject
}

/** The channels between each computer and its phones. Only the account that owns the computer may join one. */
export function createPhoneChannels({ settings, accounts, sql }: Service) {
  const server = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES })
  const members = new Set<Member>()
  // Shared by all channels, so that each "track" gets a `phx_ref` of its own.
  let refs = 0

  /** Undefined when the session has ended or belongs to another account. */
  function pairingOf({ token, desktopId }: Pick<Member, 'token' | 'desktopId'>) {
    const session = accounts.sessionOf(token)
    const pairing = session && openPairing(sql, session.user.id)
    return pairing?.ownsDesktop(desktopId) ? pairing : undefined
  }

  const send = (
    { socket, desktopId }: Pick<Member, 'socket' | 'desktopId'>,
    event: string,
    payload: object,
  ) => socket.send(JSON.stringify({ topic: TOPIC + desktopId, event, payload, ref: null }))

  function remove(member: Member): void {
    // `delete` returns false for a member that is already gone, so a second call does nothing. The
    // member leaves the set before the others are told, which keeps `onChannel` below from finding
    // it again.
    if (!members.delete(member) || !member.presence) return
    const leaves = { [member.key]: { metas: [member.presence] } }
    for (const other of onChannel(member.desktopId)) send(other, 'presence_diff', { joins: {}, leaves })
  }

  /** Removes the members whose session has ended meanwhile. Their client may join again with a new token. */
  function onChannel(desktopId: string): Member[] {
    const allowed: Member[] = []
    for (const member of members) {
      if (member.desktopId !== desktopId) continue
      if (pairingOf(member)) allowed.push(member)
      else {
        // This may call `onChannel` again for the same computer. The recursion ends because each
        // round has one member fewer, and a `Set` allows deletion while it is iterated.
        remove(member)
        send(member, 'phx_error', {})
      }
    }
    return allowed
  }

  /** Returns false when the caller may not join. */
  function join(socket: WebSocket, desktopId: string, payload: JsonObject): boolean {
    const { data } = JoinPayload.safeParse(payload)
    if (!data) return false
    const member: Member = { socket, desktopId, token: data.access_token, key: data.config.presence.key }
    const pairing = pairingOf(member)
    if (!pairing) return false
    // Runs only once the new token is accepted, so a refused join leaves the earlier membership in
    // place. Joining again replaces the entry, and `take` finds one member for a socket and
    // computer.
    for (const earlier of members)
      if (earlier.socket === socket && earlier.desktopId === desktopId) remove(earlier)
    members.add(member)
    if (member.key.startsWith(PHONE_KEY)) pairing.noteSeen(desktopId, member.key.slice(PHONE_KEY.length))
    return true
  }

  function presenceState(desktopId: string) {
    const present = onChannel(desktopId).filter(({ presence }) => presence)
    // Several sockets may use one key: two that both announce "desktop" become one entry with two
    // metas.
    const byKey = Map.groupBy(present, ({ key }) => key)
    return Object.fromEntries(
      [...byKey].map(([key, each]) => [key, { metas: each.map(({ presence }) => presence) }]),
    )
  }

  // An event that is not handled here is ignored, and `onMessage` still answers it with "ok".
  function act(member: Member, { event, payload }: Message): void {
    const { desktopId, key } = member
    if (event === 'phx_leave') remove(member)
    else if (event === 'access_token') member.token = String(payload.access_token)
    else if (event === 'broadcast') {
      // Has to come before the membership test, because this call is what removes a sender whose
      // session has ended.
      const others = onChannel(desktopId)
      // The sender's own session may have ended.
      if (!members.has(member)) return
      for (const other of others) if (other !== member) send(other, 'broadcast', payload)
    } else if (event === 'presence' && payload.event === 'track') {
      refs += 1
      member.presence = { phx_ref: String(refs) }
      const joins = { [key]: { metas: [member.presence] } }
      // Unlike a broadcast, this also goes to the member itself.
      for (const other of onChannel(desktopId)) send(other, 'presence_diff', { joins, leaves: {} })
    }
  }

  /** Returns the reason when the message is refused. */
  function take(socket: WebSocket, desktopId: string, message: Message): string | undefined {
    if (message.event === 'phx_join')
      return join(socket, desktopId, message.payload) ? undefined : 'Your account has no such channel.'
    // One socket may be on several channels, so the socket alone does not identify the member.
    const member = [...members].find((each) => each.socket === socket && each.desktopId === desktopId)
    if (!member) return 'Join the channel first.'
    act(member, message)
    return undefined
  }

  function onMessage(socket: WebSocket, text: string): void {
    const { data: message } = Message.safeParse(parseJson(text))
    // Text that is not JSON or lacks a field has no reliable topic or `ref` to answer to, so it is
    // dropped without a reply.
    if (!message) return
    const { topic, event, ref } = message
    const desktopId = topic.startsWith(TOPIC) ? topic.slice(TOPIC.length) : ''
    // A heartbeat belongs to no channel and is answered without a join.
    const reason = topic === HEARTBEAT_TOPIC ? undefined : take(socket, desktopId, message)
    const payload = reason ? { status: 'error', response: { reason } } : { status: 'ok', response: {} }
    socket.send(JSON.stringify({ topic, ref, event: 'phx_reply', payload }))
    // Follows the reply, so the client learns that it has joined before it learns who is present.
    // The newcomer is not in the list, as it has not announced itself yet.
    if (event === 'phx_join' && !reason)
      send({ socket, desktopId }, 'presence_state', presenceState(desktopId))
  }

  return {
    upgrade(request: IncomingMessage, connection: Duplex, head: Buffer): void {
      // `URL.parse` returns null for an invalid address instead of throwing, and the check below
      // then refuses it.
      const url = URL.parse(request.url ?? '', 'http://127.0.0.1')
      const isAdmitted =
        url?.pathname === PATH &&
        url.searchParams.get('apikey') === settings.publicKey &&
        LOOPBACK_HOST.test(request.headers.host ?? '')
      if (!isAdmitted) {
        // The handshake has not taken place, so the refusal is written as plain HTTP.
        connection.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
        return
      }
      server.handleUpgrade(request, connection, head, (socket) => {
        // A phone in a tunnel closes nothing, and its channel should know that it has gone.
        const silence = setTimeout(() => socket.terminate(), SILENT_MS)
        socket.on('message', (data) => {
          // Whatever arrives restarts the 60 s, even a message that is then dropped. With a
          // heartbeat every 25 s, one may be lost but not two in a row.
          silence.refresh()
          onMessage(socket, String(data))
        })
        socket.on('error', (error) => settings.log(`a phone channel failed: ${error.message}`))
        socket.on('close', () => {
          clearTimeout(silence)
          // Also runs after `terminate`, and takes the socket off all the channels it had joined.
          for (const member of members) if (member.socket === socket) remove(member)
        })
      })
    },
    close(): void {
      // Emptied first, so that the "close" handlers find no members and send no departures to
      // sockets that are closing too.
      members.clear()
      for (const socket of server.clients) socket.terminate()
    },
  }
}
