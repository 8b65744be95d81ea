/*
 * Lays out the page of several projects: the next step at the top, the list with its menu, the
 * folders without a plan, and the button for a new project. It holds no state of its own; data
 * comes in through the overview, and clicks leave through the callbacks. Arrow keys move the focus
 * between the project buttons and stop at both ends.
 */
import { useId } from 'react'
import type { RoadmapFolder } from '../../../../../shared/ipc/roadmap.ts'
import { PlusIcon } from '../../../../shared/icons/glyphs.tsx'
import { moveFocus } from '../../../../ui/kit/choices/move-focus.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { SettingsMenu } from '../../rows/menu.tsx'
import rows from '../../rows/rows.module.css'
import { ProfileSection } from '../../rows/section.tsx'
import type { RoadmapOverview } from '../source.ts'
import { FolderList } from './folder-list.tsx'
import { NextActionBand } from './next-action-band.tsx'
import styles from './overview.module.css'
import { ProjectRow } from './project-row.tsx'

interface ProjectsOverviewProps {
  overview: RoadmapOverview
  /** The path of the folder that is being assessed. */
  mappingPath: string | undefined
  /**
   * Goes to the folder list, where it blocks the start of another assessment. The other controls
   * here don't depend on it.
   */
  isBusy: boolean
  /**
   * Serves the project rows as well as the band, whose action can name a project to open.
   */
  onOpen(key: string): void
  onNewIdea(): void
  onAddFolder(): void
  /**
   * Called by the band with the project of a folder action. The band awaits what it returns.
   */
  onConnectFolder(key: string): unknown
  onRefreshAll(): void
  onAddProject(): void
  /**
   * Used just while there are unmapped folders, as their section is otherwise absent.
   */
  onMapFolder(folder: RoadmapFolder): void
  onAssess(key: string): unknown
}

/** The user's projects, with the next step of the one that they work on. */
export function ProjectsOverview({ overview, mappingPath, isBusy, onOpen, ...on }: ProjectsOverviewProps) {
  // Without a next step the band is left out. Its React key is the project's key, so a change of
  // project mounts a new band and drops the note of the one before.
  const { projects, activeKey, upNext, unmapped } = overview
  // Ties the section to its heading, so that the heading names it for assistive technology.
  const id = useId()
  return (
    <>
      {upNext && (
        <NextActionBand
          key={upNext.key}
          action={upNext.action}
          projectName={upNext.name}
          onAssess={on.onAssess}
          onOpen={onOpen}
          onConnectFolder={on.onConnectFolder}
        />
      )}
      <section className={rows.section} aria-labelledby={id}>
        <header className={styles.head}>
          <h2 id={id}>Projects</h2>
          <SettingsMenu
            label="More project actions"
            actions={[
              { key: 'idea', label: 'New project from an idea', icon: 'lightbulb', run: on.onNewIdea },
              { key: 'folder', label: 'Add a folder', icon: 'folder', run: on.onAddFolder },
              { key: 'refresh', label: 'Refresh all', icon: 'refresh', run: on.onRefreshAll },
            ]}
          />
        </header>
        <ul
          className={rows.card}
          aria-label="Your projects"
          onKeyDown={(event) => moveFocus(event, 'button', { orientation: 'vertical', loop: false })}
        >
          {projects.map((card) => (
            <ProjectRow
              key={card.key}
              card={card}
              isActive={card.key === activeKey}
              onOpen={() => onOpen(card.key)}
            />
          ))}
        </ul>
      </section>
      {unmapped.length > 0 && (
        <ProfileSection title="Folders waiting for a plan">
          <FolderList folders={unmapped} mappingPath={mappingPath} isBusy={isBusy} onMap={on.onMapFolder} />
        </ProfileSection>
      )}
      <Button className={styles.add} onClick={on.onAddProject}>
        <PlusIcon /> Add a project
      </Button>
    </>
  )
}
