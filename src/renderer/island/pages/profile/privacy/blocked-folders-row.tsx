/*
 * Lists the folders that Jarn must not touch, and lets the user add or remove them. Adding and
 * removing both go through `change`, which puts the list from the reply in place of the shown one.
 * The row never edits the list itself, so it shows what the bridge last reported.
 */
import { useState } from 'react'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../../../ui/kit/controls/rest-of-press.ts'
import text from '../../../controls/text.module.css'
import { SettingsRow } from '../../rows/row.tsx'
import { useFetched } from '../../rows/use-fetched.ts'
import styles from './privacy.module.css'

/** The folder's name after that of the folder that holds it. */
const shortFolder = (path: string): string => path.split(/[\\/]/).filter(Boolean).slice(-2).join('/')

/**
 * A reply can carry an error together with the list. The list is then still taken over.
 */
interface FoldersReply {
  folders: readonly string[]
  error?: string
}

export function BlockedFoldersRow() {
  const { blockedFolders, blockFolder, unblockFolder } = window.jarnPrivacy
  const { value: reply, set } = useFetched<FoldersReply>(blockedFolders, { folders: [] })
  const [error, setError] = useState('')

  // Failure comes in two ways. A reply with an `error` updates the list and shows that text; a
  // rejected call leaves the list as it was and shows `failure`.
  async function change(call: Promise<FoldersReply>, failure: string): Promise<void> {
    try {
      const next = await call
      set(next)
      if (next.error) setError(next.error)
    } catch {
      setError(failure)
    }
  }
  // Clears the old message first, because a reply without an error doesn't touch it.
  function add(): Promise<void> {
    setError('')
    return change(blockFolder(), 'Could not add that folder.')
  }

  // Each entry shows only the last two parts of its path, so `/Users/me/Work/Taxes` reads
  // "Work/Taxes". Two folders may look the same that way; the title and the key hold the full
  // path.
  return (
    <SettingsRow
      icon="folder-lock"
      tint="red"
      title="Blocked folders"
      about="Jarn never opens, lists or changes these."
      control={
        <Button small onClick={add}>
          Add folder
        </Button>
      }
    >
      {reply.folders.length > 0 && (
        <ul className={styles.folders}>
          {reply.folders.map((folder) => (
            <li key={folder}>
              <span className={text.oneLine} title={folder}>
                {shortFolder(folder)}
              </span>
              <Button
                small
                tone="plain"
                aria-label={`Remove ${shortFolder(folder)}`}
                // The second click of a double click finds the next folder in this place.
                onClick={(event) =>
                  isFurtherClick(event) || change(unblockFolder(folder), 'Could not remove that folder.')
                }
              >
                Remove
              </Button>
            </li>
          ))}
        </ul>
      )}
      <p className={text.note} data-tone="danger" role="status">
        {error}
      </p>
    </SettingsRow>
  )
}
