// biome-ignore-all lint/suspicious/noArrayIndexKey: records have no identity but their position
import type { ComponentProps } from 'react'
import { secureAddress } from '../../../../shared/answers/addresses.ts'
import { cellText, labelText } from '../../../../shared/answers/visuals/fields.ts'
import { ITEMS_MAX, RECORD_TONES } from '../../../../shared/answers/visuals/lists.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { classNames } from '../../../shared/class-names.ts'
import { EvidenceLink } from '../evidence-link.tsx'
import { Pill } from '../pill.tsx'
import kit from '../visuals.module.css'
import { shortAgo } from './short-ago.ts'

const PILL_CHARS = 24
/**
 * Numbers below this are read as seconds: 1,700,000,000 becomes 1,700,000,000,000 milliseconds, in
 * November 2023. The price is that real millisecond stamps from before March 1973 are misread.
 */
const SECONDS_BELOW = 1e11

function RecordRow({ item, now }: { item: JsonObject; now: number }) {
  const [title, meta] = [labelText(item.title), labelText(item.meta)]
  // Models also write seconds, which would all lie in January 1970.
  const at = typeof item.at === 'number' && item.at < SECONDS_BELOW ? item.at * 1000 : item.at
  // Empty for anything that isn't a valid time after 1970 began. A non-empty age therefore proves
  // that `at` is a usable number, which the cast below and toISOString rely on.
  const age = shortAgo(at, now)
  const date = age && new Date(at as number)
  return (
    <li>
      <div className={kit.line}>
        <span className={kit.grow} title={title}>
          {secureAddress(item.url) ? <EvidenceLink url={item.url}>{title}</EvidenceLink> : title}
        </span>
        <Pill tone={RECORD_TONES.find((tone) => tone === item.tone)}>{cellText(item.pill, PILL_CHARS)}</Pill>
        {date && (
          <time className={kit.mono} dateTime={date.toISOString()} title={date.toLocaleString()}>
            {age}
          </time>
        )}
      </div>
      <small className={kit.sub} title={meta}>
        {meta}
      </small>
    </li>
  )
}

interface RecordListProps extends ComponentProps<'ul'> {
  items: JsonObject[]
  /**
   * Records that the caller had already left out before passing the items.
   */
  more?: number
  now?: number
}

export function RecordList(props: RecordListProps) {
  // The title is taken out of the props so that it becomes the first row, not the tooltip of the
  // list. One `now` serves all rows, so their ages agree.
  const { title, items, more = 0, now = Date.now(), className, ...root } = props
  const rows = items.filter((item) => trimmedText(item.title)).slice(0, ITEMS_MAX)
  if (rows.length === 0) return null
  // Counts every record that isn't drawn, whether untitled or beyond the cap. With more = 2.7 and
  // 8 rows left of 10 items, it is 2 + 2 = 4. A negative `more` counts as 0.
  const further = Math.max(0, Math.floor(more)) + items.length - rows.length
  return (
    <ul className={classNames(kit.panel, kit.rows, className)} data-slot="record-list" {...root}>
      {title && <li className={kit.sub}>{title}</li>}
      {rows.map((item, index) => (
        <RecordRow key={index} item={item} now={now} />
      ))}
      {further > 0 && <li className={kit.sub}>{further} more</li>}
    </ul>
  )
}
