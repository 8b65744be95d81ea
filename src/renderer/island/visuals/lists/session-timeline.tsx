// biome-ignore-all lint/suspicious/noArrayIndexKey: a step may repeat
import { classNames } from '../../../shared/class-names.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { relativeTime } from '../../activity/sessions.ts'
import { type ActivityEvent, friendlyStep } from '../../activity/steps.ts'
import text from '../../controls/text.module.css'
import kit from '../visuals.module.css'
import styles from './timeline.module.css'

const FOLD_CAP = 6

/**
 * The component keeps no state: the parent holds showAll and must update it when onShowAllChange
 * asks for the opposite value.
 */
interface SessionTimelineProps {
  events: ActivityEvent[]
  /**
   * While true, the last step is marked as live.
   */
  working: boolean
  showAll: boolean
  onShowAllChange(showAll: boolean): void
  now?: number
}

/** What a coding agent has done. Folded, it shows the latest steps. */
export function SessionTimeline({ events, working, showAll, onShowAllChange, now }: SessionTimelineProps) {
  // Events must run from oldest to newest, since the fold keeps the end of the list: of nine
  // events it shows the fourth to the ninth. Both branches end with the newest event, so the live
  // mark is on the same step whether folded or not.
  const shown = showAll ? events : events.slice(-FOLD_CAP)
  return (
    <div>
      <ol className={styles.activity} aria-label="Recent steps">
        {shown.length === 0 && <li>Nothing yet</li>}
        {shown.map(({ at, kind, line }, index) => (
          <li
            key={index}
            data-subagent={kind === 'subagent'}
            data-live={working && index === shown.length - 1}
          >
            <i />
            <span className={classNames(kit.grow, text.oneLine)}>{friendlyStep(line)}</span>
            {relativeTime(at, now)}
          </li>
        ))}
      </ol>
      {events.length > FOLD_CAP && (
        <Button tone="plain" small aria-expanded={showAll} onClick={() => onShowAllChange(!showAll)}>
          {showAll ? 'Show less' : `Show all ${events.length}`}
        </Button>
      )}
    </div>
  )
}
