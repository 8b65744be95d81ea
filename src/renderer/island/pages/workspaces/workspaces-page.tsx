/*
 * Shows the saved workspaces with a form to add one, and the project folders below. The list is
 * fetched once and then kept up to date here: saving, editing and deleting each put a changed copy
 * in place through set, without another fetch. On Windows a notice stands in for the list, which
 * is then never fetched, while the project folders remain.
 */
import { useRef, useState } from 'react'
import { countOf } from '../../../../shared/util/words.ts'
import type { SavedWorkspace } from '../../../../shared/workspaces/workspaces.ts'
import { PlusIcon } from '../../../shared/icons/glyphs.tsx'
import { IS_WIN } from '../../../shared/platform-wording.ts'
import { IconButton } from '../../../ui/kit/controls/button.tsx'
import text from '../../controls/text.module.css'
import { EmptyState, EmptyStateSuggestion } from '../entries/empty-state.tsx'
import { useFetched } from '../rows/use-fetched.ts'
import { useTourDemo } from '../tour-samples/tour-demo.ts'
import { tourDemoWorkspaces } from '../tour-samples/workspaces.ts'
import { ProjectFolders } from './project-folders.tsx'
import { SaveWorkspace } from './save-workspace.tsx'
import { WorkspaceRow } from './workspace-row.tsx'
import styles from './workspaces.module.css'

function Workspaces() {
  const isTour = useTourDemo()
  // During the tour the list is made of samples, and the stored workspaces are not read.
  const {
    value: workspaces,
    isLoading,
    isUnavailable,
    set,
  } = useFetched<SavedWorkspace[]>(
    () => (isTour ? Promise.resolve(tourDemoWorkspaces(Date.now())) : window.jarn.workspacesList()),
    [],
  )
  const [isSaving, setIsSaving] = useState(false)
  /** The button that comes in place of the form gets the focus. */
  const [wasSaving, setWasSaving] = useState(false)
  const plus = useRef<HTMLButtonElement>(null)
  // The list without one id, used both to delete a workspace and to keep a saved one from
  // appearing twice.
  const others = ({ id }: SavedWorkspace) => workspaces.filter((workspace) => workspace.id !== id)

  // Two ways to return the focus are needed. Above a filled list the plus button was there all
  // along, so autoFocus would do nothing and the ref is used. In the empty state the ref is null,
  // and the button that mounts next takes the focus through wasSaving.
  function stopSaving(): void {
    setIsSaving(false)
    setWasSaving(true)
    plus.current?.focus({ preventScroll: true })
  }

  // Built once for two places: instead of the empty state, or between the header and the list.
  const saveForm = isSaving && (
    <SaveWorkspace
      workspaces={workspaces}
      onCancel={stopSaving}
      onSaved={(saved) => {
        // A saved workspace goes to the top. If it has the id of a listed one it replaces that: a,
        // b with b saved gives b, a.
        set([saved, ...others(saved)])
        stopSaving()
      }}
    />
  )
  // Has to stay below the hooks, which React needs to run in the same order on every render.
  if (isLoading) return null
  if (isUnavailable)
    return <p className={text.note}>Your workspaces could not be read. Open this page again.</p>
  // An empty list counts as such only after the checks for loading and failure, so neither is
  // mistaken for having no workspaces.
  if (workspaces.length === 0)
    return (
      saveForm || (
        <EmptyState
          title="No workspaces yet"
          about="A workspace brings back the apps, pages and terminals that you use together, each window in its place."
        >
          <EmptyStateSuggestion index={0} autoFocus={wasSaving} onClick={() => setIsSaving(true)}>
            Save what is open now
          </EmptyStateSuggestion>
        </EmptyState>
      )
    )
  return (
    <>
      <header className={styles.bar}>
        <span>{countOf(workspaces.length, 'workspace')}</span>
        <IconButton
          ref={plus}
          autoFocus={wasSaving}
          small
          label="Save what is open as a workspace"
          aria-expanded={isSaving}
          onClick={() => setIsSaving(!isSaving)}
        >
          <PlusIcon />
        </IconButton>
      </header>
      {saveForm}
      <ul className={styles.workspaces} aria-label="Workspaces">
        {workspaces.map((workspace) => (
          <WorkspaceRow
            key={workspace.id}
            workspace={workspace}
            onChanged={(changed) =>
              set(workspaces.map((other) => (other.id === changed.id ? changed : other)))
            }
            onDeleted={() => set(others(workspace))}
          />
        ))}
      </ul>
    </>
  )
}

/** The user's saved workspaces, and the folders of their projects. */
export const WorkspacesPage = () => (
  <div className={styles.page}>
    {IS_WIN ? (
      <EmptyState title="Workspaces need a Mac" about="Jarn can neither save nor open one here yet." />
    ) : (
      <Workspaces />
    )}
    <ProjectFolders />
  </div>
)
