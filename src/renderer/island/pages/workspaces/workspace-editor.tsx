/*
 * Edits the name, apps, tabs and terminals of one workspace in a draft, and can also capture the
 * present window layout. Changes go through the reducer into the draft, which is compared with a
 * base to find the fields to send. Saving sends only that patch, while a capture is stored at
 * once, apart from the draft. The owner gets the stored workspace after either, and closing the
 * editor is left to it.
 */
import { useReducer, useState } from 'react'
import type { RecaptureResult, SavedWorkspace } from '../../../../shared/workspaces/workspaces.ts'
import { trackTyped } from '../../../shared/analytics/track.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { Input } from '../../../ui/kit/forms/input.tsx'
import { isCancelKey } from '../../controls/keyboard.ts'
import text from '../../controls/text.module.css'
import { dashToaster } from '../toaster.ts'
import { draftFrom, draftPatch, draftProblem, editorReducer } from './draft.ts'
import styles from './editor.module.css'
import { AppList, TabList, TerminalList } from './editor-lists.tsx'
import { recaptureLine, saveErrorLine } from './lines.ts'

interface WorkspaceEditorProps {
  workspace: SavedWorkspace
  onCancel(): void
  /** Receives the stored workspace. */
  onSaved(workspace: SavedWorkspace): void
  /**
   * Receives the workspace after a capture, when the draft may still hold unsaved edits.
   */
  onCaptured(workspace: SavedWorkspace): void
}

export function WorkspaceEditor({ workspace, onCancel, onSaved, onCaptured }: WorkspaceEditorProps) {
  /** What the draft is compared with. */
  const [base, setBase] = useState(workspace)
  // draftFrom runs for the first render only. A later change of the workspace prop does not reach
  // the draft, which is why a capture resets it by hand.
  const [draft, dispatch] = useReducer(editorReducer, workspace, draftFrom)
  // One value serves both calls, so a save and a capture cannot overlap.
  const [busy, setBusy] = useState<'save' | 'capture' | ''>('')
  const [note, setNote] = useState('')
  const problem = draftProblem(draft)
  const { patch, fields } = draftPatch(base, draft)
  // The three lists get the same props, and are locked while either call runs.
  const list = { draft, locked: busy !== '', dispatch }

  async function save(): Promise<void> {
    if (busy || problem) return
    // With no field changed there is nothing to send, so Save closes the editor as Cancel does.
    if (fields.length === 0) return onCancel()
    setBusy('save')
    setNote('')
    const reply = await window.jarn.workspacesUpdate(workspace.id, patch).catch(() => undefined)
    setBusy('')
    // A rejected call has become undefined and is told like a refusal. The draft is untouched, so
    // the user can correct it and save again.
    if (!reply?.ok) return setNote(saveErrorLine(reply?.error))
    // One event for each changed field. The inputs were locked during the call, so these are still
    // the fields that were sent.
    for (const field of fields) trackTyped('workspace_edited', { field })
    dashToaster.success('Workspace saved.')
    onSaved(reply.workspace)
  }

  async function recapture(): Promise<void> {
    // A problem in the draft does not matter here, because the draft is not sent.
    if (busy) return
    setBusy('capture')
    setNote('')
    const reply: RecaptureResult | undefined = await window.jarn
      .workspacesRecapture(workspace.id)
      .catch(() => undefined)
    setBusy('')
    setNote(recaptureLine(reply))
    if (!reply?.ok) return
    trackTyped('workspace_recaptured')
    dashToaster.success('Layout captured.')
    // Without pending edits the base and the draft move on together, so that the captured
    // workspace does not count as a change. With edits both stay, and nothing typed is lost.
    if (fields.length === 0) {
      setBase(reply.workspace)
      dispatch({ type: 'reset', workspace: reply.workspace })
    }
    onCaptured(reply.workspace)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape works from every control inside
    <div
      className={styles.editor}
      onKeyDown={(event) => {
        // A control inside may have used the key already; then the editor stays open.
        if (!isCancelKey(event) || event.defaultPrevented) return
        event.preventDefault()
        onCancel()
      }}
    >
      <Input
        autoFocus
        className={styles.field}
        aria-label="Name"
        disabled={list.locked}
        value={draft.name}
        onValueChange={(name) => dispatch({ type: 'rename', name })}
        onKeyDown={(event) => {
          // There is no form around the field, so Enter needs its own handler. While an input
          // method is composing, Enter accepts the text and must not save.
          if (event.key === 'Enter' && !event.nativeEvent.isComposing) void save()
        }}
      />
      <h3>Apps</h3>
      <AppList {...list} />
      <h3>Tabs</h3>
      <TabList {...list} />
      <h3>Terminals</h3>
      <TerminalList {...list} />
      <p className={text.note} data-tone={problem ? 'danger' : undefined} role="status">
        {problem || note}
      </p>
      <div className={styles.foot}>
        <Button
          small
          tone="plain"
          title="Remember where the windows are now"
          disabled={busy === 'save'}
          onClick={recapture}
        >
          Capture layout
        </Button>
        <Button small disabled={list.locked} onClick={onCancel}>
          Cancel
        </Button>
        <Button small tone="ink" disabled={problem !== '' || busy === 'capture'} onClick={save}>
          Save
        </Button>
      </div>
    </div>
  )
}
