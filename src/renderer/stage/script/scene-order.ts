import {
  isUseCaseId,
  USE_CASE_IDS,
  USE_CASE_OPTIONS,
  type UseCaseId,
} from '../../../shared/backend/use-cases.ts'
import {
  ABSENT_SCENES,
  FIRST_RUN_PREFIX,
  FIRST_RUN_SCENES,
  FIRST_RUN_SUFFIX,
  ICP_DEMO_SCENES,
  isSceneId,
  SCENES,
  type SceneId,
} from '../../../shared/setup/scenes.ts'

export type StagePlatform = keyof typeof ABSENT_SCENES

/** The scenes that play, in order. A user who can't hold the keys to talk yet is not asked to try them. */
export function scenesFor(
  platform: StagePlatform,
  useCase?: UseCaseId | null,
  canHoldKeys = true,
): SceneId[] {
  const scenes = isUseCaseId(useCase)
    ? [...FIRST_RUN_PREFIX, ...ICP_DEMO_SCENES[useCase], ...FIRST_RUN_SUFFIX]
    : FIRST_RUN_SCENES
  return scenes.filter((scene) => !ABSENT_SCENES[platform].has(scene) && (canHoldKeys || scene !== 'keys'))
}

/** After a scene that does not play for this user, the next one that does. */
export function nextSceneFor(
  scene: SceneId,
  platform: StagePlatform,
  useCase?: UseCaseId | null,
  canHoldKeys = true,
): SceneId | null {
  if (scene === 'payoff') return null
  const active = scenesFor(platform, useCase, canHoldKeys)
  if (active.includes(scene)) return active[active.indexOf(scene) + 1] ?? null
  return SCENES.slice(SCENES.indexOf(scene) + 1).find((later) => active.includes(later)) ?? null
}

/** Before a scene that does not play for this user, the last one that does. */
export function prevSceneFor(
  scene: SceneId,
  platform: StagePlatform,
  useCase?: UseCaseId | null,
  canHoldKeys = true,
): SceneId | null {
  const active = scenesFor(platform, useCase, canHoldKeys)
  if (active.includes(scene)) return active[active.indexOf(scene) - 1] ?? null
  return SCENES.slice(0, SCENES.indexOf(scene)).findLast((earlier) => active.includes(earlier)) ?? null
}

/** Returns the position among the demos of its use case, such as "Work 1/2". */
export function demoTrackBadge(
  scene: SceneId,
  platform: StagePlatform,
): { useCase: UseCaseId; label: string } | null {
  for (const useCase of USE_CASE_IDS) {
    const demos: readonly SceneId[] = ICP_DEMO_SCENES[useCase].filter(
      (demo) => !ABSENT_SCENES[platform].has(demo),
    )
    const at = demos.indexOf(scene)
    const name = USE_CASE_OPTIONS.find(({ id }) => id === useCase)?.label
    if (at >= 0) return { useCase, label: `${name} ${at + 1}/${demos.length}` }
  }
  return null
}

/** Returns the scene to start with: the one that was asked for, else the one at which the user stopped. */
export function resolveFirstScene(hash: string, saved: string, platform: StagePlatform): SceneId {
  const asked = new URLSearchParams(hash.replace(/^#/, '')).get('scene')
  return [asked, saved].find(isSceneId) ?? scenesFor(platform)[0]!
}
