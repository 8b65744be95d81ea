import { countOf } from '../../../../shared/util/words.ts'
import { useAppIcon } from '../../../shared/icons/app-icon.ts'
import { useSiteFavicon } from '../../../shared/icons/favicon.ts'
import { Picture } from '../../../shared/icons/picture.tsx'
import styles from './entries.module.css'

interface AppTileProps {
  /** An app's name or bundle id, or a folder's path. */
  iconKey: string
  /** Tried when `iconKey` has no icon. */
  fallbackKey?: string | undefined
  /** The address of a picture that replaces the app's icon. */
  favicon?: string | null | undefined
  label: string
  size: number
  /** A number of tabs, shown in the corner. */
  badge?: number
}

/** The icon of an app, a folder or a site, or the first letter of its label. */
export function AppTile({ iconKey, fallbackKey, favicon, label, size, badge = 0 }: AppTileProps) {
  const icon = useAppIcon(favicon ? undefined : iconKey)
  const fallbackIcon = useAppIcon(favicon || icon ? undefined : fallbackKey)
  const letter = [...label.trim()][0]?.toUpperCase() ?? '?'
  return (
    <span
      className={styles.tile}
      role="img"
      aria-label={badge > 0 ? `${label}, ${countOf(badge, 'tab')}` : label}
      title={label}
      style={{ width: size, height: size, fontSize: size * 0.55 }}
    >
      <Picture
        src={favicon || icon || fallbackIcon}
        size={size}
        fallback={<span className={styles.letter}>{letter}</span>}
      />
      {badge > 0 && <small>{badge}</small>}
    </span>
  )
}

export const SiteTile = ({ host, size }: { host: string; size: number }) => (
  <AppTile iconKey="" favicon={useSiteFavicon(host)} label={host} size={size} />
)
