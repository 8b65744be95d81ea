/*
 * Draws five bars whose heights follow a sound level.
 */
import { clamp } from '../../../shared/util/clamp.ts'
import styles from './voice.module.css'

const BAR_SHARES = [0.5, 0.8, 1, 0.7, 0.45]

/** `level` runs from 0 to 1. */
export function Wave({ level = 0 }: { level?: number }) {
  // The root lifts quiet sound: level 0.25 gives 0.5, so the middle bar scales to 0.2 + 0.8 × 0.5
  // = 0.6.
  const loudness = Math.sqrt(clamp(level, 0, 1))
  return (
    <span className={styles.wave} aria-hidden="true">
      {BAR_SHARES.map((share) => (
        <i key={share} style={{ scale: `1 ${0.2 + 0.8 * share * loudness}` }} />
      ))}
    </span>
  )
}
