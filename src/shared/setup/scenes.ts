import { USE_CASE_IDS, type UseCaseId } from '../backend/use-cases.ts'
import type { LiveSetupState } from '../ipc/boot-args.ts'

/** The scenes that show one kind of work each, by what the user mainly uses Jarn for. */
export const ICP_DEMO_SCENES = {
  school: ['demo-study-plan', 'demo-slides'],
  work: ['demo-sheet', 'demo-gpt'],
  building: ['demo-app', 'demo-table'],
  everyday: ['demo-flights', 'demo-bill'],
} as const satisfies Record<UseCaseId, readonly `demo-${string}`[]>

const BEFORE_DEMOS = ['cold-open', 'meet', 'setup', 'keys', 'character', 'use-case'] as const
const AFTER_DEMOS = ['tour', 'payoff'] as const

export type SceneId =
  (typeof BEFORE_DEMOS)[number] | (typeof ICP_DEMO_SCENES)[UseCaseId][number] | (typeof AFTER_DEMOS)[number]

/** The scenes before and after the demos of a use case. */
export const FIRST_RUN_PREFIX: readonly SceneId[] = BEFORE_DEMOS
export const FIRST_RUN_SUFFIX: readonly SceneId[] = AFTER_DEMOS

/** What plays while no use case is chosen. */
export const FIRST_RUN_SCENES: readonly SceneId[] = [...BEFORE_DEMOS, 'demo-gpt', ...AFTER_DEMOS]

/** Every scene once, in the one order by which scenes count as earlier and later. */
export const SCENES: readonly SceneId[] = [
  ...BEFORE_DEMOS,
  ...USE_CASE_IDS.flatMap((useCase): readonly SceneId[] => ICP_DEMO_SCENES[useCase]),
  ...AFTER_DEMOS,
]

/** The scenes that a system never plays, by the name of the system. */
export const ABSENT_SCENES: Readonly<Record<'darwin' | 'win32', ReadonlySet<SceneId>>> = {
  darwin: new Set(),
  win32: new Set(),
}

/** The setup stage that a scene belongs to. */
export const STAGE_INDEX_BY_SCENE: Readonly<Record<SceneId, LiveSetupState['stage']>> = Object.fromEntries(
  SCENES.map((scene) => [scene, scene === 'cold-open' || scene === 'meet' ? 0 : scene === 'setup' ? 1 : 2]),
) as Record<SceneId, number>

export function isSceneId(value: unknown): value is SceneId {
  return (SCENES as readonly unknown[]).includes(value)
}
