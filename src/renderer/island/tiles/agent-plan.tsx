/*
 * Draws an agent's plan as a list of steps with a count and a progress bar above it. A row's
 * status string selects its glyph, its spoken word and whether it carries a visible tag, and a
 * status without an entry is drawn as still to come. The mark and the bar are exported and also
 * work on their own.
 */
import type { ComponentProps } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { SpinnerGlyph, XIcon } from '../../shared/icons/glyphs.tsx'
import { CheckIcon, MinusIcon } from '../../shared/icons/line-icons.tsx'
import text from '../controls/text.module.css'
import styles from './tiles.module.css'

export interface AgentPlanRow {
  id: string
  label: string
  /** The condition under which the row is done. */
  detail?: string
  /** "done", "running", "failed", "skipped" or "needs_you"; any other row is still to come. */
  status: string
}

/**
 * Keys are the raw statuses and values the words shown or read out. A new status needs an entry
 * here, or its row reads "to do".
 */
const AGENT_PLAN_STATUS_WORDS = new Map([
  ['done', 'done'],
  ['running', 'in progress'],
  ['failed', 'failed'],
  ['skipped', 'skipped'],
  ['needs_you', 'needs you'],
])
/**
 * These get a visible tag as well as a glyph.
 */
const TAGGED = ['needs_you', 'failed', 'skipped']

const GLYPHS = new Map([
  ['done', <CheckIcon key="done" strokeWidth={3} />],
  ['running', <SpinnerGlyph key="running" />],
  ['failed', <XIcon key="failed" width={8} height={8} />],
  ['skipped', <MinusIcon key="skipped" width={9} height={9} />],
])

export const Mark = ({ status }: { status: string }) => (
  <span className={styles.mark} data-status={status} aria-hidden="true">
    {GLYPHS.get(status) ?? <i />}
  </span>
)

/** Without a `percent` the bar is indeterminate. */
export function ProgressBar({ percent, ...bar }: { percent?: number } & ComponentProps<'div'>) {
  // Undefined has to stay undefined, since rounding it would give NaN, while 0 is a known value.
  // The spoken value is rounded and the width isn't: 1 of 3 steps gives 33 and a width of 33.33…%.
  const value = percent === undefined ? undefined : Math.round(percent)
  return (
    <div
      className={styles.bar}
      role="progressbar"
      aria-valuenow={value}
      data-known={value !== undefined}
      {...bar}
    >
      <span style={percent === undefined ? undefined : { width: `${percent}%` }} />
    </div>
  )
}

/**
 * The status word stands in a tag hidden from screen readers and again in text for them alone, so
 * they don't read it twice.
 */
function PlanRow({ row: { label, detail, status }, onOpen }: { row: AgentPlanRow; onOpen?: () => void }) {
  const word = AGENT_PLAN_STATUS_WORDS.get(status) ?? 'to do'
  // A row that can't be opened is a plain `div`, so it takes no keyboard focus and isn't announced
  // as a button.
  const Row = onOpen ? 'button' : 'div'
  return (
    <li>
      <Row
        type={onOpen && 'button'}
        className={styles.planRow}
        title={`${label}, ${word}`}
        data-status={status}
        onClick={onOpen}
      >
        <Mark status={status} />
        <span className={classNames(styles.planLabel, !detail && text.oneLine)}>
          {label}
          {detail && <small>Done when {detail}</small>}
        </span>
        {TAGGED.includes(status) && (
          <span className={text.tag} aria-hidden="true">
            {word}
          </span>
        )}
        <span className={text.spokenOnly}>{word}</span>
      </Row>
    </li>
  )
}

interface AgentPlanProps extends ComponentProps<'div'> {
  rows: AgentPlanRow[]
  /** Closes the plan and marks it as ended. */
  summary?: string
  /** Replaces both the count and the progress bar. */
  counter?: string
  /**
   * A row opens only when this returns true and `onOpenRow` is given; with either one missing, no
   * row is a button.
   */
  canOpen?(id: string): boolean
  onOpenRow?(id: string): void
}

export function AgentPlan(props: AgentPlanProps) {
  // `title` is taken out here so that it becomes the heading and doesn't also land on the root
  // element as a tooltip.
  const { rows, title = 'Plan', summary, counter, canOpen, onOpenRow, className, ...root } = props
  // Counts "done" alone, so a plan with skipped or failed rows doesn't reach 100 percent. With 3
  // rows, one done and one skipped, the count is "1 of 3". An empty plan gives 0 instead of
  // dividing by zero, so its bar is empty and not indeterminate.
  const done = rows.filter(({ status }) => status === 'done').length
  const count = `${done} of ${rows.length}`
  return (
    <div className={classNames(styles.plan, className)} data-ended={Boolean(summary)} {...root}>
      <div className={styles.planHead}>
        <strong className={text.oneLine}>{title}</strong>
        <span className={text.note}>{counter ?? count}</span>
      </div>
      {counter === undefined && (
        <ProgressBar
          percent={rows.length && (done / rows.length) * 100}
          aria-label={`${title} progress`}
          aria-valuetext={`${count} steps`}
        />
      )}
      <ol>
        {rows.map((row) => (
          <PlanRow
            key={row.id}
            row={row}
            onOpen={onOpenRow && canOpen?.(row.id) ? () => onOpenRow(row.id) : undefined}
          />
        ))}
      </ol>
      {summary && (
        <p role="status" className={text.note}>
          {summary}
        </p>
      )}
    </div>
  )
}
