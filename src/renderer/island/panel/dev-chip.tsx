import { useDevBadge, useDevBuild } from '../pages/profile/dev-build/dev-build.ts'
import styles from './dev-chip.module.css'

function Chip() {
  const { isShown, isLoading } = useDevBadge()
  return isShown && !isLoading && <span className={styles.chip}>DEV</span>
}

/** Marks the notch of a development build that does not use the production backend. */
export const DevChip = () => useDevBuild().isTestBackend && <Chip />
