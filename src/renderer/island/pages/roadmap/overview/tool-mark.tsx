/*
 * Picks the picture for a logo reference by its kind and wraps it in a square hidden from
 * assistive technology. For a project the icon is requested from the main process; the other kinds
 * go straight to a tile or a provider mark. Whatever has no picture ends in a tile made from the
 * label.
 */
import type { CSSProperties } from 'react'
import { ToolTile } from '../../../tiles/tool-tile.tsx'
import { AppTile, SiteTile } from '../../entries/app-tile.tsx'
import { useFetched } from '../../rows/use-fetched.ts'
import type { LogoRef } from '../model/records.ts'
import styles from './overview.module.css'
import { hasProviderMark, ProviderMark } from './provider-mark.tsx'

type ProjectLogo = Extract<LogoRef, { kind: 'project' }>

function ProjectMark({ logo, label, size }: { logo: ProjectLogo; label: string; size: number }) {
  // The kind is a matter of the renderer, so the request carries just the remaining fields.
  const { kind, ...request } = logo
  const { value: icon } = useFetched(() => window.jarnIsland.projectIcon(request), null)
  // Until the icon arrives, or when there is none, the tile has just the label to go by.
  return <AppTile iconKey="" favicon={icon?.src} label={label} size={size} />
}

function markOf(logo: LogoRef, label: string, size: number) {
  switch (logo.kind) {
    case 'project':
      // The key holds the whole reference, so another project or tool gets a new component and
      // never shows the icon fetched for the one before.
      return <ProjectMark key={JSON.stringify(logo)} logo={logo} label={label} size={size} />
    case 'site':
      return <SiteTile host={logo.host} size={size} />
    case 'app':
      return <AppTile iconKey={logo.name} label={label} size={size} />
    case 'agent':
      return <ToolTile label={logo.name} size={size} />
    case 'provider':
      if (hasProviderMark(logo.id)) return <ProviderMark id={logo.id} />
  }
  // Reached by the kind none and by a provider without a drawing, which leaves the switch without
  // a return.
  return <AppTile iconKey="" label={label} size={size} />
}

interface ToolMarkProps {
  logo: LogoRef
  /** The name of the tool or the project. Its first letter stands in for a missing picture. */
  label: string
  size: number
}

/** A decorative square with the logo of a tool, a site or a project. */
export const ToolMark = ({ logo, label, size }: ToolMarkProps) => (
  <span className={styles.mark} style={{ '--mark-size': `${size}px` } as CSSProperties} aria-hidden="true">
    {markOf(logo, label, size)}
  </span>
)
