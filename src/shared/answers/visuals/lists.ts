import { clamp } from '../../util/clamp.ts'
import { trimmedText } from '../../util/cut-text.ts'
import { asObject, type JsonObject, numberOr } from '../../util/json.ts'
import { listOf, objectsOf, presentFields } from '../../util/present.ts'
import { siteHost } from '../../util/site-host.ts'
import { cellText, fieldsOf, labelText } from './fields.ts'

export interface RecordsView {
  title: string
  /** Only `title` is checked. `meta`, `pill`, `tone`, `url` and `at` are as the producer wrote them. */
  items: (JsonObject & { title: string })[]
  more: number
}

/** More than the planner is asked for, since a list that ends early would mislead. */
export const ITEMS_MAX = 100

export const RECORD_TONES = ['neutral', 'good', 'warn', 'danger', 'accent'] as const
export type Tone = (typeof RECORD_TONES)[number]

export interface TimelineRow {
  id: string
  title: string
  time?: string
  detail?: string
}

export interface SourceRow {
  domain: string
  title: string
}

export const FRAME_AREAS = ['top', 'left', 'main', 'right', 'bottom'] as const

/** An entry of a "layers", "outline", "chips" or "frame" visual. */
export interface LabelledItem {
  label: string
  sub: string
  depth: number
  area: (typeof FRAME_AREAS)[number]
}

/** Also reads entries that are bare texts, and entries that a model listed as `nodes`. */
export function itemsOf(visual: unknown): LabelledItem[] {
  const { items, nodes } = asObject(visual) ?? {}
  return listOf(items ?? nodes)
    .map((entry) => asObject(entry) ?? { label: entry })
    .map(({ label, sub, depth, area }) => ({
      label: labelText(label, 80),
      sub: labelText(sub, 140),
      depth: clamp(Math.round(numberOr(depth, 0)), 0, 2),
      area: FRAME_AREAS.find((each) => each === area) ?? 'main',
    }))
    .filter(({ label }) => label)
    .slice(0, ITEMS_MAX)
}

export function recordsOf(visual: unknown): RecordsView | null {
  const { title, items, more } = fieldsOf(visual, 'records')
  const titled = objectsOf(items).filter(
    (item): item is RecordsView['items'][number] => !!trimmedText(item.title),
  )
  if (titled.length === 0) return null
  return {
    title: cellText(title),
    items: titled.slice(0, ITEMS_MAX),
    more: Math.max(0, Math.floor(numberOr(more, 0))) + Math.max(0, titled.length - ITEMS_MAX),
  }
}

// Instructions and dates that are cut short would mislead, so the limits are those of a whole answer's steps.
const TITLE_MAX = 140
const DETAIL_MAX = 400
const TIME_MAX = 24

/** A step's own number would stand beside the one that the timeline gives it. */
const withoutNumber = (label: string, number: number) =>
  label.replace(/^(\d+)[.)]\s+/, (marker, own) => (Number(own) === number ? '' : marker))

const stepRow = ({ label, sub }: JsonObject, index: number): TimelineRow => ({
  id: `s${index}`,
  title: withoutNumber(cellText(label, TITLE_MAX), index + 1),
  ...presentFields({ detail: cellText(sub, DETAIL_MAX) }),
})

/** The time is empty when the event has none of its own. */
const eventRow = ({ title, time, detail }: JsonObject, index: number): TimelineRow => ({
  id: `t${index}`,
  title: cellText(title, TITLE_MAX),
  time: time === title ? '' : cellText(time, TIME_MAX),
  ...presentFields({ detail: cellText(detail, DETAIL_MAX) }),
})

export function timelineOf(visual: unknown): TimelineRow[] | null {
  const { kind, items, events } = fieldsOf(visual, 'steps', 'timeline')
  const all = kind === 'steps' ? objectsOf(items).map(stepRow) : objectsOf(events).map(eventRow)
  const rows = all.filter(({ title }) => title).slice(0, ITEMS_MAX)
  return rows.length > 0 ? rows : null
}

export function sourcesOf(visual: unknown): SourceRow[] | null {
  const rows = objectsOf(fieldsOf(visual, 'sources').items)
    .map(({ domain, title }) => ({
      domain: (siteHost(trimmedText(domain)) || trimmedText(domain))
        .toLowerCase()
        .replace(/^www\./, '')
        .slice(0, 40),
      title: labelText(title, 60),
    }))
    .filter(({ domain, title }) => domain && title)
  return rows.length > 0 ? rows.slice(0, 4) : null
}
