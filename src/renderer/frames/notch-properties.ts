/*
 * Turns an untyped message into a partial set of figure properties. Numbers and flags take
 * separate passes, and a property the message doesn't name stays absent, so the caller can tell
 * "not sent" from 0 or false.
 */
import { clamp } from '../../shared/util/clamp.ts'
import type { NotchProperties } from '../shared/character/messages.ts'

const RANGES = {
  expression: [0, 6],
  viseme: [0, 7],
  level: [0, 100],
  lookX: [-100, 100],
  lookY: [-100, 100],
} as const
const FLAGS = ['talking', 'tracking', 'asleep', 'attention', 'peek', 'hungry'] as const

/** Returns the properties that a "jarn-notch-set" message names, each brought into its range. */
export function readNotchProperties(message: Record<string, unknown>): Partial<NotchProperties> {
  const properties: Partial<NotchProperties> = {}
  for (const name of Object.keys(RANGES) as (keyof typeof RANGES)[]) {
    if (!(name in message)) continue
    // Text such as 'many', undefined and infinities become 0, which lies inside each range.
    const number = Number(message[name])
    const value = Number.isFinite(number) ? number : 0
    const [least, most] = RANGES[name]
    // Expression and viseme take whole numbers, so 2.6 becomes 3, while a level of 2.6 stays.
    properties[name] = clamp(
      name === 'expression' || name === 'viseme' ? Math.round(value) : value,
      least,
      most,
    )
  }
  for (const name of FLAGS) if (name in message) properties[name] = Boolean(message[name])
  return properties
}
