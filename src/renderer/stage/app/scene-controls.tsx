import { ChevronLeft } from 'lucide-react'
import { useEffect, useEffectEvent } from 'react'
import type { SceneId } from '../../../shared/setup/scenes.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { BareButton } from '../../ui/kit/controls/button.tsx'
import { Interactive } from '../controls/interactive.tsx'
import { prevSceneFor } from '../script/scene-order.ts'
import { useStage, useStageNow } from '../script/stage-context.ts'
import styles from './scene-controls.module.css'

/** The opening is short, and the last scene has a button of its own. */
const WITHOUT_CONTROLS: readonly SceneId[] = ['cold-open', 'payoff']
/** The scenes up to the setup card are not repeated. */
const WITHOUT_WAY_BACK: readonly (SceneId | null)[] = [null, 'cold-open', 'meet', 'setup']

const leave = () => withoutWaiting(() => window.jarnSetup.later())

/** Return to the scene before, or put the setup off, as Escape does. */
export function SceneControls() {
  const { platform, back } = useStage()
  const { scene, useCase, canHoldKeys, fading, closing } = useStageNow()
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

  if (!canLeave || WITHOUT_CONTROLS.includes(scene)) return null
  return (
    <Interactive className={styles.controls}>
      {!WITHOUT_WAY_BACK.includes(prevSceneFor(scene, platform, useCase, canHoldKeys)) && (
        // The key drops the focus after each use, in which the Space of a talk shortcut would press the button again.
        <BareButton key={scene} className={styles.back} onClick={() => back()}>
          <ChevronLeft size={16} aria-hidden="true" />
          Back
        </BareButton>
      )}
      <BareButton className={styles.leave} onClick={leave}>
        Leave for now <kbd>esc</kbd>
      </BareButton>
    </Interactive>
  )
}
