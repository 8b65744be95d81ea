/*
 * Shows a project's activity as a summary, category tabs, a graph and rows grouped by phase. Plans
 * come from useProjectPlans and pass through buildProjectTimeline, then the tab filter, then the
 * limit on rows, and grouping comes last. The graph and the rows are drawn from the same groups,
 * so their orders agree. Marking or running a suggestion goes back through the hook, whose new
 * plans rebuild the list.
 */
import { useMemo, useState } from 'react'
import type { ProjectRoadmap } from '../../../../../shared/roadmap/roadmap.ts'
import { GlassTabs } from '../../../../ui/glass/controls/glass-tabs.tsx'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import { ProfileSection } from '../../rows/section.tsx'
import { BranchRail } from './branch-rail.tsx'
import {
  buildProjectTimeline,
  CATEGORIES,
  type Category,
  groupTimelineByPhase,
  type TimelineProject,
  timelineCounts,
  timelineSummary,
} from './entries.ts'
import styles from './timeline.module.css'
import { TimelineRow } from './timeline-row.tsx'
import { useProjectPlans } from './use-project-plans.ts'

const FIRST_SHOWN = 8
/**
 * With 60 entries the button first offers 40 more, on top of the 8 shown, and then the last 12.
 */
const MORE_SHOWN = 40
const TAB_LABELS = { all: 'All', cto: 'CTO', work: 'Work', report: 'Reports', milestone: 'Steps' }

interface ProjectTimelineProps extends TimelineProject {
  roadmap: ProjectRoadmap
}

/** What has happened on the project, beside a graph of how it came together. */
export function ProjectTimeline({ name, repoKey, path, roadmap }: ProjectTimelineProps) {
  const { plans, error, markStatus, runWithJarn } = useProjectPlans()
  const [category, setCategory] = useState<Category | 'all'>('all')
  const [shownMax, setShownMax] = useState(FIRST_SHOWN)
  // Creating one for each row would take most of the time that a long timeline needs.
  const [dayFormat] = useState(() => new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric' }))
  // The project's fields are listed one by one, because the object built inside is new on every
  // render and would defeat the memo.
  const entries = useMemo(
    () => buildProjectTimeline(plans, { name, repoKey, path }, roadmap),
    [plans, name, repoKey, path, roadmap],
  )
  const counts = timelineCounts(entries)
  const filled = CATEGORIES.filter((each) => counts[each] > 0)
  // The tab in use can run empty, for instance when its last suggestion is dismissed. Falling back
  // here without changing the state avoids an empty list, and the user's choice returns once the
  // category has entries again.
  const chosen = category !== 'all' && counts[category] === 0 ? 'all' : category
  const listed = chosen === 'all' ? entries : entries.filter((entry) => entry.category === chosen)
  // The cut comes before the grouping, so the limit covers the newest entries across the phases,
  // not a number per phase. Grouping can then put an older open suggestion above newer decided
  // ones.
  const groups = groupTimelineByPhase(listed.slice(0, shownMax))
  // The rail needs the order of the rows on the page, which differs from that of the listed
  // entries once they are grouped.
  const inOrder = groups.flatMap((group) => group.entries)

  return (
    <ProfileSection title="Activity">
      <div className={styles.timeline}>
        {entries.length === 0 && <p className={text.note}>Nothing has happened on this project yet.</p>}
        {entries.length > 0 && <p className={text.note}>{timelineSummary(entries)}</p>}
        {filled.length > 1 && (
          <GlassTabs
            size="sm"
            aria-label="Activity to show"
            options={(['all', ...filled] as const).map((value) => ({
              value,
              label: (
                <>
                  {TAB_LABELS[value]} <small>{counts[value]}</small>
                </>
              ),
            }))}
            value={chosen}
            onValueChange={setCategory}
          />
        )}
        <div className={styles.stream}>
          <BranchRail entries={inOrder} />
          {groups.map((group) => (
            <section key={group.phase} aria-label={group.phase}>
              <h3>{group.phase}</h3>
              <ul>
                {group.entries.map((entry) => (
                  <TimelineRow
                    key={entry.id}
                    entry={entry}
                    dayFormat={dayFormat}
                    onRun={() => runWithJarn(entry)}
                    onMark={(status) => markStatus(entry, status)}
                  />
                ))}
              </ul>
            </section>
          ))}
        </div>
        {listed.length > shownMax && (
          <Button small tone="plain" onClick={() => setShownMax(shownMax + MORE_SHOWN)}>
            Show {Math.min(MORE_SHOWN, listed.length - shownMax)} more
          </Button>
        )}
        <p className={text.note} data-tone="danger" role="status">
          {error}
        </p>
      </div>
    </ProfileSection>
  )
}
