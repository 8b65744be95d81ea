/*
 * Reads the running simulators from the main process at intervals and draws a row that opens one
 * of them. Each row keeps its own busy state and error, so a failed opening shows under that
 * simulator alone.
 */
import { Smartphone } from 'lucide-react'
import { useEffect, useState } from 'react'
import { type LiveSimulator, runtimeName } from '../../../shared/coding/live-work.ts'
import { lineIcon } from '../../shared/icons/line-icons.tsx'
import { BareButton } from '../../ui/kit/controls/button.tsx'
import { StatusDot } from '../chips/status-chips.tsx'
import text from '../controls/text.module.css'
import styles from './activity.module.css'

const POLL_MS = 5000
const NOT_OPENED = 'Simulator could not be opened.'
const PhoneIcon = lineIcon(Smartphone)

/** The booted simulators, read again 5 seconds after each answer. */
export function useLiveSimulators(enabled = true): LiveSimulator[] {
  const [simulators, setSimulators] = useState<LiveSimulator[]>([])
  useEffect(() => {
    // Turning the hook off stops the reading but keeps the last list, which shows again until the
    // next answer.
    if (!enabled) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let current = true
    async function poll(): Promise<void> {
      // A failed read counts as an empty list, so the polling goes on after it.
      const rows = await window.jarnIsland.getLiveSimulators().catch(() => [])
      if (!current) return
      setSimulators(rows)
      // The next read is set only after an answer, so slow answers can't overlap.
      timer = setTimeout(poll, POLL_MS)
    }
    void poll()
    return () => {
      // The flag stops a read that is under way from setting state or a new timer. Clearing the
      // timer stops one that hasn't begun.
      current = false
      clearTimeout(timer)
    }
  }, [enabled])
  return simulators
}

export function LiveSimulatorRow({ simulator }: { simulator: LiveSimulator }) {
  const { id, name, projectName } = simulator
  const [opening, setOpening] = useState(false)
  const [error, setError] = useState('')

  async function open(): Promise<void> {
    setOpening(true)
    setError('')
    // A rejected call is turned into a refused reply, so both take the same path and the button is
    // always enabled again.
    const reply = await window.jarnIsland
      .openLiveSimulator(id)
      .catch(() => ({ ok: false, error: NOT_OPENED }))
    if (!reply.ok) setError(reply.error || NOT_OPENED)
    setOpening(false)
  }

  return (
    <div>
      <BareButton
        className={styles.row}
        title={`Open ${name}`}
        disabled={opening}
        onClick={() => void open()}
      >
        <PhoneIcon width={24} height={24} strokeWidth={1.5} className={styles.globe} />
        <span className={styles.lines}>
          <strong className={text.oneLine}>{name}</strong>
          <span className={text.oneLine}>{runtimeName(simulator)} · Simulator</span>
          {projectName && <small className={text.oneLine}>{projectName}</small>}
        </span>
        <small>
          Open
          <StatusDot state="working" />
        </small>
      </BareButton>
      {error && (
        <p role="alert" className={text.note}>
          {error}
        </p>
      )}
    </div>
  )
}
