/*
 * Shows a form that names a new workspace and lets the user leave out some of the open apps. The
 * open apps are fetched once the form appears, and each has a button that switches it off or on.
 * Submitting sends the name and the choice; the stored workspace from the reply goes to the owner,
 * which is expected to close the form. A refusal becomes a note and leaves the entries as they
 * were.
 */
import { type FormEvent, useState } from 'react'
import type { SavedWorkspace } from '../../../../shared/workspaces/workspaces.ts'
import { trackTyped } from '../../../shared/analytics/track.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { Input } from '../../../ui/kit/forms/input.tsx'
import { isCancelKey } from '../../controls/keyboard.ts'
import text from '../../controls/text.module.css'
import { useFetched } from '../rows/use-fetched.ts'
import { dashToaster } from '../toaster.ts'
import { sameName } from './draft.ts'
import { saveErrorLine } from './lines.ts'
import styles from './workspaces.module.css'

interface SaveWorkspaceProps {
  workspaces: readonly SavedWorkspace[]
  onSaved(workspace: SavedWorkspace): void
  onCancel(): void
}

/** Saves the open apps, or some of them, as a workspace. */
export function SaveWorkspace({ workspaces, onSaved, onCancel }: SaveWorkspaceProps) {
  const { value: open, isLoading } = useFetched(window.jarn.workspacesPreview, [])
  const [name, setName] = useState('')
  // Holds the apps switched off, not those chosen, so that every app counts as chosen when the
  // list arrives and no state has to be filled in.
  const [leftOut, setLeftOut] = useState<string[]>([])
  const [isSaving, setIsSaving] = useState(false)
  const [note, setNote] = useState('')
  // With Notes and Mail open and Mail left out, this is ['Notes'].
  const apps = open.filter((app) => !leftOut.includes(app))
  // Stays false during the load, so that the note about no open app does not show before the list
  // is known.
  const isEmpty = !isLoading && apps.length === 0
  // The match ignores case, so 'garden' finds 'Garden'. It changes only the note and the button's
  // label; the call is the same either way.
  const replaced = workspaces.find((workspace) => sameName(workspace.name, name))

  async function save(event: FormEvent): Promise<void> {
    event.preventDefault()
    // Enter in the name field submits as well, so the conditions are tested here and not left to
    // the button alone.
    if (isSaving || !name.trim() || isEmpty) return
    setIsSaving(true)
    setNote('')
    // The list is sent only when an app was left out; otherwise undefined takes its place. A
    // rejected call also becomes undefined and so ends in the failure branch below.
    const reply = await window.jarn
      .workspacesSave(name, leftOut.length > 0 ? apps : undefined)
      .catch(() => undefined)
    // Comes before the reply is examined, so that the form can be used again after a refusal too.
    setIsSaving(false)
    if (!reply?.ok) return setNote(saveErrorLine(reply?.error))
    trackTyped('workspace_save_from_page')
    dashToaster.success('Workspace saved.')
    onSaved(reply.workspace)
  }

  return (
    <form
      className={styles.save}
      aria-label="New workspace"
      onSubmit={save}
      onKeyDown={(event) => {
        if (!isCancelKey(event)) return
        event.preventDefault()
        onCancel()
      }}
    >
      <Input
        autoFocus
        aria-label="Name"
        placeholder="Name this workspace"
        value={name}
        onValueChange={setName}
      />
      {open.length > 0 && (
        <fieldset className={styles.chosen} aria-label="Apps to save">
          {open.map((app) => {
            const isChosen = apps.includes(app)
            return (
              <Button
                key={app}
                small
                aria-pressed={isChosen}
                onClick={() =>
                  setLeftOut(isChosen ? [...leftOut, app] : leftOut.filter((other) => other !== app))
                }
              >
                {app}
              </Button>
            )
          })}
        </fieldset>
      )}
      <p className={text.note} role="status">
        {note ||
          (isEmpty && open.length === 0 && 'No app is open that could be saved.') ||
          (replaced && `This replaces the workspace “${replaced.name}”.`)}
      </p>
      <div className={styles.actions}>
        <Button small onClick={onCancel}>
          Cancel
        </Button>
        <Button small tone="ink" type="submit" disabled={isSaving || !name.trim() || apps.length === 0}>
          {replaced ? 'Replace' : 'Save'}
        </Button>
      </div>
    </form>
  )
}
