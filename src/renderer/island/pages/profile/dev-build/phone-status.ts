/*
 * Turns the status of phone pairing into the text that the row shows, without keeping any state.
 */
import type { PhoneCompanionStatus } from '../../../../../shared/ipc/phone.ts'

const GROUP = 4
const MINUTE_MS = 60_000

/** In groups, which are easier to type into the phone. */
export const formatPairingCode = (code: string): string =>
  code.match(new RegExp(`.{1,${GROUP}}`, 'g'))?.join(' ') ?? ''

/**
 * Rounds up: 61,000 ms left gives 2. An expired code still gives 1, never 0 or less.
 */
export const codeMinutesLeft = (expiresAt: number, now: number): number =>
  Math.max(1, Math.ceil((expiresAt - now) / MINUTE_MS))

/**
 * The order decides: trouble with the link comes before a connected phone, and that before the
 * list of phones.
 */
export function phoneStatusLine({ link, connected, phones }: PhoneCompanionStatus): string {
  if (link === 'signed-out') return 'Sign in to Jarn on this computer to pair a phone.'
  if (link === 'connecting') return 'Connecting…'
  if (link === 'error') return "Can't reach the pairing service. Retrying…"
  if (connected) return `Connected to ${connected}`
  return phones.length > 0 ? 'Open the Jarn app on your phone to connect.' : 'Waiting for your phone…'
}
