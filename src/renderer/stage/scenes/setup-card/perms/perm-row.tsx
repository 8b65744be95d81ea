/*
 * Draws one permission as a list row, purely from its props. The active row carries the ask and
 * skip buttons and at most one hint about the settings; the other rows show just their state.
 * Asking and skipping go back to the parent through `onAsk` and `onSkip`, so the row changes when
 * new props arrive.
 */
import { Accessibility, Check, Keyboard, Mic, MonitorUp } from 'lucide-react'
import type { DisplaySide } from '../../../../../shared/ipc/setup.ts'
import { ownLine } from '../../../../shared/platform-wording.ts'
import { GlassPopoverContent } from '../../../../ui/glass/popover/glass-popover-content.tsx'
import { GlassPopoverTrigger } from '../../../../ui/glass/popover/glass-popover-trigger.tsx'
import { BareButton, Button } from '../../../../ui/kit/controls/button.tsx'
import { Popover } from '../../../../ui/kit/popups/popover.tsx'
import { SCREENSHOT_NOTE } from '../screenshot-note.ts'
import type { Perm } from './permissions.ts'
import styles from './perms.module.css'

/**
 * Typed as a full record, so a permission added to `Perm` does not compile until it has its texts
 * and icon here.
 */
const PERM_ASK: Record<Perm, { title: string; sub: string; Icon: typeof Mic }> = {
  mic: { title: 'Microphone', sub: 'Talk to Jarn instead of typing.', Icon: Mic },
  ax: { title: 'Accessibility', sub: 'Let Jarn click and type for you.', Icon: Accessibility },
  input: { title: 'Input Monitoring', sub: 'Hold the keys to talk in any app.', Icon: Keyboard },
  screen: { title: 'Screen Recording', sub: 'Let Jarn see what you are working on.', Icon: MonitorUp },
}

/**
 * Each text completes the sentence 'The settings opened …', so it must read on from there.
 */
const SETTINGS_PLACE: Record<DisplaySide, string> = {
  left: 'on your left display',
  right: 'on your right display',
  above: 'on the display above',
  below: 'on the display below',
}

interface PermRowProps {
  id: Perm
  isActive: boolean
  isGranted: boolean
  isSkipped: boolean
  /**
   * Shows the hint to look in the list, but just on an active row with no `settingsSide`, and not
   * for the microphone.
   */
  wasAsked: boolean
  /**
   * Takes precedence over `wasAsked`: 'left' on an active row gives 'The settings opened on your
   * left display.', and null leaves room for the list hint.
   */
  settingsSide: DisplaySide | null
  askLabel: string
  onAsk(): Promise<void>
  onSkip(): void
}

/**
 * The states can overlap, and the order of the tests settles what is seen. A granted row shows the
 * check mark even if it was skipped before. A skipped row shows 'Later' unless it is active again,
 * when its buttons return. The data attributes use undefined for false because React then leaves
 * them out, while a plain false would be written as the text "false".
 */
export function PermRow({ id, isActive, isGranted, isSkipped, ...row }: PermRowProps) {
  const { title, sub, Icon } = PERM_ASK[id]
  return (
    <li className={styles.row} data-active={isActive || undefined} data-granted={isGranted || undefined}>
      <Icon size={24} aria-hidden="true" />
      <div className={styles.text}>
        <h2>{title}</h2>
        <p>{sub}</p>
        {isActive && (
          <div className={styles.acts}>
            <Button tone="ink" onClick={row.onAsk}>
              {row.askLabel}
            </Button>
            <BareButton className={styles.link} onClick={() => row.onSkip()}>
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
        {isActive && row.settingsSide && <p>The settings opened {SETTINGS_PLACE[row.settingsSide]}.</p>}
        {isActive && !row.settingsSide && row.wasAsked && id !== 'mic' && <p>Look for Jarn in the list.</p>}
      </div>
      {isGranted && <Check size={20} className={styles.done} aria-label="Allowed" />}
      {!isGranted && isSkipped && !isActive && <span className={styles.later}>Later</span>}
    </li>
  )
}
