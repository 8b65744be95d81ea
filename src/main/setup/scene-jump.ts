/*
 * Puts the setup at a chosen scene as if the user had got there. It first quiets the island, then
 * writes the scene and step to the stored progress, starts the live setup at the matching stage,
 * brings the character into line and finally reopens the stage. The order matters, because later
 * steps read what earlier ones stored.
 */
import type { AppWindow } from '../../platform/windows.ts'
import { SCENES, type SceneId, STAGE_INDEX_BY_SCENE } from '../../shared/setup/scenes.ts'
import type { Island } from '../surfaces/island/island.ts'
import type { SetupCharacter } from './character.ts'
import type { LiveSetup } from './live-setup.ts'
import type { Progress } from './progress.ts'
import type { Stage } from './windows/stage/stage-window.ts'

interface SceneJumpDeps {
  progress: Progress
  liveSetup: LiveSetup
  character: SetupCharacter
  stage: Stage
  island: Pick<Island, 'cancelIslandTask' | 'hideIsland'>
  getCharacterWindow(): AppWindow | null
}

/** Returns the function with which the debug server plays the setup from a scene. */
export function createSceneJump({ progress, liveSetup, character, stage, island, ...deps }: SceneJumpDeps) {
  return function jumpToScene(scene: SceneId, step?: string): { ok: true; scene: SceneId; step?: string } {
    // Checked before anything is changed, so a failed jump leaves the progress and the windows
    // alone.
    if (!deps.getCharacterWindow()) throw new Error('no character window')
    island.cancelIslandTask()
    island.hideIsland()
    progress.saveScene(scene, step || (scene === 'setup' ? 'signin' : ''))
    // A jump to the character scene or an earlier one makes the pick open again. This has to
    // precede the characterPicked check below.
    if (SCENES.indexOf(scene) <= SCENES.indexOf('character')) progress.clear('characterPicked')
    // The stage is given outright, since a start without one would resume from the stored stage.
    liveSetup.startLiveSetup({ stage: STAGE_INDEX_BY_SCENE[scene] })
    // A user who chose to have no character keeps that choice.
    if (!progress.characterPicked()) character.bringBack()
    if (!character.isHiddenByUser()) character.follow()
    character.setArt(null)
    stage.closeStage()
    stage.openStage(scene)
    return { ok: true, scene, ...(step && { step }) }
  }
}
