/*
 * Draws one key cap for each part of the shortcut's label and marks those that are down.
 * `useTrigger` gives the label and `useFirstHold` the live keys, while the parent keeps `hasHeld`,
 * which wins over the hint for a short hold.
 */
import { PTT_TRIGGER_LABEL } from '../../../shared/voice/ptt-trigger.ts'
import styles from './shortcut-step.module.css'
import { useFirstHold } from './use-first-hold.ts'
import { useTrigger } from './use-trigger.ts'

interface ShortcutStepProps {
  hasHeld: boolean
  onHold(): void
}

/** The user holds the keys to talk for the first time. */
export function ShortcutStep({ hasHeld, onHold }: ShortcutStepProps) {
  const label = PTT_TRIGGER_LABEL[useTrigger()]
  const { mods, isFlashing, wasShort } = useFirstHold(onHold)
  // A part that is neither `fn` nor a control key follows `mods.key`, which may be undefined and
  // then counts as up.
  const isDown = (key: string) => {
    if (isFlashing) return true
    if (key === 'fn') return mods.fn
    return key === 'control' || key === 'Right Ctrl' ? mods.ctrl : mods.key === true
  }
  const line = hasHeld
    ? 'That is how you call Jarn.'
    : wasShort
      ? 'Hold a little longer.'
      : 'Hold the keys while you speak, and let go when you are done.'
  return (
    <section className={styles.shortcut}>
      <h1>Hold to talk</h1>
      <p role="status">{line}</p>
      <div className={styles.keys}>
        {label.split(' + ').map((key) => (
          <kbd key={key} data-down={isDown(key) || undefined}>
            {key}
          </kbd>
        ))}
      </div>
    </section>
  )
}
