/*
 * Draws one skill as a list item: a face that opens it, a switch for its status and, while open, a
 * section with its text or its editor. The owner decides whether it is open and holds the one edit
 * that may be under way, so closing the tile does not end that edit. Only the question before a
 * deletion is state of the tile itself.
 */
import { useId, useRef, useState } from 'react'
import type { ListedSkill } from '../../../../shared/ipc/skills.ts'
import { trackTyped } from '../../../shared/analytics/track.ts'
import { Switch } from '../../../ui/glass/controls/switch.tsx'
import { BareButton, Button } from '../../../ui/kit/controls/button.tsx'
import { isCancelKey } from '../../controls/keyboard.ts'
import { focusNextEntry } from '../entries/focus-next-entry.ts'
import { ConfirmQuestion } from '../rows/confirm-question.tsx'
import { type SkillEdit, SkillEditor } from './skill-editor.tsx'
import { SkillText } from './skill-text.tsx'
import styles from './skills.module.css'
import type { SkillList } from './use-skill-list.ts'

interface SkillTileProps {
  skill: ListedSkill
  list: SkillList
  isOpen: boolean
  onToggle(): void
  /** The edit that has begun, of any skill. */
  edit: SkillEdit | null
  setEdit(edit: SkillEdit | null): void
}

/** One skill of the grid. Its content opens below its row. */
export function SkillTile({ skill, list, isOpen, onToggle, edit, setEdit }: SkillTileProps) {
  const { id, name, description, content, status } = skill
  const [isDeleting, setIsDeleting] = useState(false)
  // `aria-controls` names this id only while the tile is open, since the section that bears it
  // does not exist otherwise.
  const bodyId = useId()
  const face = useRef<HTMLButtonElement>(null)

  // Handed to the question as its `onConfirm`. A refusal is thrown, so it reaches the question as
  // a rejected promise, just as a failed call does.
  async function remove(): Promise<void> {
    const reply = await window.jarn.deleteSkill(id)
    if (!reply.ok) throw new Error(reply.error)
    trackTyped('skill_deleted')
    // Has to come before the list drops the skill: the search for the next entry starts from the
    // face, which must still be in the document.
    focusNextEntry(face.current)
    list.remove(id)
  }

  function body() {
    // The edit may belong to another tile, so the ids are compared. On a match the editor replaces
    // the text and the Delete and Edit buttons together.
    if (edit?.id === id) return <SkillEditor list={list} edit={edit} setEdit={setEdit} />
    return (
      <>
        <SkillText content={content} />
        {isDeleting ? (
          <ConfirmQuestion
            question="Delete this skill? You cannot bring it back."
            action="Delete"
            onConfirm={remove}
            onClose={() => setIsDeleting(false)}
          />
        ) : (
          <div className={styles.buttons}>
            <Button small tone="danger" onClick={() => setIsDeleting(true)}>
              Delete
            </Button>
            <Button small onClick={() => setEdit({ id, name, text: content })}>
              Edit
            </Button>
          </div>
        )}
      </>
    )
  }

  return (
    <li data-open={isOpen}>
      <div className={styles.tile} data-paused={status === 'paused'}>
        <BareButton
          ref={face}
          className={styles.face}
          aria-expanded={isOpen}
          aria-controls={isOpen ? bodyId : undefined}
          onClick={onToggle}
        >
          <strong>{name}</strong>
          <span>{description}</span>
        </BareButton>
        <Switch
          label={name}
          size="sm"
          checked={status === 'active'}
          onChange={() => void list.toggleSkill(skill)}
        />
      </div>
      {isOpen && (
        <section
          id={bodyId}
          className={styles.opened}
          aria-label={name}
          onKeyDown={(event) => {
            // A press that something inside the section has already handled is left alone;
            // otherwise one key would close both that and the tile.
            if (!isCancelKey(event) || event.defaultPrevented) return
            event.preventDefault()
            onToggle()
            // The focus may be inside the section that is about to go, and would be lost with it,
            // so it returns to the face.
            face.current?.focus()
          }}
        >
          {body()}
        </section>
      )}
    </li>
  )
}
