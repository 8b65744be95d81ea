/*
 * Shows one workspace as a row that unfolds into its details, with buttons to open, edit and
 * delete it. Inside the unfolded row, one task value decides between the details, the editor and
 * the question before deleting. Stored changes are handed up to the owner of the list, and the row
 * draws them when its workspace prop comes back changed. Much of the remaining code keeps the
 * keyboard focus in place when controls appear or vanish.
 */
import { useRef, useState } from 'react'
import { siteHost } from '../../../../shared/util/site-host.ts'
import type { SavedWorkspace } from '../../../../shared/workspaces/workspaces.ts'
import { trackTyped } from '../../../shared/analytics/track.ts'
import { ownLine } from '../../../shared/platform-wording.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { EntryRow } from '../entries/entry-row.tsx'
import { focusNextEntry } from '../entries/focus-next-entry.ts'
import { ConfirmQuestion } from '../rows/confirm-question.tsx'
import { WorkspaceDock } from './workspace-dock.tsx'
import { WorkspaceEditor } from './workspace-editor.tsx'
import styles from './workspaces.module.css'

async function open({ name }: SavedWorkspace): Promise<void> {
  // Quoted, so that the name is never read as a part of the request.
  const { ok } = await window.jarnIsland.submitAsk(`Open my workspace “${name}”`)
  // A refusal has to become an error, because the button's label reads only an error to say 'Not
  // opened'.
  if (!ok) throw new Error('The ask was not taken')
  trackTyped('workspace_opened_from_dashboard')
}

function Details({ workspace: { apps, tabs, terminals } }: { workspace: SavedWorkspace }) {
  // A terminal in /a with the command 'npm test' reads '/a (npm test)', and one without a command
  // just '/a'. Lists without items are left out below, heading included.
  const lists = [
    { title: 'Apps', items: apps.map(({ name }) => name) },
    { title: 'Tabs', items: tabs.map(({ url }) => siteHost(url)) },
    {
      title: 'Terminals',
      items: terminals.map(({ cwd, command }) => (command ? `${cwd} (${command})` : cwd)),
    },
  ]
  return (
    <dl className={styles.details}>
      {lists
        .filter(({ items }) => items.length > 0)
        .map(({ title, items }) => (
          <div key={title}>
            <dt>{title}</dt>
            <dd>{items.join(', ')}</dd>
          </div>
        ))}
    </dl>
  )
}

interface WorkspaceRowProps {
  workspace: SavedWorkspace
  /** Receives the workspace as it is stored now. */
  onChanged(workspace: SavedWorkspace): void
  onDeleted(): void
}

export function WorkspaceRow({ workspace, onChanged, onDeleted }: WorkspaceRowProps) {
  const [isOpen, setIsOpen] = useState(false)
  // A single value, so the editor and the delete question can never be open together.
  const [task, setTask] = useState<'edit' | 'delete' | ''>('')
  // Tells the Edit button that it comes back after editing and should take the focus. Otherwise it
  // stays empty, so that unfolding a row does not move the focus there.
  const [cameFrom, setCameFrom] = useState('')
  const deleteButton = useRef<HTMLButtonElement>(null)

  // Both values belong in the same update: autoFocus works only when the Edit button mounts, and
  // by then cameFrom must be set.
  function stopEditing(): void {
    setTask('')
    setCameFrom('edit')
  }

  async function remove(): Promise<void> {
    const { ok } = await window.jarn.workspacesDelete(workspace.id)
    // The error leaves the row in the list and the question open, where its button offers another
    // try.
    if (!ok) throw new Error('The workspace was not deleted')
    // Comes before onDeleted, while the button is still in the page. Once the row is gone there is
    // no place to look for the next entry from.
    focusNextEntry(deleteButton.current)
    onDeleted()
  }

  return (
    <EntryRow
      title={workspace.name}
      below={<WorkspaceDock workspace={workspace} />}
      control={
        <Button small aria-label={`Open ${workspace.name}`} onClick={() => open(workspace)}>
          {({ error }) => (error ? 'Not opened' : 'Open')}
        </Button>
      }
      isOpen={isOpen}
      onToggle={() => {
        // Folding in either direction returns to the plain details, so an open editor is dropped
        // along with its unsaved draft.
        setIsOpen(!isOpen)
        setTask('')
        setCameFrom('')
      }}
    >
      {task === 'edit' ? (
        <WorkspaceEditor
          workspace={workspace}
          onCancel={stopEditing}
          onSaved={(saved) => {
            // A save ends the editing, whereas a capture only passes the workspace on and leaves
            // the editor open.
            stopEditing()
            onChanged(saved)
          }}
          onCaptured={onChanged}
        />
      ) : (
        <>
          <Details workspace={workspace} />
          <div className={styles.actions}>
            <Button small autoFocus={cameFrom === 'edit'} onClick={() => setTask('edit')}>
              Edit
            </Button>
            <Button
              ref={deleteButton}
              small
              tone="danger"
              aria-expanded={task === 'delete'}
              onClick={() => setTask(task === 'delete' ? '' : 'delete')}
            >
              Delete
            </Button>
          </div>
          {task === 'delete' && (
            <ConfirmQuestion
              question={ownLine('Delete this workspace from this Mac? Its apps stay as they are.')}
              action="Delete"
              onConfirm={remove}
              onClose={() => {
                // The question takes its focused button away with it, so the focus goes back to
                // Delete, without scrolling the page.
                setTask('')
                deleteButton.current?.focus({ preventScroll: true })
              }}
            />
          )}
        </>
      )}
    </EntryRow>
  )
}
