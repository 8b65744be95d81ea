import type { ProjectFolder } from '../../../../shared/ipc/projects.ts'
import { AppTile } from '../entries/app-tile.tsx'
import { useFetched } from '../rows/use-fetched.ts'

/** The icon of a project, from its site or its files, or the first letter of its name. */
export function ProjectTile({ projectPath, projectName }: ProjectFolder) {
  const { value: icon } = useFetched(() => window.jarnIsland.projectIcon({ projectPath }), null)
  return (
    <span aria-hidden="true">
      <AppTile iconKey="" favicon={icon?.src} label={projectName} size={18} />
    </span>
  )
}
