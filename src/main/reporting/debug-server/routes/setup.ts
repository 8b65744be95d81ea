/*
 * Lets a caller move the setup to a scene or start a cue of the welcome video. Input is checked
 * before a control is called, so a refused request changes nothing.
 */
import { isSceneId, type SceneId } from '../../../../shared/setup/scenes.ts'
import { cutValue } from '../../../../shared/util/cut-text.ts'
import { type DebugRoutes, readFields, refuse } from '../route.ts'

const CUE_MAX = 40

export interface SetupControls {
  jumpToScene(scene: SceneId, step?: string): unknown
  /** Starts a beat of the welcome video, which goes on after the reply. */
  runCue(cue: string): void
  resetCues(): void
}

export function setupRoutes({ jumpToScene, runCue, resetCues }: SetupControls): DebugRoutes {
  return {
    'POST /stage-scene'(body) {
      const { scene, step } = readFields(body)
      if (!isSceneId(scene)) return refuse(400, 'invalid scene')
      // The control's own return value becomes the reply's body.
      return { body: jumpToScene(scene, typeof step === 'string' ? step : undefined) }
    },
    'POST /demo-cue'(body) {
      const { cue: given, reset } = readFields(body)
      const cue = cutValue(given, CUE_MAX)
      if (!cue) return refuse(400, 'no cue')
      // Must come before runCue, so that the reset can't undo the cue being started.
      if (reset === true) resetCues()
      runCue(cue)
      return { body: { ok: true, cue } }
    },
  }
}
