/*
 * Draws one small icon for each of a routine's apps or sites, up to a fixed number of tiles, and
 * counts the rest in text, while the group's label still names every tool.
 */
import { useAppIcon } from '../../shared/icons/app-icon.ts'
import { useSiteFavicon } from '../../shared/icons/favicon.ts'
import { AppTile } from '../pages/entries/app-tile.tsx'
import type { RoutineTool } from './routine-tools.ts'
import styles from './routines.module.css'

const TILE_SIZE = 18
const MAX_TILES = 5

function RoutineAppTile({ tool: { label, app, host } }: { tool: RoutineTool }) {
  const icon = useAppIcon(app)
  const favicon = useSiteFavicon(host)
  // The app's icon wins; the favicon fills in only when that is null or undefined.
  return <AppTile iconKey="" favicon={icon ?? favicon} label={label} size={TILE_SIZE} />
}

/** The icons of what a routine works with. */
export function RoutineToolDock({ tools }: { tools: readonly RoutineTool[] }) {
  if (tools.length === 0) return null
  // Seven tools give 2, drawn as "+2"; five or fewer give zero or less, and no count.
  const more = tools.length - MAX_TILES
  return (
    // biome-ignore lint/a11y/useSemanticElements: a list of icons is no set of fields
    <span
      role="group"
      className={styles.dock}
      aria-label={`Apps and sites: ${tools.map(({ label }) => label).join(', ')}`}
    >
      {tools.slice(0, MAX_TILES).map((tool) => (
        <RoutineAppTile key={tool.label} tool={tool} />
      ))}
      {more > 0 && <small>+{more}</small>}
    </span>
  )
}
