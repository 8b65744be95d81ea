/*
 * Shows a ranked list of tasks under a headline, with tabs when both work and personal tasks are
 * in it. The result comes from the bridge through useFetched, and Refresh runs the same fetch
 * again. A failed call is turned into an ordinary result, so the drawer has one path for drawing
 * both. The tasks keep the order in which they arrive.
 */
import { useState } from 'react'
import type { PrioritizedTask, PrioritizeResult } from '../../../shared/daily/priorities.ts'
import { classNames } from '../../shared/class-names.ts'
import { GlassTabs } from '../../ui/glass/controls/glass-tabs.tsx'
import { BareButton, Button } from '../../ui/kit/controls/button.tsx'
import { Shimmer } from '../controls/shimmer.tsx'
import text from '../controls/text.module.css'
import { useFetched } from '../pages/rows/use-fetched.ts'
import styles from './quick-tools.module.css'

/**
 * The tab choice adds 'all' to the buckets a task can have, so no item carries it.
 */
type Bucket = 'all' | PrioritizedTask['bucket']

const URGENCY_LABELS = { overdue: 'Overdue', today: 'Today', upcoming: 'Upcoming' }
const BUCKET_LABELS: Record<Bucket, string> = { all: 'All', work: 'Work', personal: 'Personal' }

async function prioritize(): Promise<PrioritizeResult> {
  try {
    return await window.jarnDaily.prioritize()
  } catch {
    // With the failure as headline and no items, the drawer shows the message, no tabs and no
    // list, and Refresh stays there for another try.
    const headline = 'Could not prioritize tasks right now.'
    return { ok: false, generatedAt: Date.now(), headline, items: [] }
  }
}

/** What waits for the user, the most urgent first. A press hands the task to Jarn. */
export function PrioritiesDrawer() {
  const { value: result, isLoading, reload } = useFetched<PrioritizeResult | null>(prioritize, null)
  const [bucket, setBucket] = useState<Bucket>('all')
  // Null means that no result has come yet. A failure is not null, so it does not leave the
  // shimmer standing.
  if (!result)
    return (
      <p className={styles.headline} role="status">
        <Shimmer text="Looking at your projects, meetings and tasks…" />
      </p>
    )

  const { headline, items } = result
  // Counts over all items, not the shown ones, so the numbers on the tabs stay put when the user
  // switches. Three work and two personal tasks give "All 5", "Work 3" and "Personal 2".
  const countOfBucket = (each: Bucket) =>
    items.filter((item) => each === 'all' || item.bucket === each).length
  const isMixed = countOfBucket('work') > 0 && countOfBucket('personal') > 0
  // The chosen bucket outlives a refresh. If the new result holds only work tasks while 'personal'
  // is chosen, the tabs are hidden, and filtering would leave an empty list with no way back. So
  // the choice counts only while both kinds are present.
  const shown = isMixed && bucket !== 'all' ? items.filter((item) => item.bucket === bucket) : items
  return (
    <div className={styles.drawer}>
      <div className={styles.headline}>
        <p role="status">{headline}</p>
        <Button small tone="plain" disabled={isLoading} focusableWhenDisabled onClick={reload}>
          Refresh
        </Button>
      </div>
      {isMixed && (
        <GlassTabs
          aria-label="Kind of task"
          size="sm"
          options={(['all', 'work', 'personal'] as const).map((value) => ({
            value,
            label: `${BUCKET_LABELS[value]} ${countOfBucket(value)}`,
          }))}
          value={bucket}
          onValueChange={setBucket}
        />
      )}
      {shown.length > 0 && (
        <ol className={styles.list}>
          {shown.map(({ id, title, subtitle, urgency, ask }) => (
            <li key={id}>
              <BareButton
                className={styles.item}
                title="Let Jarn do this"
                onClick={() => window.jarnIsland.submitAsk(ask)}
              >
                <span className={styles.title}>{title}</span>
                <small data-urgency={urgency}>{URGENCY_LABELS[urgency]}</small>
                {subtitle && <span className={classNames(styles.below, text.oneLine)}>{subtitle}</span>}
              </BareButton>
            </li>
          ))}
        </ol>
      )}
    </div>
  )
}
