import { ATTRIBUTION_KEYS } from '../../../shared/analytics/attribution.ts'
import { EVENT_ENUM_LABELS, type EventProperties } from '../../../shared/analytics/events.ts'
import { isToken, redactKey, redactText } from '../../../shared/redaction/scrub/scrub.ts'

/** The campaign parameters of a link. */
export const AD_ATTRIBUTION_KEYS = ATTRIBUTION_KEYS.filter((key) => key !== 'ph_did')

export const STRING_MAX = 200
const LIST_MAX = 20
const LIST_ITEM_MAX = 64
/** Campaigns are named by whoever runs them, often in several words. */
const PROSE_OK_KEYS: ReadonlySet<string> = new Set(AD_ATTRIBUTION_KEYS)
/** The profile properties that may hold free text. */
const NAME_KEYS = ['$email', '$name', '$first_name']
const WARNED_KEYS_MAX = 50

const refusedKeys = new Set<string>()

/** Warns once that a property is dropped. */
function refuseProse(key: string): void {
  if (refusedKeys.has(key) || refusedKeys.size >= WARNED_KEYS_MAX) return
  refusedKeys.add(key)
  console.warn(`[jarn-analytics] property "${redactKey(key)}" dropped: it holds free text`)
}

/** Whether the text contains no secret, address or user path. */
const isHarmless = (text: string) => redactText(text) === text

function isCleanItem(item: unknown): boolean {
  return typeof item === 'string' && item.length <= LIST_ITEM_MAX && isToken(item) && isHarmless(item)
}

/** Returns the whole value or nothing, because a truncated or masked text would count as a distinct value. */
function scrubProperty(key: string, value: unknown): unknown {
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  if (typeof value === 'string') {
    if (value === '' || value.length > STRING_MAX) return undefined
    if (isToken(value) || PROSE_OK_KEYS.has(key)) return isHarmless(value) ? value : undefined
    refuseProse(key)
  }
  if (!Array.isArray(value)) return undefined
  const items = value.slice(0, LIST_MAX)
  if (items.every(isCleanItem)) return items
  refuseProse(key)
  return undefined
}

/** Keeps the properties that may leave this machine: enum values, numbers, booleans and short lists. */
export function scrub(properties: EventProperties = {}): EventProperties {
  const clean = Object.entries(properties).map(([key, value]) => [key, scrubProperty(key, value)] as const)
  return Object.fromEntries(clean.filter(([, value]) => value !== undefined))
}

/** Like `scrub`, but allows the person's name and e-mail address. */
export function profileProps(properties: EventProperties): EventProperties {
  const names = NAME_KEYS.map((key) => [key, properties[key]] as const).filter(
    ([, name]) => typeof name === 'string' && name !== '' && name.length <= STRING_MAX,
  )
  const rest = Object.fromEntries(Object.entries(properties).filter(([key]) => !NAME_KEYS.includes(key)))
  return { ...scrub(rest), ...Object.fromEntries(names) }
}

/** Maps values to their analytics labels. */
export function canonicalEnumLabels(event: string, properties: EventProperties = {}): EventProperties {
  const labels = Object.hasOwn(EVENT_ENUM_LABELS, event) && EVENT_ENUM_LABELS[event]
  if (!labels) return properties
  const named = { ...properties }
  for (const [key, names] of Object.entries(labels)) {
    const value = named[key]
    if (typeof value === 'string' && Object.hasOwn(names, value)) named[key] = names[value]
  }
  return named
}
