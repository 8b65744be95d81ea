/*
 * Renders the verdict on two flights that the caller has already chosen. If they are the same
 * object, one choice is listed; otherwise the heading gives the extra dollars and the time saved,
 * and both are listed.
 */
import { EntranceCard } from '../shared/entrance-card.tsx'
import { Eyebrow } from '../shared/eyebrow.tsx'
import { AirlineBadge } from './airline-badge.tsx'
import styles from './comparison-card.module.css'
import { duration, type Flight, totalOf } from './flights.ts'

interface ComparisonCardProps {
  /**
   * Compared with `best` by identity, so both must come from the same list.
   */
  cheapest: Flight
  /**
   * For the demo's list this is United at 8:15 AM: $264 against $240, and 275 minutes against 490,
   * so the heading says $24 more saves 3 h 35 min.
   */
  best: Flight
  visible: boolean
}

const Choice = ({ label, flight }: { label: string; flight: Flight }) => (
  <li>
    <small>{label}</small>
    <strong>
      <AirlineBadge airline={flight.airline} />
      {flight.airline}, {flight.leaves}
    </strong>
    <span>
      ${totalOf(flight)}, {duration(flight.minutes)}
    </span>
  </li>
)

/** Says which flight Jarn recommends, and what it costs and saves against the cheapest. */
export const ComparisonCard = ({ cheapest, best, visible }: ComparisonCardProps) => (
  <EntranceCard visible={visible} className={styles.comparison}>
    <Eyebrow>Compared, with a bag</Eyebrow>
    <h3>
      {best === cheapest
        ? 'The cheapest is also the best deal'
        : `$${totalOf(best) - totalOf(cheapest)} more saves you ${duration(cheapest.minutes - best.minutes)}`}
    </h3>
    <ul>
      <Choice label="Best deal" flight={best} />
      {best !== cheapest && <Choice label="Cheapest" flight={cheapest} />}
    </ul>
  </EntranceCard>
)
