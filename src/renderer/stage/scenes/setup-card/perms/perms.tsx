import { useCallback, useEffect, useRef, useState } from 'react'
import type { DisplaySide } from '../../../../../shared/ipc/setup.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import { IS_WIN } from '../../../../shared/platform-wording.ts'
import { StageButton } from '../../../controls/stage-button.tsx'
import { useStage } from '../../../script/stage-context.ts'
import type { StageLineId } from '../../../speech/lines/stage-lines.ts'
import { finishPerms } from './finish-perms.ts'
import { lineQueue } from './line-queue.ts'
import { PermRow } from './perm-row.tsx'
import { PERMS, type Perm, type PermState, readPerms, requestPerm } from './permissions.ts'
import styles from './perms.module.css'

const POLL_MS = 1000
const SCREEN_RESTART_DELAY_MS = 6000

/** Windows asks for the microphone only. */
const ASKED: readonly Perm[] = IS_WIN ? ['mic'] : PERMS

const PERM_LINES: Record<Perm, StageLineId> = {
  mic: 'j1-mic',
  ax: 'j3-ax',
  input: 'j4-input',
  screen: 'j2-screen',
}

const NOTHING_GRANTED: PermState = {
  mic: false,
  ax: false,
  input: false,
  screen: false,
  screenPending: false,
}

function usePermState(): PermState | undefined {
  const [perms, setPerms] = useState<PermState>()
  useEffect(() => {
    const read = () => readPerms().then((now) => setPerms((known) => now ?? known ?? NOTHING_GRANTED))
    void read()
    const timer = setInterval(read, POLL_MS)
    return () => clearInterval(timer)
  }, [])
  return perms
}

/** The user grants or skips one permission after the other, while they watch the system's settings change. */
export function Perms({ onDone }: { onDone(): void }) {
  const { say } = useStage()
  const [lines] = useState(() => lineQueue(say))
  const perms = usePermState()
  const [skipped, setSkipped] = useState<readonly Perm[]>([])
  const [asked, setAsked] = useState<readonly Perm[]>([])
  const [settingsSide, setSettingsSide] = useState<DisplaySide | null>(null)
  const [restart, setRestart] = useState<{ now(): void }>()
  const isFinishing = useRef(false)
  const wanted = useRef<Perm>(undefined)

  const active = perms && ASKED.find((id) => !perms[id] && !skipped.includes(id))
  const isOver = perms !== undefined && active === undefined

  useEffect(() => {
    void lines.next('j0-intro')
    // The next scene would say them.
    return lines.clear
  }, [lines])
  useEffect(() => {
    wanted.current = active
    if (active) void lines.after(PERM_LINES[active])
    // The settings are no longer needed for the permission before.
    return () => {
      wanted.current = undefined
      setSettingsSide(null)
      withoutWaiting(() => window.jarnSetup.dragHelper(null))
      withoutWaiting(() => window.jarnStage.setLevel('top'))
    }
  }, [active, lines])

  const finish = useCallback(async () => {
    const ended = await finishPerms(async () => {
      void lines.next('j6-restart')
      const { promise, resolve } = Promise.withResolvers<void>()
      setRestart({ now: resolve })
      const timer = setTimeout(resolve, SCREEN_RESTART_DELAY_MS)
      await promise
      clearTimeout(timer)
    })
    if (ended === 'continued') onDone()
  }, [lines, onDone])
  useEffect(() => {
    if (!isOver || isFinishing.current) return
    isFinishing.current = true
    finish().catch((error) => console.error('[jarn-stage] the permissions step did not end:', error))
  }, [isOver, finish])

  async function ask(id: Perm): Promise<void> {
    const isAgain = asked.includes(id) || (id === 'mic' && perms?.micSettingsOnly === true)
    setAsked((before) => [...before, id])
    const side = await requestPerm(id, isAgain, () => wanted.current === id)
    if (wanted.current !== id) return
    setSettingsSide(side)
    const now = await readPerms()
    if (!now?.[id]) void lines.next('j5-settings')
  }
  function skip(id: Perm): void {
    setSkipped((before) => [...before, id])
    void lines.next('j7-skip')
  }
  const opensSettings = (id: Perm) => asked.includes(id) || (id === 'mic' && perms?.micSettingsOnly)

  if (restart)
    return (
      <section className={styles.restart}>
        <h1>Jarn restarts in a moment</h1>
        <p>Your Mac shows Jarn the screen after a restart. You go on right here.</p>
        <StageButton onClick={() => restart.now()}>Restart now</StageButton>
      </section>
    )
  return (
    <section className={styles.perms}>
      <h1>Let Jarn help</h1>
      <p>You can change each of these later.</p>
      <ul>
        {perms &&
          ASKED.map((id) => (
            <PermRow
              key={id}
              id={id}
              isActive={id === active}
              isGranted={perms[id]}
              isSkipped={skipped.includes(id)}
              wasAsked={asked.includes(id)}
              settingsSide={settingsSide}
              askLabel={opensSettings(id) ? 'Open Settings' : 'Allow'}
              onAsk={() => ask(id)}
              onSkip={() => skip(id)}
            />
          ))}
      </ul>
    </section>
  )
}
