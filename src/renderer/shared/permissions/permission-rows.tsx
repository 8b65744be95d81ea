/*
 * Draws the list in which the user grants permissions one at a time. The state lives in
 * `PermissionSteps`: its polled `perms` decide which rows are granted, and its `active` decides
 * which single row gets buttons. Clicks go back through `steps.ask` and `steps.skip`, and the next
 * render shows the result, so the rows keep no state of their own.
 */
import { Accessibility, Check, Keyboard, Mic, MonitorUp } from 'lucide-react'
import type { DisplaySide } from '../../../shared/ipc/setup.ts'
import { GlassPopoverContent } from '../../ui/glass/popover/glass-popover-content.tsx'
import { GlassPopoverTrigger } from '../../ui/glass/popover/glass-popover-trigger.tsx'
import { BareButton, Button } from '../../ui/kit/controls/button.tsx'
import { Popover } from '../../ui/kit/popups/popover.tsx'
import { ownLine } from '../platform-wording.ts'
import styles from './permission-rows.module.css'
import { ASKED, type Perm, type PermState } from './permissions.ts'
import { SCREENSHOT_NOTE } from './screenshot-note.ts'
import type { PermissionSteps } from './use-permission-steps.ts'

/**
 * Typed as a record over `Perm`, so a new permission does not compile until it has its wording
 * here. `hintOf` can replace `sub`.
 */
const PERM_ASK: Record<Perm, { title: string; sub: string; Icon: typeof Mic }> = {
  mic: { title: 'Microphone', sub: 'Talk to Jarn instead of typing.', Icon: Mic },
  ax: { title: 'Accessibility', sub: 'Let Jarn click and type for you.', Icon: Accessibility },
  input: { title: 'Input Monitoring', sub: 'Hold the keys to talk in any app.', Icon: Keyboard },
  screen: { title: 'Screen Recording', sub: 'Let Jarn see what you are working on.', Icon: MonitorUp },
}

/**
 * Each value completes the sentence "The settings opened …", so it has to read on from there.
 */
const SETTINGS_PLACE: Record<DisplaySide, string> = {
  left: 'on your left display',
  right: 'on your right display',
  above: 'on the display above',
  below: 'on the display below',
}

interface PermissionRowsProps {
  steps: PermissionSteps
  /** Where the settings opened, if not on the display of this page. */
  settingsSide?: DisplaySide | null
  /**
   * Runs after the skip has been recorded in `steps`, for whatever else the page has to do then.
   */
  onSkip?(): void
}

/** The permissions, one after the other: the user grants or skips the active one. */
export function PermissionRows({ steps, settingsSide, onSkip }: PermissionRowsProps) {
  const { perms } = steps
  // Undefined until the first reading arrives. Drawing rows before that would show permissions as
  // missing that may be granted.
  if (!perms) return null
  return (
    <ul className={styles.rows}>
      {ASKED.map((id) => (
        <PermissionRow key={id} {...{ id, perms, steps, settingsSide, onSkip }} />
      ))}
    </ul>
  )
}

/**
 * An active row is never a granted one, because `active` is picked among the missing permissions.
 * Its main button follows `opensSettings`, the same test that `steps.ask` uses to pass over the
 * system's prompt, so the label matches what the click does. Below the buttons, the line about the
 * display takes precedence over the one about finding the app in the list.
 */
function PermissionRow(props: PermissionRowsProps & { id: Perm; perms: PermState }) {
  const { id, perms, steps, settingsSide, onSkip } = props
  const { title, sub, Icon } = PERM_ASK[id]
  const isGranted = perms[id]
  const isActive = id === steps.active
  function skip(): void {
    steps.skip(id)
    onSkip?.()
  }
  // With `|| undefined`, React leaves the attribute out instead of writing "false", so a style
  // that selects on its mere presence matches only when it is true.
  return (
    <li className={styles.row} data-active={isActive || undefined} data-granted={isGranted || undefined}>
      <Icon size={24} aria-hidden="true" />
      <div className={styles.text}>
        <h2>{title}</h2>
        <p>{hintOf(id, perms) ?? sub}</p>
        {isActive && (
          <div className={styles.acts}>
            <Button tone="ink" onClick={() => steps.ask(id)}>
              {steps.opensSettings(id) ? 'Open Settings' : 'Allow'}
            </Button>
            <BareButton className={styles.link} onClick={skip}>
              Skip for now
            </BareButton>
            {id === 'screen' && (
              <Popover>
                <GlassPopoverTrigger render={<BareButton className={styles.link} />}>
                  What happens to my screen?
                </GlassPopoverTrigger>
                <GlassPopoverContent side="bottom" align="start" className={styles.note}>
                  {ownLine(SCREENSHOT_NOTE)}
                </GlassPopoverContent>
              </Popover>
            )}
          </div>
        )}
        {isActive && settingsSide && <p>The settings opened {SETTINGS_PLACE[settingsSide]}.</p>}
        {isActive && !settingsSide && steps.wasAsked(id) && id !== 'mic' && (
          <p>Look for {perms.countedApp ?? 'Jarn'} in the list.</p>
        )}
      </div>
      {isGranted && <Check size={20} className={styles.done} aria-label="Allowed" />}
      {!isGranted && steps.wasSkipped(id) && !isActive && <span className={styles.later}>Later</span>}
    </li>
  )
}

/**
 * Returns undefined when there is nothing special to say, and the row then falls back to its usual
 * subtitle.
 */
function hintOf(id: Perm, { screen, screenPending, micBlocked }: PermState): string | undefined {
  // Both are needed: the row already has its check mark, and this line explains why the permission
  // has no effect yet.
  if (id === 'screen' && screen && screenPending) return 'Works once Jarn has started again.'
  // A blocked microphone is passed over when the active step is chosen, so this row has no
  // buttons, only this explanation.
  if (id === 'mic' && micBlocked) return 'Blocked by a policy on this computer. Setup can continue.'
  return undefined
}
