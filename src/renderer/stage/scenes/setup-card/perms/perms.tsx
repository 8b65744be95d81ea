/*
 * Leads through the permissions with a spoken line for each, and ends the step when none is left.
 * `steps` tells which permission is active and runs the callback when one is asked for. The
 * effects follow `active` to speak and to tidy up, and `isOver` starts `finish`. If a restart is
 * due, `finish` shows the restart card and holds on until it may begin.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { DisplaySide } from '../../../../../shared/ipc/setup.ts'
import { withoutWaiting } from '../../../../shared/bridge/without-waiting.ts'
import { PermissionRows } from '../../../../shared/permissions/permission-rows.tsx'
import { type Perm, readPerms, requestPerm } from '../../../../shared/permissions/permissions.ts'
import { usePermissionSteps } from '../../../../shared/permissions/use-permission-steps.ts'
import { StageButton } from '../../../controls/stage-button.tsx'
import { useStage } from '../../../script/stage-context.ts'
import type { StageLineId } from '../../../speech/lines/stage-lines.ts'
import { finishPerms } from './finish-perms.ts'
import { lineQueue } from './line-queue.ts'
import styles from './perms.module.css'

const SCREEN_RESTART_DELAY_MS = 6000

const PERM_LINES: Record<Perm, StageLineId> = {
  mic: 'j1-mic',
  ax: 'j3-ax',
  input: 'j4-input',
  screen: 'j2-screen',
}

/** The user grants or skips one permission after the other, while they watch the system's settings change. */
export function Perms({ onDone }: { onDone(): void }) {
  const { say } = useStage()
  // One queue must last as long as the component, since a new one could not drop the lines that
  // wait in the old one.
  const [lines] = useState(() => lineQueue(say))
  const [settingsSide, setSettingsSide] = useState<DisplaySide | null>(null)
  const [restart, setRestart] = useState<{ now(): void }>()
  const isFinishing = useRef(false)
  const steps = usePermissionSteps(async (id, again, isWanted) => {
    const { jarnSetup, jarnStage } = window
    await jarnStage.setLevel('low').catch(() => {})
    const isOpen = await requestPerm(id, again, isWanted)
    // The user may skip during any of the waits, so this is asked again after each slow step.
    // Otherwise a skipped permission could still bring up the helper or set the side.
    if (!isWanted()) return
    const helper = isOpen && id !== 'input' ? await jarnSetup.dragHelper(id).catch(() => null) : null
    if (!isWanted()) return
    setSettingsSide(helper?.settingsSide ?? null)
    const now = await readPerms()
    // Also spoken when the permissions cannot be read, since null counts as not granted.
    if (!now?.[id]) void lines.next('j5-settings')
  })
  const { active } = steps
  // While `perms` is undefined, a missing `active` does not mean the end; without that test, the
  // step could finish before anything was read.
  const isOver = steps.perms !== undefined && active === undefined

  useEffect(() => {
    void lines.next('j0-intro')
    // The next scene would say them.
    return lines.clear
  }, [lines])
  // Must stay below the intro effect. Effects run in order, and `next` would drop a permission
  // line queued before it.
  useEffect(() => {
    if (active) void lines.after(PERM_LINES[active])
    // The settings are no longer needed for the permission before.
    return () => {
      setSettingsSide(null)
      withoutWaiting(() => window.jarnSetup.dragHelper(null))
      withoutWaiting(() => window.jarnStage.setLevel('top'))
    }
  }, [active, lines])

  const finish = useCallback(async () => {
    const ended = await finishPerms(async () => {
      void lines.next('j6-restart')
      // Resolved by the button or by the timer after 6000 ms, whichever comes first. A second
      // resolve has no effect.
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
    // `finish` changes whenever `onDone` does, which reruns this effect. The mark keeps the step
    // from ending twice.
    isFinishing.current = true
    finish().catch((error) => console.error('[jarn-stage] the permissions step did not end:', error))
  }, [isOver, finish])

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
      <PermissionRows steps={steps} settingsSide={settingsSide} onSkip={() => void lines.next('j7-skip')} />
    </section>
  )
}
