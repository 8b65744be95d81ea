/*
 * Shows up to three of the latest entries of a project's history, with a date heading wherever the
 * day changes. AnswerTimeline drops unusable entries, sorts the rest and hands each one to Entry,
 * which looks up its glyph and label by kind. Filtering has to come first, since the later date
 * formatting relies on valid time stamps.
 */
import {
  Bookmark,
  Diamond,
  GitCommitHorizontal,
  GitPullRequestArrow,
  type LucideIcon,
  RefreshCw,
  ShieldCheck,
  SquareCheck,
} from 'lucide-react'
import type { AnswerTimelineEntry } from '../../../../shared/island/records.ts'
import { classNames } from '../../../shared/class-names.ts'
import { EvidenceLink } from '../evidence-link.tsx'
import { joined } from '../labels.ts'
import kit from '../visuals.module.css'
import styles from './timeline.module.css'

const SHOWN_ENTRIES = 3
/**
 * Only hashes of 12 to 40 hex digits are cut to seven characters, and only for commits. A shorter
 * revision or a tag name is printed whole; the full text is in the tooltip either way.
 */
const COMMIT_HASH = /^[\da-f]{12,40}$/i

const KINDS = new Map<string, [label: string, Glyph: LucideIcon]>([
  ['commit', ['Commit', GitCommitHorizontal]],
  ['pull-request', ['Pull request', GitPullRequestArrow]],
  ['audit', ['Audit', ShieldCheck]],
  ['correction', ['Correction', RefreshCw]],
  ['decision', ['Decision', Diamond]],
  ['memory', ['Memory', Bookmark]],
])

/**
 * The day in the viewer's own locale and time zone. The same string is printed and compared, so
 * two entries share a heading exactly when their printed dates are equal.
 */
const dayOf = ({ timestamp }: AnswerTimelineEntry) =>
  new Date(timestamp).toLocaleDateString(undefined, { dateStyle: 'medium' })

function Entry({ entry }: { entry: AnswerTimelineEntry }) {
  const { kind, title, detail, source, timestamp, project, revision, status, url } = entry
  // A kind that is not in the map is still shown, as a plain event.
  const [label, Glyph] = KINDS.get(kind) ?? ['Event', SquareCheck]
  const tooltip = [title, detail, source, new Date(timestamp).toLocaleString()].filter(Boolean).join(' — ')
  return (
    <div className={styles.entry}>
      <span title={label}>
        <Glyph size={18} strokeWidth={1.6} aria-hidden="true" />
      </span>
      <p className={kit.grow} title={tooltip}>
        {title}
        <small className={kit.sub}>
          {/* A card of memories says by its title what they are. */}
          {joined(kind !== 'memory' && label, project)}
          {revision && ' · '}
          {revision && (
            <code className={kit.mono} title={revision}>
              {kind === 'commit' && COMMIT_HASH.test(revision) ? revision.slice(0, 7) : revision}
            </code>
          )}
          {status && ` · ${status}`}
        </small>
      </p>
      <small className={kit.sub}>
        <EvidenceLink url={url}>Open source ↗</EvidenceLink>
      </small>
    </div>
  )
}

/** The newest entries of a project's history. */
export function AnswerTimeline({ entries }: { entries: AnswerTimelineEntry[] }) {
  // An invalid date yields NaN, which fails the comparison; toISOString would throw on it further
  // down. Zero and earlier times are dropped too. filter returns a new array, so sorting in place
  // leaves the caller's entries untouched. The "more" line counts usable entries only.
  const usable = entries
    .filter(({ title, timestamp }) => title && new Date(timestamp).getTime() > 0)
    .sort((one, other) => other.timestamp - one.timestamp)
  if (usable.length === 0) return null
  return (
    <ol className={classNames(kit.panel, kit.padded, kit.stack)} aria-label="Project history, newest first">
      {usable.slice(0, SHOWN_ENTRIES).map((entry, index) => (
        <li key={entry.id}>
          {(index === 0 || dayOf(entry) !== dayOf(usable[index - 1]!)) && (
            <time
              className={classNames(kit.mono, styles.day)}
              dateTime={new Date(entry.timestamp).toISOString()}
            >
              {dayOf(entry)}
            </time>
          )}
          <Entry entry={entry} />
        </li>
      ))}
      {usable.length > SHOWN_ENTRIES && <li className={kit.sub}>{usable.length - SHOWN_ENTRIES} more</li>}
    </ol>
  )
}
