import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import type { Rectangle } from '../../../../platform/screen.ts'
import type { ScreenTimelineEntry } from '../../../../shared/desktop/screen-timeline.ts'
import { scrubScreenText } from '../../../../shared/redaction/redact.ts'
import { fnv1a } from '../../../../shared/util/fnv1a.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { validItems } from '../../../../shared/util/valid-items.ts'
import type { ScreenRow } from '../privacy/sensitive-rows.ts'
import type { ScreenIdentity } from '../privacy/sensitive-screen.ts'
import { DIGEST_MAX_ITEMS, timelineDigest } from './digest.ts'
import { SKETCH_SIZE, sketchSimilarity, stateSketch } from './sketch.ts'

export const TIMELINE_RETENTION_MS = 24 * 60 * 60_000
const TIMELINE_MAX_ENTRIES = 300
const ENTRY_MAX_OBSERVATIONS = 8
const SAME_STATE_SIMILARITY = 0.85
/** An entry from further in the future was made while the clock was wrong. */
const FUTURE_SLACK_MS = 60_000

export interface TimelineObservation extends ScreenIdentity {
  at: number
  app: string
  elements: readonly ScreenRow[]
  observationId?: string
  /** A JPEG in base64, of the area `displayBounds`. */
  screenshot?: string
  displayBounds?: Rectangle
}

/** A web address without login, query and fragment, which may hold credentials. */
export function timelineUrl(address = ''): string | undefined {
  const url = URL.parse(address)
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return undefined
  return (url.origin + (url.pathname === '/' ? '' : url.pathname)).slice(0, 200)
}

function entryFromObservation(observation: TimelineObservation): ScreenTimelineEntry {
  const { at, elements, observationId } = observation
  const app = oneLine(observation.app, 80)
  const place = {
    bundle: oneLine(observation.bundle ?? '', 120),
    window: oneLine(scrubScreenText(observation.window ?? ''), 160),
    url: timelineUrl(observation.url),
  }
  return {
    id: randomUUID().replaceAll('-', '').slice(0, 12),
    at,
    lastSeen: at,
    seen: 1,
    app,
    ...presentFields(place),
    digest: timelineDigest(elements),
    count: elements.length,
    key: fnv1a(JSON.stringify([app, place])).toString(16),
    sketch: stateSketch(elements),
    ...(observationId && { observationIds: [observationId] }),
  }
}

const sameState = (one: ScreenTimelineEntry, other: ScreenTimelineEntry) =>
  one.key === other.key && sketchSimilarity(one.sketch, other.sketch) >= SAME_STATE_SIMILARITY

function onlyIn(texts: string[], others: string[]): string {
  const known = new Set(others.map((text) => text.toLowerCase()))
  const own = texts.filter((text) => !known.has(text.toLowerCase()))
  return own
    .slice(0, 4)
    .map((text) => `"${text}"`)
    .join(', ')
}

function describeChange(before: ScreenTimelineEntry | undefined, next: ScreenTimelineEntry): string {
  if (!before) return 'first state recorded'
  const [added, gone] = [onlyIn(next.digest, before.digest), onlyIn(before.digest, next.digest)]
  const growth = next.count - before.count
  const title = ({ window = '' }: ScreenTimelineEntry) => `"${oneLine(window, 50)}"`
  const parts = [
    before.app.toLowerCase() !== next.app.toLowerCase() && `app ${before.app || '?'} -> ${next.app || '?'}`,
    before.window !== next.window && `window ${title(before)} -> ${title(next)}`,
    before.url !== next.url && `url ${before.url ?? '(none)'} -> ${next.url ?? '(none)'}`,
    added && `new: ${added}`,
    gone && `gone: ${gone}`,
    growth && `elements ${before.count} -> ${next.count} (${growth > 0 ? '+' : ''}${growth})`,
  ]
  return oneLine(parts.filter(Boolean).join('; '), 320) || 'content changed'
}

/** Appends a new state to `entries`, or merges the observation into the last one. */
export function addToRing(entries: ScreenTimelineEntry[], observation: TimelineObservation) {
  const entry = entryFromObservation(observation)
  const last = entries.at(-1)
  if (!last || !sameState(last, entry)) {
    entry.change = describeChange(last, entry)
    entries.push(entry)
    return { entry, created: true }
  }
  last.lastSeen = Math.max(last.lastSeen, entry.at)
  last.seen++
  const id = observation.observationId
  if (id)
    last.observationIds = [...(last.observationIds ?? []).filter((each) => each !== id), id].slice(
      -ENTRY_MAX_OBSERVATIONS,
    )
  return { entry: last, created: false }
}

/** Returns the entries that are recent enough and within the size limit. */
export const prunedRing = (entries: readonly ScreenTimelineEntry[], now: number): ScreenTimelineEntry[] =>
  entries
    .filter(({ lastSeen }) => lastSeen >= now - TIMELINE_RETENTION_MS && lastSeen <= now + FUTURE_SLACK_MS)
    .slice(-TIMELINE_MAX_ENTRIES)

const text = (max: number) => z.string().transform((value) => value.slice(0, max))
const optionalText = (max: number) => text(max).optional().catch(undefined)
const list = <Item>(item: z.ZodType<Item>, max: number) =>
  validItems(item).transform((items) => items.slice(0, max))

const storedEntry = z.object({
  // The id names the thumbnail's file.
  id: z.string().regex(/^[\w-]{1,64}$/),
  at: z.number(),
  lastSeen: z.number(),
  seen: z.number(),
  count: z.number(),
  app: text(80),
  key: text(32),
  bundle: optionalText(120),
  window: optionalText(160),
  url: optionalText(200),
  change: optionalText(320),
  digest: list(z.string(), DIGEST_MAX_ITEMS),
  sketch: list(z.number(), SKETCH_SIZE),
  observationIds: list(z.string(), ENTRY_MAX_OBSERVATIONS).optional(),
  thumb: z.literal(true).optional().catch(undefined),
})

export const reviveEntry = (raw: unknown): ScreenTimelineEntry | undefined => storedEntry.safeParse(raw).data
