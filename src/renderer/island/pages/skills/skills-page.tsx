/*
 * Shows the stored skills as a grid of tiles, or an empty state once loading is over, each with a
 * button that opens and closes the composer. The composer hook is given the list, so what it
 * stores turns up in the grid, and the tiles get the same list for their own changes. A dropped
 * file goes straight to the hook without opening the composer. Failures of either way of adding
 * end in the one error line at the bottom.
 */
import { type DragEvent, useEffect, useRef, useState } from 'react'
import { PlusIcon } from '../../../shared/icons/glyphs.tsx'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import text from '../../controls/text.module.css'
import { EmptyState, EmptyStateSuggestion } from '../entries/empty-state.tsx'
import { Composer } from './composer.tsx'
import type { SkillEdit } from './skill-editor.tsx'
import { SkillTile } from './skill-tile.tsx'
import styles from './skills.module.css'
import { useNewSkill } from './use-new-skill.ts'
import { useSkillList } from './use-skill-list.ts'

/** The user's own instructions for kinds of work. A file can be dropped anywhere on the page. */
export function SkillFilesPage() {
  const list = useSkillList()
  const composer = useNewSkill(list)
  // Holds a single id, so opening one tile closes the one before it, and pressing the open tile
  // clears it.
  const [openId, setOpenId] = useState('')
  const [edit, setEdit] = useState<SkillEdit | null>(null)
  // A leave event also fires when the pointer moves onto a child of the page. The leave handler
  // therefore keeps this true while the element entered is still inside, and turns it off when
  // that element is outside or null.
  const [isDraggedOver, setIsDraggedOver] = useState(false)
  const adder = useRef<HTMLButtonElement>(null)
  const errorLine = useRef<HTMLParagraphElement>(null)
  // The composer's state at the last effect run. It starts as false, so the first render does not
  // pull the focus to the add button.
  const wasOpen = useRef(false)

  useEffect(() => {
    // Closing the composer gives the focus back to the button that opens it. The grid and the
    // empty state pass the same ref, and neither is there while an empty list loads, hence the
    // `?.`.
    if (wasOpen.current && !composer.isOpen) adder.current?.focus()
    wasOpen.current = composer.isOpen
  }, [composer.isOpen])
  useEffect(() => {
    // The paragraph is rendered even without an error, so the ref is set by the time this runs.
    if (composer.error) errorLine.current!.scrollIntoView({ block: 'nearest' })
  }, [composer.error])

  function drag(event: DragEvent): void {
    // Without this the browser does not accept a drop here.
    event.preventDefault()
    setIsDraggedOver(true)
  }

  function drop(event: DragEvent): void {
    // Keeps the browser from opening the dropped file itself.
    event.preventDefault()
    setIsDraggedOver(false)
    // Of several files the first is taken. Dragged text brings no files and adds nothing.
    const [file] = event.dataTransfer.files
    if (file) void composer.drop(file)
  }

  const addProps = {
    ref: adder,
    'data-dragged-over': isDraggedOver,
    'aria-expanded': composer.isOpen,
    onClick: () => composer.setIsOpen(!composer.isOpen),
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard adds files with "Choose file"
    <div
      className={styles.page}
      onDragOver={drag}
      onDragLeave={({ currentTarget, relatedTarget }) =>
        setIsDraggedOver(currentTarget.contains(relatedTarget as Node | null))
      }
      onDrop={drop}
    >
      {list.skills.length > 0 ? (
        <ul className={styles.grid} aria-label="Skills">
          {list.skills.map((skill) => (
            <SkillTile
              key={skill.id}
              skill={skill}
              list={list}
              edit={edit}
              setEdit={setEdit}
              isOpen={openId === skill.id}
              onToggle={() => setOpenId(openId === skill.id ? '' : skill.id)}
            />
          ))}
          <li>
            <BareButton className={styles.add} {...addProps}>
              <PlusIcon />
              Add a skill
            </BareButton>
          </li>
        </ul>
      ) : (
        !list.isLoading && (
          <EmptyState
            title={list.isUnavailable ? 'Your skills could not be read' : 'Teach Jarn how you work'}
            about={
              list.isUnavailable
                ? 'Jarn could not reach your account. Open this page again to see them.'
                : 'A skill says how you want one kind of work done. Jarn reads it whenever an ask fits.'
            }
          >
            <EmptyStateSuggestion index={0} className={styles.suggestion} {...addProps}>
              Add a skill
            </EmptyStateSuggestion>
          </EmptyState>
        )
      )}
      {composer.isOpen && <Composer composer={composer} />}
      <p ref={errorLine} className={text.note} data-tone="danger" role="status">
        {composer.error}
      </p>
    </div>
  )
}
