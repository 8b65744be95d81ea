/*
 * Offers three ways to start a project and, when there are folders, lists them for mapping. What
 * it shows comes from state, and the presses go to methods of hub. The component holds no state of
 * its own.
 */
import { ownLine } from '../../../shared/platform-wording.ts'
import { EmptyState, EmptyStateSuggestion } from '../entries/empty-state.tsx'
import { ProfileSection } from '../rows/section.tsx'
import type { HubState, RoadmapHub } from './hub.ts'
import { FolderList } from './overview/folder-list.tsx'

interface AddProjectProps {
  state: HubState
  hub: RoadmapHub
}

/** The ways to a first or a further project: a folder that Jarn finds, one that the user chooses, or an idea. */
export function AddProject({ state, hub }: AddProjectProps) {
  const { action, discovered, overview } = state
  const isFirst = overview?.state === 'empty'
  // Discovered folders go first. Without them, an empty overview supplies its unmapped ones, and
  // any other overview gives none. With 0 discovered and 2 unmapped folders in an empty overview,
  // the list shows those 2.
  const folders = discovered.length > 0 ? discovered : isFirst ? overview.unmapped : []
  // One running action, of whatever kind, blocks the three suggestions and marks the folder list
  // as busy too.
  const isBusy = action !== null
  return (
    <>
      <EmptyState
        title={isFirst ? 'See where your project stands' : 'Add a project'}
        about="Jarn reads what a project already has, lays it against the way to a launch, and offers the next step."
      >
        <EmptyStateSuggestion index={0} disabled={isBusy} onClick={hub.discoverProjects}>
          {action?.kind === 'find' ? 'Looking…' : ownLine('Find projects on this Mac')}
        </EmptyStateSuggestion>
        <EmptyStateSuggestion index={1} disabled={isBusy} onClick={hub.chooseFolder}>
          Choose a folder
        </EmptyStateSuggestion>
        <EmptyStateSuggestion index={2} disabled={isBusy} onClick={() => hub.showForm('idea')}>
          Start from an idea
        </EmptyStateSuggestion>
      </EmptyState>
      {folders.length > 0 && (
        <ProfileSection title="Found on this computer">
          <FolderList
            folders={folders}
            mappingPath={action?.kind === 'map' ? action.path : undefined}
            isBusy={isBusy}
            onMap={hub.mapFolder}
          />
        </ProfileSection>
      )}
    </>
  )
}
