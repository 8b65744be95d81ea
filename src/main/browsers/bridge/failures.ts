import { messageOf } from '../../../shared/util/message-of.ts'
import type { BridgeActionResult, NotConnected } from './contract.ts'

/** Anchored, because the browser's own errors use the same words ("net::ERR_CONNECTION_CLOSED"). */
export const isTransportFailure = (error: unknown): boolean =>
  /^(?:CDP|BiDi) (?:disconnected|closed|socket|timeout)/.test(messageOf(error))

export const notConnected = (reason: string, ms = 0): NotConnected => ({
  ok: false,
  connected: false,
  fallback: 'ax',
  reason,
  ms,
})

/** For a failure before a click or fill was sent, and for a navigation. */
export const failedAction = (error: unknown, ms: number): BridgeActionResult =>
  isTransportFailure(error)
    ? notConnected(messageOf(error), ms)
    : { ok: false, connected: true, error: messageOf(error), ms }

/** For a click or fill that was sent. Without a reply it may have happened, so no fallback is offered. */
export const failedAfterSending = (error: unknown, connected: boolean, ms: number): BridgeActionResult =>
  isTransportFailure(error) ? { ok: false, connected, error: 'maybe_acted', ms } : failedAction(error, ms)
