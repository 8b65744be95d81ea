/*
 * Renders the stage from a single store: each change of state gives a new layout, and the canvas
 * is moved and scaled to it. Scenes and controls reach the shared stage through the context. Until
 * the saved scene has been read, `scene` is null and no scene is drawn.
 */
import { useEffect, useRef, useState } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { FlightTrail } from '../../shared/flight-trail/flight-trail.tsx'
import { DrawnPointer } from '../canvas/drawn-pointer.tsx'
import { SCENE_VIEWS } from '../scenes/scene-views.ts'
import { demoTrackBadge } from '../script/scene-order.ts'
import { StageContext } from '../script/stage-context.ts'
import { Caption } from '../speech/captions/caption.tsx'
import { SceneControls } from './scene-controls.tsx'
import { createStage } from './stage.ts'
import styles from './stage-app.module.css'
import { isWindowed, layoutOf, useStageState } from './state.ts'

/** The scenes that take the whole display. In the others, the user's own windows matter too. */
const DARKENS = /^(?:keys|character|use-case|payoff|demo-.+)$/

/** The page of the setup stage: one scene at a time, drawn on a canvas that fits the display. */
export function StageApp() {
  const canvas = useRef<HTMLDivElement>(null)
  // The stage is built once and kept for the life of the page. The canvas is passed as a function
  // because its element does not exist yet at this point.
  const [{ stage, start }] = useState(() => createStage(window, () => canvas.current))
  const now = useStageState(stage.store)
  // The function that start returns is the cleanup of the effect, so unmounting ends the stage.
  useEffect(start, [start])

  const { scene, caption, pointer } = now
  const { x, y, scale } = layoutOf(now)
  // True only once the window has really shrunk, so the caption and the trail stay until then.
  const windowed = isWindowed(now)
  const Scene = scene && SCENE_VIEWS[scene]
  const badge = scene && demoTrackBadge(scene, stage.platform)
  return (
    <StageContext value={stage}>
      <main
        className={classNames(styles.stage, now.cursorHidden && styles.withoutCursor)}
        data-scene={scene}
        data-leaving={now.leavingScene || undefined}
        data-fading={now.fading || undefined}
      >
        {scene && DARKENS.test(scene) && <div className={styles.scrim} />}
        {!windowed && <FlightTrail source={window.jarnStage.onTrail} className={styles.trail} />}
        <div ref={canvas} className={styles.canvas} style={{ translate: `${x}px ${y}px`, scale }}>
          {Scene && <Scene key={scene} />}
          {badge && <p className={styles.badge}>{badge.label}</p>}
          <SceneControls />
          <DrawnPointer p={pointer} />
          {!windowed && (
            <div className={styles.caption}>
              <Caption {...caption} />
            </div>
          )}
        </div>
      </main>
    </StageContext>
  )
}
