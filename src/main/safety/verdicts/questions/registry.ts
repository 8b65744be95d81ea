/** The confidence from which a verdict is acted on, and from which it is worth a confirmation. */
export interface Bands {
  act: number
  confirm: number
}

/** An arm is one wording of the "ax-step" questions. */
export const QUESTION_ARMS = ['A', 'B', 'C', 'D'] as const
export type QuestionArm = (typeof QUESTION_ARMS)[number]

export interface QuestionTuning {
  arm: QuestionArm
  /** Overrides by question head. */
  bands: Record<string, Bands>
}

/** A calibration holds for one revision. Give every arm a new number when a question or the model changes. */
const REVISIONS: Record<QuestionArm, number> = { A: 1, B: 2, C: 3, D: 4 }
export const JUDGE_MODEL_PIN = 'judge-1'

const USUAL: Bands = { act: 0.85, confirm: 0.6 }
const YES_OR_NO: Bands = { act: 0.9, confirm: 0.7 }

const DEFAULT_BANDS: Record<string, Bands> = {
  action: USUAL,
  target: USUAL,
  text: USUAL,
  key: USUAL,
  url: USUAL,
  route: USUAL,
  container: USUAL,
  step_done: YES_OR_NO,
  effect_landed: YES_OR_NO,
  turn_progress: USUAL,
  // The caller weighs all the probabilities, which may be spread over several harmless effects.
  script_effect: { act: 0.85, confirm: 0.3 },
  // A confident verdict can let a press through without a question.
  control_commits: { act: 0.95, confirm: 0.5 },
  lane_action: USUAL,
  one_step: USUAL,
  ask_class: { act: 0.8, confirm: 0.5 },
  first_open: USUAL,
}

export const VERDICT_QUESTION_HEADS = Object.keys(DEFAULT_BANDS)

/** A head, and an optional suffix as in "step_done:s1". */
export const QUESTION_ID_RE = /^[a-z_]+(?::[\w-]{1,64})?$/

export const headOf = (id: string): string => id.split(':', 1)[0]!

export const verdictRegistryVersion = (arm: QuestionArm): number => REVISIONS[arm]

export const verdictBandsFor = (id: string): Bands => DEFAULT_BANDS[headOf(id)] ?? USUAL

export const isProbability = (value: unknown): value is number =>
  typeof value === 'number' && value >= 0 && value <= 1
