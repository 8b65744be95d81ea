/*
 * Lists the remembered facts of one project, with one form that adds a new fact or corrects a
 * listed one. editedId decides which of the two a save does, and it is empty for a new fact.
 * Saving and removing write to the durable store, set the status note and then call refresh, so
 * the list is read from the store again and not patched by hand.
 */
import { useEffect, useState } from 'react'
import type { RetrievedMemory } from '../../../../../shared/memory/retrieval.ts'
import { PencilIcon, TrashIcon } from '../../../../shared/icons/line-icons.tsx'
import { Button, IconButton } from '../../../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../../../ui/kit/controls/rest-of-press.ts'
import { Input } from '../../../../ui/kit/forms/input.tsx'
import text from '../../../controls/text.module.css'
import { usePageData } from '../../page-data.ts'
import { ProfileSection } from '../../rows/section.tsx'
import styles from './details.module.css'
import { type MemoryProject, projectMemoryScope } from './memory-scope.ts'

const RECORDS_MAX = 20
const STALE_NOTE = 'May be out of date'

/** What Jarn remembers of a project on this computer. The user can add to it, correct it and remove it. */
export function ProjectMemory({ name, repository, path }: MemoryProject) {
  const { memory } = usePageData()
  const [records, setRecords] = useState<RetrievedMemory[]>([])
  const [editedId, setEditedId] = useState('')
  const [draft, setDraft] = useState('')
  const [note, setNote] = useState('')

  // Worked out at the time of use, because the scope can depend on the memories themselves: a
  // project without a folder is matched by the project names in them.
  const scopeNow = () => projectMemoryScope({ name, repository, path }, memory.readMemory())

  // An ambiguous name gives a null scope and so an empty list, which keeps facts of another
  // project with a similar name out. Stale facts are asked for as well, and the list marks them
  // instead of hiding them.
  function refresh(): void {
    const scope = scopeNow()
    const query = { limit: RECORDS_MAX, includeStale: true }
    setRecords(
      scope
        ? memory.retrieveMemory(
            { ask: '', project: scope.name, projectId: scope.id },
            { mode: 'project', kinds: ['fact', 'preference', 'failure', 'artifact'], ...query },
          )
        : [],
    )
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: read again for another project only
  useEffect(() => {
    void memory.memoryReady().then(refresh)
  }, [memory, name, repository, path])

  function stopEditing(): void {
    setEditedId('')
    setDraft('')
  }

  async function save(): Promise<void> {
    const scope = scopeNow()
    // Without a clear scope there is no project to file the fact under, and blank text is ignored.
    // Both cases return with the note unchanged.
    if (!scope || !draft.trim()) return
    setNote('')
    // Undefined for a new fact, and also when the edited one is no longer among the records. The
    // text is then saved as a new fact.
    const old = records.find(({ item }) => item.id === editedId)?.item
    // A correction keeps the kind and the entities of the old item and names it in supersedesId.
    // An old item without a claim key gets one made from its id: the id a1 gives correction:a1.
    const saved = await memory.rememberDurably({
      kind: old?.kind ?? 'fact',
      text: draft.trim(),
      entities: old?.entities ?? { project: scope.name, projectId: scope.id },
      source: 'explicit',
      sourceLabel: old ? 'You corrected this project fact' : 'You added this project fact',
      staleAt: null,
      ...(old && { supersedesId: old.id, claimKey: old.claimKey || `correction:${old.id}` }),
    })
    // The form is cleared on success alone, so a failed save leaves the typed text in the field
    // for another try.
    if (saved) stopEditing()
    setNote(
      saved
        ? 'Saved on this device. Future requests will use this value.'
        : 'Couldn’t save this change. Your previous memory is still shown.',
    )
    refresh()
  }

  async function remove(id: string): Promise<void> {
    setNote('')
    const isRemoved = await memory.forgetDurably(id)
    // Ends a correction of the fact that was just removed, since the form would otherwise still
    // offer to correct it. A draft for another fact stays.
    if (isRemoved && id === editedId) stopEditing()
    setNote(
      isRemoved
        ? 'Removed from saved memory on this device.'
        : 'Couldn’t confirm that this memory was removed.',
    )
    refresh()
  }

  return (
    <ProfileSection title="What Jarn remembers">
      <div className={styles.memory}>
        {records.length > 0 && (
          <ul>
            {records.map(({ item, fact, sourceLabel }) => (
              <li key={item.id}>
                <span>
                  {fact}
                  <small>
                    {[sourceLabel, item.staleAt && item.staleAt < Date.now() && STALE_NOTE]
                      .filter(Boolean)
                      .join(' · ')}
                  </small>
                </span>
                <IconButton
                  small
                  label={`Correct “${fact}”`}
                  onClick={() => {
                    // From here on a save corrects this item. The field starts with the words
                    // shown in the list, and they replace whatever was typed before.
                    setEditedId(item.id)
                    setDraft(fact)
                  }}
                >
                  <PencilIcon width={12} height={12} />
                </IconButton>
                <IconButton
                  small
                  label={`Remove “${fact}”`}
                  // The second click of a double click finds the next fact in this place.
                  onClick={(event) => isFurtherClick(event) || remove(item.id)}
                >
                  <TrashIcon width={12} height={12} />
                </IconButton>
              </li>
            ))}
          </ul>
        )}
        <form
          onSubmit={(event) => {
            // Keeps the browser from submitting the form itself, which would load the page anew.
            event.preventDefault()
            void save()
          }}
        >
          <Input
            aria-label={editedId ? 'Corrected fact' : 'New fact'}
            placeholder="Something Jarn should know about this project"
            value={draft}
            onValueChange={setDraft}
          />
          {editedId && (
            <Button small tone="plain" onClick={stopEditing}>
              Cancel
            </Button>
          )}
          <Button small disabled={!draft.trim()} onClick={save}>
            {editedId ? 'Save' : 'Add'}
          </Button>
        </form>
        <p className={text.note} role="status">
          {note}
        </p>
      </div>
    </ProfileSection>
  )
}
