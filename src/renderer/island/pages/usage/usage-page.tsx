/*
 * Shows the user's asks as a total, a graph by week and columns by day. The page loads one series,
 * from the samples during the tour and from the account otherwise, and content() picks between
 * charts, nothing, an error and an empty note. Charts derives both drawings from that one series.
 * Hovering a day in the graph replaces the note beside the total until the pointer leaves.
 */
import { useMemo, useState } from 'react'
import type { UsageDay } from '../../../../shared/backend/protocol/usage.ts'
import { countOf } from '../../../../shared/util/words.ts'
import { GlassTabs } from '../../../ui/glass/controls/glass-tabs.tsx'
import { Button } from '../../../ui/kit/controls/button.tsx'
import text from '../../controls/text.module.css'
import { NumberTicker } from '../../visuals/figures/number-ticker.tsx'
import { EmptyState } from '../entries/empty-state.tsx'
import profile from '../profile/profile.module.css'
import { PageHead } from '../rows/page-head.tsx'
import { ProfileSection } from '../rows/section.tsx'
import { useFetched } from '../rows/use-fetched.ts'
import { useTourDemo } from '../tour-samples/tour-demo.ts'
import { tourDemoUsage } from '../tour-samples/usage.ts'
import { ActivityGraph } from './activity-graph.tsx'
import type { ActivityCell } from './activity-weeks.ts'
import { DayColumns } from './day-columns.tsx'
import styles from './usage.module.css'
import { bucketDaily, fetchUsageSeries, USAGE_DAYS } from './usage-series.ts'

/**
 * The values are strings because the tabs hand back a string, which is turned into a number for
 * bucketDaily.
 */
const PERIODS = ['7', '14', '30'].map((value) => ({ value, label: `${value} days` }))

/**
 * Adds up the whole series, whatever period is chosen for the columns.
 */
const sum = (series: UsageDay[], count: 'completed' | 'failed') =>
  series.reduce((total, day) => total + day[count], 0)

function Charts({ series }: { series: UsageDay[] }) {
  // Null while no day is pointed at; the note then tells how many asks were done and not done.
  const [hovered, setHovered] = useState<ActivityCell | null>(null)
  // Kept between renders, because a new list would make ActivityGraph lay out its weeks again on
  // each hover.
  const points = useMemo(
    () => series.map(({ date, completed, failed }) => ({ date, value: completed + failed })),
    [series],
  )
  const [period, setPeriod] = useState('14')
  // The columns count asks by kind, while the graph above counts done and failed ones, so the two
  // read different fields of the same rows.
  const buckets = useMemo(() => bucketDaily(series, Number(period)), [series, period])
  const done = sum(series, 'completed')
  const failed = sum(series, 'failed')

  return (
    <>
      <ProfileSection title={`Last ${USAGE_DAYS} days`}>
        <div className={styles.card}>
          <p className={styles.total}>
            <NumberTicker value={done + failed} />
            <span className={text.note}>
              {hovered
                ? `${hovered.label}: ${countOf(hovered.value, 'ask')}`
                : `${done + failed === 1 ? 'ask' : 'asks'}, ${done} done and ${failed} not done`}
            </span>
          </p>
          <ActivityGraph points={points} days={USAGE_DAYS} hovered={hovered?.date} onHover={setHovered} />
        </div>
      </ProfileSection>
      <ProfileSection title="Day by day">
        <div className={styles.card}>
          <GlassTabs
            size="sm"
            className={styles.period}
            aria-label="Period"
            options={PERIODS}
            value={period}
            onValueChange={setPeriod}
          />
          <DayColumns buckets={buckets} />
        </div>
      </ProfileSection>
    </>
  )
}

/** How much the user has asked of Jarn, by day. */
export function UsagePage({ onBack }: { onBack(): void }) {
  // Read before the fetch below, whose callback uses it to choose the source.
  const isTour = useTourDemo()
  const {
    value: series,
    isLoading,
    isUnavailable,
    reload,
  } = useFetched<UsageDay[]>(
    () => (isTour ? Promise.resolve(tourDemoUsage(Date.now())) : fetchUsageSeries()),
    [],
  )

  function content() {
    // Rows come first: while there are any, neither a running load nor a failed read hides the
    // charts. The test is for rows and not for use, so a series of zeros still draws charts.
    if (series.length > 0) return <Charts series={series} />
    // Shows nothing yet, so that the empty note does not flash before the answer is there.
    if (isLoading) return null
    if (isUnavailable)
      return (
        <EmptyState title="Your usage could not be read" about="Jarn could not reach your account.">
          <Button onClick={reload}>Try again</Button>
        </EmptyState>
      )
    return <EmptyState title="Nothing yet" about="Ask Jarn something, and its day shows here." />
  }

  return (
    <div className={profile.page}>
      <PageHead title="Usage" backTo="Profile" onBack={onBack} />
      {content()}
    </div>
  )
}
