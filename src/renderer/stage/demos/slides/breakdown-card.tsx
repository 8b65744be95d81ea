/*
 * Lists the respiration stages as a card and derives from `current` which entries are lit and
 * which one has the focus.
 */
import { EntranceCard } from '../shared/entrance-card.tsx'
import styles from './breakdown-card.module.css'
import { RESPIRATION_STAGES, type RespirationStageId } from './respiration.ts'

interface BreakdownCardProps {
  visible: boolean
  /** The stage that Jarn explains. It stays lit, as do those before it. */
  current?: RespirationStageId | 'all'
}

/** Explains the slide's diagram stage by stage. */
export function BreakdownCard({ visible, current }: BreakdownCardProps) {
  // For "cycle" this is 1, so entries 0 and 1 are lit. For "all" or undefined it is -1, which
  // lights nothing by index; "all" is therefore checked separately below.
  const reached = RESPIRATION_STAGES.findIndex(({ id }) => id === current)
  return (
    <EntranceCard visible={visible} className={styles.breakdown}>
      <h3>Stage-by-Stage ATP Yield</h3>
      <ul>
        {RESPIRATION_STAGES.map(({ id, tone, badge, name, about }, i) => (
          <li
            key={id}
            data-tone={tone}
            data-lit={current === 'all' || i <= reached || undefined}
            data-focus={id === current || undefined}
          >
            <strong>{name}</strong>
            <b>{badge}</b>
            <p>{about}</p>
          </li>
        ))}
      </ul>
    </EntranceCard>
  )
}
