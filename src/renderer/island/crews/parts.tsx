/*
 * Holds the pieces that a crew's row and its card have in common, so that both start with the same
 * head. The tone goes into a data attribute, and the stylesheet can pick the colour from that.
 */
import text from '../controls/text.module.css'
import { ToolTile } from '../tiles/tool-tile.tsx'
import type { CrewTone } from './crew-model.ts'
import styles from './crews.module.css'

export const ToneDot = ({ tone }: { tone: CrewTone }) => <span className={styles.dot} data-tone={tone} />

/** The top of a crew's row or card. */
export const CrewHead = ({ title, goal, tone }: { title: string; goal: string; tone: CrewTone }) => (
  <header className={styles.head}>
    <ToolTile label="Jarn" size={28} />
    <span className={styles.lines}>
      <strong className={text.oneLine}>{title}</strong>
      <small className={text.oneLine} title={goal}>
        {goal}
      </small>
    </span>
    <ToneDot tone={tone} />
  </header>
)
