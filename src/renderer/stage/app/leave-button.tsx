import { useEffect, useEffectEvent } from 'react'
import type { SceneId } from '../../../shared/setup/scenes.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { BareButton } from '../../ui/kit/controls/button.tsx'
import { Interactive } from '../controls/interactive.tsx'
import { useStageNow } from '../script/stage-context.ts'
import styles from './leave-button.module.css'

/** The opening is short, and the last scene has a button of its own. */
const WITHOUT_BUTTON: readonly SceneId[] = ['cold-open', 'payoff']

const leave = () => withoutWaiting(() => window.jarnSetup.later())

/** Puts the setup off from a scene that fills the display. Escape does the same. */
export function LeaveButton() {
  const { scene, fading, closing } = useStageNow()
  // The setup card is an ordinary window, which Escape does not close.
  const canLeave = scene !== null && scene !== 'setup' && !fading && !closing

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key === 'Escape' && canLeave && !event.defaultPrevented && !event.isComposing) leave()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [])

  if (!canLeave || WITHOUT_BUTTON.includes(scene)) return null
  return (
    <Interactive className={styles.place}>
      <BareButton className={styles.leave} onClick={leave}>
        Leave for now <kbd>esc</kbd>
      </BareButton>
    </Interactive>
  )
}
