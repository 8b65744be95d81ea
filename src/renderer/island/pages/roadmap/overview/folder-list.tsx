/*
 * Lists folders with a button that starts the assessment of one. The folder whose path equals the
 * mapping path shows a spinner in place of its button, while the busy flag disables the buttons of
 * the others. Paths serve as list keys and as the mark of the running folder, so they must be
 * unique.
 */
import type { RoadmapFolder } from '../../../../../shared/ipc/roadmap.ts'
import { SpinnerGlyph } from '../../../../shared/icons/glyphs.tsx'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import { AppTile } from '../../entries/app-tile.tsx'
import styles from './overview.module.css'

interface FolderListProps {
  folders: readonly RoadmapFolder[]
  /** The path of the folder that is being assessed. */
  mappingPath: string | undefined
  /**
   * Independent of the mapping path: when it is set without one, the buttons are disabled and no
   * row shows a spinner.
   */
  isBusy: boolean
  /**
   * Receives the whole folder, not just its path.
   */
  onMap(folder: RoadmapFolder): void
}

/** Folders that have no roadmap yet. */
export const FolderList = ({ folders, mappingPath, isBusy, onMap }: FolderListProps) => (
  <ul className={styles.folders}>
    {folders.map((folder) => (
      <li key={folder.path}>
        <span aria-hidden="true">
          <AppTile iconKey={folder.path} label={folder.name} size={18} />
        </span>
        <span className={styles.folderName}>
          <span className={text.oneLine}>{folder.name}</span>
          <small className={text.oneLine} title={folder.path}>
            {folder.path}
          </small>
        </span>
        {folder.path === mappingPath ? (
          <span className={styles.mapping} role="status">
            <SpinnerGlyph /> Mapping
          </span>
        ) : (
          <Button small disabled={isBusy} aria-label={`Map ${folder.name}`} onClick={() => onMap(folder)}>
            Map
          </Button>
        )}
      </li>
    ))}
  </ul>
)
