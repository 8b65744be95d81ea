import { messageOf } from '../../../../shared/util/message-of.ts'
import type { Line } from '../line.ts'
import { excerpt } from '../state/masked.ts'
import { CONNECT_FAILED_LINE, ConnectError, mintFailure, SdpError } from './failures.ts'
import { makeOffer, type Transport } from './transport.ts'

/** From the offer to the open data channel. The time before it may be spent on a permission prompt. */
export const HANDSHAKE_TIMEOUT_MS = 15_000

interface ConnectDeps {
  line: Pick<Line, 'pttMode' | 'input' | 'record'>
  transport: Transport
  jarn: Pick<Window['jarn'], 'realtimeToken'>
  lazyMic: boolean
  /** Aborted when the line is torn down. */
  signal: AbortSignal
}

async function mintSecret({ jarn, line }: ConnectDeps, options: { forceFresh?: true } = {}) {
  const secret = await jarn.realtimeToken({ pttMode: line.pttMode, ...options })
  if (!('error' in secret)) return secret
  console.warn(`[jarn-realtime] no client secret: ${excerpt(secret.error, 200)}`)
  throw mintFailure(secret)
}

/** A spare secret may have expired unnoticed, because this computer's clock is slow. */
async function exchangeOffer(deps: ConnectDeps, offer: string, secret: string): Promise<string> {
  try {
    return await deps.transport.exchange(offer, secret)
  } catch (error) {
    if (!(error instanceof SdpError && error.status === 401)) throw error
    const fresh = await mintSecret(deps, { forceFresh: true })
    return deps.transport.exchange(offer, fresh.value)
  }
}

const openInput = ({ line, lazyMic }: ConnectDeps) =>
  line.input.open({ lazy: lazyMic && line.pttMode }).catch((error: unknown) => {
    throw new ConnectError(messageOf(error))
  })

/** Resolves when the data channel is open. Rejects as soon as a step fails or the line is torn down. */
export async function connect(deps: ConnectDeps): Promise<void> {
  const { line, transport, signal } = deps
  const startedAt = performance.now()
  const ms = { mic: 0, token: 0, ready: 0, offer: 0, sdp: 0, remote: 0, dtls: 0 }
  const ended = Promise.withResolvers<never>()
  let lastStepAt = startedAt

  async function timed<Result>(name: keyof typeof ms, work: Promise<Result>): Promise<Result> {
    const from = lastStepAt
    const result = await work
    ms[name] = Math.round(performance.now() - from)
    return result
  }

  async function step<Result>(name: keyof typeof ms, work: Promise<Result>): Promise<Result> {
    try {
      const result = await Promise.race([timed(name, work), ended.promise])
      signal.throwIfAborted()
      lastStepAt = performance.now()
      return result
    } catch (error) {
      if (signal.aborted)
        console.log(`[jarn-realtime] setup abandoned at ${name}: the session was stopped meanwhile`)
      throw error
    }
  }

  signal.addEventListener('abort', () => ended.reject(signal.reason))
  // The secret is requested first, because creating the meter's audio context blocks the page.
  const [secret, { track, meterMs }] = await step(
    'ready',
    Promise.all([timed('token', mintSecret(deps)), timed('mic', openInput(deps))]),
  )
  line.record.setModel(secret.model)

  const timeout = setTimeout(() => ended.reject(new ConnectError(CONNECT_FAILED_LINE)), HANDSHAKE_TIMEOUT_MS)
  try {
    const opened = Promise.withResolvers<void>()
    const { peer, sender } = transport.create(track, () => opened.resolve())
    line.input.attachSender(sender)
    const offer = await step('offer', makeOffer(peer))
    const answer = await step('sdp', exchangeOffer(deps, offer, secret.value))
    await step('remote', peer.setRemoteDescription({ type: 'answer', sdp: answer }))
    await step('dtls', opened.promise)
  } finally {
    clearTimeout(timeout)
  }

  const times = Object.entries({
    ...ms,
    total: Math.round(lastStepAt - startedAt),
    meter: Math.round(meterMs),
  })
  console.log(
    `[jarn-latency] rt-connect ${times.map((time) => time.join('=')).join(' ')}(par) ` +
      `(ptt=${line.pttMode}, device=${line.input.deviceOpen ? 'open' : 'lazy'})`,
  )
}
