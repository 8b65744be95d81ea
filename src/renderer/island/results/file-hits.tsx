/*
 * Lists found files, each with a button that opens it and one that shows it in Finder. Both
 * buttons go through one helper, which calls the bridge on window.jarn and shares two states
 * across the list: the running action and the last error. A press clears the old error, marks its
 * own button busy, awaits the reply and shows a reason if it failed.
 */
import { useState } from 'react'
import { middleTruncate } from '../../../shared/answers/results/middle-truncate.ts'
import { classNames } from '../../shared/class-names.ts'
import { FileTypeIcon, fileKindOf } from '../../shared/icons/file-type-icon.tsx'
import { FolderSearchIcon } from '../../shared/icons/line-icons.tsx'
import { BareButton, IconButton } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import kit from '../visuals/visuals.module.css'
import styles from './results.module.css'

const NAME_MAX = 44
const NOT_OPENED = 'Could not open this file.'

/**
 * These are also the names of the bridge's methods, since perform looks the method up by the
 * action.
 */
type FileAction = 'openResultArtifact' | 'revealFile'

interface FileHit {
  path: string
  name: string
  dir?: boolean
}

/** The two folders nearest to the file. */
const fileHitMeta = ({ path }: FileHit) => path.split(/[\\/]/).filter(Boolean).slice(-3, -1).join(' › ')

export function FileHits({ files }: { files: FileHit[] }) {
  const [busy, setBusy] = useState<string>()
  const [error, setError] = useState('')
  // This return must stay below the hooks, because React needs the same hooks in the same order
  // when the list goes from empty to filled.
  if (files.length === 0) return null

  async function perform(action: FileAction, path: string): Promise<void> {
    setError('')
    // The key joins action and path, so opening a file disables its open button but leaves its
    // Finder button usable.
    setBusy(action + path)
    // A rejected call is turned into a failed reply with an empty error, which the next line
    // replaces with the fixed message.
    const reply = await window.jarn[action](path).catch(() => ({ ok: false as const, error: '' }))
    if (!reply.ok) setError(reply.error || NOT_OPENED)
    setBusy(undefined)
  }
  const control = (action: FileAction, path: string) => ({
    disabled: busy === action + path,
    onClick: () => void perform(action, path),
  })

  return (
    <div className={kit.stack}>
      <div className={kit.panel}>
        <ul className={styles.files} aria-label="Files found">
          {files.map((file) => (
            <li key={file.path} className={kit.line}>
              <BareButton
                className={classNames(kit.line, kit.grow, styles.file)}
                title={file.path}
                {...control('openResultArtifact', file.path)}
              >
                <span className={text.spokenOnly}>Open </span>
                <FileTypeIcon kind={file.dir ? 'folder' : fileKindOf(file.name)} width={16} height={16} />
                <span className={text.oneLine}>{middleTruncate(file.name, NAME_MAX)}</span>
                <small className={classNames(kit.sub, kit.grow, text.oneLine)}>{fileHitMeta(file)}</small>
              </BareButton>
              <IconButton
                small
                label={`Show ${file.name} in Finder`}
                title="Show in Finder"
                {...control('revealFile', file.path)}
              >
                <FolderSearchIcon />
              </IconButton>
            </li>
          ))}
        </ul>
      </div>
      <p role="status" className={text.note} data-tone="danger">
        {error}
      </p>
    </div>
  )
}
