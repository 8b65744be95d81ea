import { trimmedText } from '../../util/cut-text.ts'
import { type JsonObject, numberOr } from '../../util/json.ts'
import { objectsOf, presentFields } from '../../util/present.ts'
import { cellText, fieldsOf } from './fields.ts'

export interface RecordsView {
  title: string
  /** Only `title` is checked. `meta`, `pill`, `tone`, `url` and `at` are as the producer wrote them. */
  items: (JsonObject & { title: string })[]
  more: number
}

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

export function recordsOf(visual: unknown): RecordsView | null {
  const { title, items, more } = fieldsOf(visual, 'records')
  const titled = objectsOf(items).filter(
    (item): item is RecordsView['items'][number] => !!trimmedText(item.title),
  )
  if (titled.length === 0) return null
  return {
    title: cellText(title),
    items: titled.slice(0, 20),
    more: Math.max(0, Math.floor(numberOr(more, 0))),
  }
}

const stepRow = ({ label, sub }: JsonObject, index: number): TimelineRow => ({
  id: `s${index}`,
  title: cellText(label, 60),
  ...presentFields({ detail: cellText(sub, 80) }),
})

const eventRow = ({ title, time, detail }: JsonObject, index: number): TimelineRow => ({
  id: `t${index}`,
  title: cellText(title, 60),
  time: cellText(time, 12),
  ...presentFields({ detail: cellText(detail, 80) }),
})

export function timelineOf(visual: unknown): TimelineRow[] | null {
  const { kind, items, events } = fieldsOf(visual, 'steps', 'timeline')
  const all = kind === 'steps' ? objectsOf(items).map(stepRow) : objectsOf(events).map(eventRow)
  const rows = all.filter(({ title, time }) => title && time !== '').slice(0, 6)
  return rows.length >= 2 ? rows : null
}

export function sourcesOf(visual: unknown): SourceRow[] | null {
  const rows = objectsOf(fieldsOf(visual, 'sources').items)
    .map(({ domain, title }) => ({
      domain: trimmedText(domain)
        .toLowerCase()
        .replace(/^www\./, '')
        .slice(0, 40),
      title: cellText(title, 60),
    }))
    .filter(({ domain, title }) => domain && title)
  return rows.length > 0 ? rows.slice(0, 4) : null
}
