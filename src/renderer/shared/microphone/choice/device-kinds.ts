// What kind of device a label names. The system's facts decide; name patterns stand in where they are missing.

import type { AudioInputFacts, AudioTransport } from '../../../../shared/ipc/audio.ts'
import { isBuiltInName, isWirelessName } from '../../../../shared/voice/microphone-names.ts'

export type Facts = AudioInputFacts | null

/** As likely wired as wireless. */
export const WIRELESS_WEAK_RE = /headset|jabra|bose|sony|soundcore|galaxy/i
const VIRTUAL_INPUT_RE = /blackhole|soundflower|loopback|aggregate|virtual|zoomaudio|teams audio|krisp|obs\b/i

export function transportOf(label: string, facts: Facts): AudioTransport | null {
  if (!facts || !label) return null
  const coreName = label
    .replace(/\s*\([^()]*\)\s*$/, '')
    .trim()
    .toLowerCase()
  const entry = Object.entries(facts.transports).find(([name]) => name.trim().toLowerCase() === coreName)
  return entry?.[1] ?? null
}

export function isWireless(label: string, facts: Facts): boolean {
  const transport = transportOf(label, facts)
  return transport ? transport === 'bluetooth' : isWirelessName(label)
}

export function isBuiltIn(label: string, facts: Facts): boolean {
  const transport = transportOf(label, facts)
  if (transport) return transport === 'builtin'
  return isBuiltInName(label) && !isWirelessName(label) && !WIRELESS_WEAK_RE.test(label)
}

const LID_CLOSED_RANKS = { usb: 0, other: 1, bluetooth: 2, builtin: null, virtual: null }

/** Lower is better. Null for an input that cannot stand in for the microphone under a closed lid. */
export function lidClosedRank(label: string, facts: Facts): number | null {
  const transport = transportOf(label, facts)
  if (transport) return LID_CLOSED_RANKS[transport]
  if (isBuiltInName(label) || VIRTUAL_INPUT_RE.test(label)) return null
  return LID_CLOSED_RANKS[isWirelessName(label) ? 'bluetooth' : 'other']
}
