import { useId, useState } from 'react'
import { settledWithin } from '../../../../../shared/util/settled-within.ts'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import text from '../../../controls/text.module.css'
import type { NextAction } from '../model/records.ts'
import styles from './overview.module.css'
import { runDispatch } from './run-dispatch.ts'

/** After this time the button takes clicks again, whatever became of the action. */
const PENDING_MAX_MS = 8000

interface NextActionBandProps {
  action: NextAction
  /** Named where the band stands among several projects. */
  projectName?: string
  /** Assesses the project with this key. */
  onAssess(key: string): unknown
  /** Opens the project with this key, which the user has called theirs or wants to settle something of. */
  onOpen(key: string): unknown
  /** Lets the user choose the folder of the planned project with this key. */
  onConnectFolder(key: string): unknown
}

/** The one thing to do next for a project, with a button that does it. */
export function NextActionBand({
  action,
  projectName,
  onAssess,
  onOpen,
  onConnectFolder,
}: NextActionBandProps) {
  const { title, why, cta, dispatch } = action
  const [note, setNote] = useState('')
  const id = useId()

  async function run(): Promise<void> {
    if ('key' in dispatch) {
      await (dispatch.kind === 'assess' ? onAssess : onOpen)(dispatch.key)
      return
    }
    if (dispatch.kind === 'folder') {
      await onConnectFolder(dispatch.project)
      return
    }
    setNote('')
    setNote(await settledWithin(runDispatch(dispatch), PENDING_MAX_MS, ''))
  }

  return (
    <section className={styles.band} aria-labelledby={id}>
      <small id={id}>{projectName ? `Next for ${projectName}` : 'Your next step'}</small>
      <h2>{title}</h2>
      {why && <p>{why}</p>}
      <Button tone="ink" onClick={run}>
        {cta}
      </Button>
      <p className={text.note} data-tone="warn" role="status">
        {note}
      </p>
    </section>
  )
}
