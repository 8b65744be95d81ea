import type { SceneId } from '../../shared/setup/scenes.ts'
import { textOr } from '../../shared/util/json.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'

const DONE_KEY = 'onboardingCompleted'

/** The stored values, by name, with their keys and what counts as none. */
const PROGRESS = {
  stage: { key: 'liveSetupStage', none: 0 },
  scene: { key: 'liveSetupScene', none: '' },
  step: { key: 'liveSetupStep', none: '' },
  characterPicked: { key: 'liveSetupCharacterPicked', none: false },
  wizardStep: { key: 'onboardingStep', none: 0 },
} as const

export type Progress = ReturnType<typeof createProgress>

/**
 * How far the user is in the setup, kept for the next start. A value that can't be read counts as none, and one that
 * can't be written is lost: the setup goes on without it.
 */
export function createProgress(settings: Pick<KeyValueStore, 'get' | 'set'>) {
  function read(key: string): unknown {
    try {
      return settings.get(key)
    } catch {
      return undefined
    }
  }
  function save(name: keyof typeof PROGRESS, value: number | string | boolean): void {
    try {
      settings.set(PROGRESS[name].key, value)
    } catch {
      // As above.
    }
  }

  return {
    done: () => read(DONE_KEY) === true,
    /** Throws when it can't be stored, because the setup would come back. */
    setDone: () => void settings.set(DONE_KEY, true),
    stage: () => read(PROGRESS.stage.key),
    scene: () => textOr(read(PROGRESS.scene.key), ''),
    step: () => textOr(read(PROGRESS.step.key), ''),
    characterPicked: () => read(PROGRESS.characterPicked.key) === true,
    /** The step of the older setup window. */
    wizardStep: () => read(PROGRESS.wizardStep.key),
    save,
    saveScene: (scene: SceneId | '', step: string) => {
      save('scene', scene)
      save('step', step)
    },
    clear(...names: (keyof typeof PROGRESS)[]) {
      for (const name of names) save(name, PROGRESS[name].none)
    },
  }
}
