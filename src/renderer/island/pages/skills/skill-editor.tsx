/*
 * Edits the name and text of one stored skill and saves them through the main process. What is
 * typed goes up through `setEdit` and lives with the owner; only the note about a failed save is
 * kept here. A successful save passes the stored fields to the list and then ends the edit, while
 * a failed one leaves the edit as it was.
 */
import { useState } from 'react'
import { trackTyped } from '../../../shared/analytics/track.ts'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { Input } from '../../../ui/kit/forms/input.tsx'
import text from '../../controls/text.module.css'
import { parseSkillMd, SKILL_NAME_MAX, SKILL_TEXT_MAX } from './skill-file.ts'
import styles from './skills.module.css'
import type { SkillList } from './use-skill-list.ts'

export interface SkillEdit {
  id: string
  name: string
  text: string
}

interface SkillEditorProps {
  list: SkillList
  edit: SkillEdit
  /**
   * `null` ends the edit, after a save as well as on Cancel.
   */
  setEdit(edit: SkillEdit | null): void
}

export function SkillEditor({ list, edit, setEdit }: SkillEditorProps) {
  const [note, setNote] = useState('')
  // The trim comes before the cut, so outer spaces do not use up the limit. The field keeps what
  // was typed: of a name with 130 letters all stay visible, and the first 120 are saved.
  const name = edit.name.trim().slice(0, SKILL_NAME_MAX)
  const content = edit.text.trim().slice(0, SKILL_TEXT_MAX)

  async function saveEdit(): Promise<void> {
    setNote('')
    // The description has no field of its own. It is read again from the first paragraph, with the
    // name in its place when there is none.
    const fields = { name, content, description: parseSkillMd(content, name).description }
    // A rejected call becomes a reply that is not ok, so both kinds of failure reach the note
    // below.
    const reply = await window.jarn
      .updateSkill({ id: edit.id, ...fields })
      .catch(() => ({ ok: false, error: 'exception' }) as const)
    if (!reply.ok) {
      const isSignedOut = reply.error === 'signed-out'
      setNote(
        isSignedOut ? 'Sign in first so the change can be saved.' : 'Could not save that change. Try again.',
      )
      return
    }
    trackTyped('skill_edited')
    list.update(edit.id, fields)
    setEdit(null)
  }

  return (
    <>
      <Input
        autoFocus
        aria-label="Name"
        value={edit.name}
        onValueChange={(value) => setEdit({ ...edit, name: value })}
      />
      <Input
        className={styles.file}
        render={<textarea rows={8} spellCheck={false} />}
        aria-label="Skill file"
        value={edit.text}
        onValueChange={(value) => setEdit({ ...edit, text: value })}
      />
      <div className={styles.buttons}>
        <p className={text.note} data-tone="danger" role="status">
          {note}
        </p>
        <Button small onClick={() => setEdit(null)}>
          Cancel
        </Button>
        <Button small tone="ink" disabled={!name || !content} onClick={saveEdit}>
          Save
        </Button>
      </div>
    </>
  )
}
