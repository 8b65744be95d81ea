/*
 * Draws a workspace as a short row of icons, apps first and then the folders of its terminals,
 * with a count of what did not fit. It renders nothing when there is neither an app nor a folder
 * to show.
 */
import { countOf } from '../../../../shared/util/words.ts'
import type { SavedWorkspace } from '../../../../shared/workspaces/workspaces.ts'
import { AppTile } from '../entries/app-tile.tsx'
import styles from './workspaces.module.css'

const TILES_MAX = 8
const FOLDERS_MAX = 2
const TILE_SIZE = 28

/** The apps and the folders of a workspace as a row of icons. */
export function WorkspaceDock({ workspace: { apps, tabs, terminals } }: { workspace: SavedWorkspace }) {
  // Terminals in the same folder share one icon, and a path without a leading slash gets none:
  // '/a', '/a', '~' leaves '/a'.
  const folders = [...new Set(terminals.map(({ cwd }) => cwd))].filter((cwd) => cwd.startsWith('/'))
  if (apps.length + folders.length === 0) return null
  const shownFolders = folders.slice(0, FOLDERS_MAX)
  // Folders claim their places first: 2 folders leave 6 for apps. The lower bound keeps one app
  // visible if the limits are changed.
  const shownApps = apps.slice(0, Math.max(1, TILES_MAX - shownFolders.length))
  // With 10 apps and 3 folders, 6 and 2 are shown, which leaves +5.
  const hidden = apps.length + folders.length - shownApps.length - shownFolders.length
  return (
    <span className={styles.dock}>
      {shownApps.map(({ name, bundle, role }) => {
        const count = role === 'browser' ? tabs.filter(({ browser }) => browser === name).length : 0
        return (
          <AppTile
            key={`app:${name}:${bundle}`}
            iconKey={name || bundle}
            fallbackKey={name && bundle}
            label={count > 0 ? `${name} (${countOf(count, 'tab')})` : name}
            badge={count}
            size={TILE_SIZE}
          />
        )
      })}
      {shownApps.length > 0 && shownFolders.length > 0 && <i />}
      {shownFolders.map((folder) => (
        <AppTile key={`dir:${folder}`} iconKey={folder} label={folder} size={TILE_SIZE} />
      ))}
      {hidden > 0 && <small>+{hidden}</small>}
    </span>
  )
}
