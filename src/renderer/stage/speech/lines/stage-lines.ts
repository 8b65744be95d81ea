/*
 * Gathers the lines by scene, then flattens them into one table for lookup by line id alone. The
 * satisfies check holds the keys to known scenes but keeps the literal ids, from which the type of
 * a line id is derived. Ids must be unique across scenes, since the merge lets a later line
 * replace an earlier one with the same id.
 */
import type { SceneId } from '../../../../shared/setup/scenes.ts'
import { TOUR_LINES } from '../../../../shared/setup/tour-lines.ts'
import { APP_LINES } from '../../demos/app/lines.ts'
import { BILL_LINES } from '../../demos/bill/lines.ts'
import { CHAT_LINES } from '../../demos/chat/lines.ts'
import { FLIGHT_LINES } from '../../demos/flights/lines.ts'
import { SHEET_LINES } from '../../demos/sheet/lines.ts'
import { SLIDE_LINES } from '../../demos/slides/lines.ts'
import { STUDY_PLAN_LINES } from '../../demos/study-plan/lines.ts'
import { TABLE_LINES } from '../../demos/table/lines.ts'
import {
  CHARACTER_LINES,
  KEYS_LINES,
  MEET_LINES,
  PAYOFF_LINES,
  SETUP_LINES,
  USE_CASE_LINES,
} from './scene-lines.ts'

/** What Jarn says in each scene. */
export const SCENE_LINES = {
  meet: MEET_LINES,
  setup: SETUP_LINES,
  keys: KEYS_LINES,
  character: CHARACTER_LINES,
  'use-case': USE_CASE_LINES,
  'demo-study-plan': STUDY_PLAN_LINES,
  'demo-slides': SLIDE_LINES,
  'demo-sheet': SHEET_LINES,
  'demo-gpt': CHAT_LINES,
  'demo-app': APP_LINES,
  'demo-table': TABLE_LINES,
  'demo-flights': FLIGHT_LINES,
  'demo-bill': BILL_LINES,
  tour: TOUR_LINES,
  payoff: PAYOFF_LINES,
} as const satisfies Partial<Record<SceneId, Record<string, string>>>

/**
 * The conditional type is applied to each member of a union. A plain keyof would give only the ids
 * that all members share.
 */
type IdsOf<Lines> = Lines extends unknown ? keyof Lines : never
export type StageLineId = IdsOf<(typeof SCENE_LINES)[keyof typeof SCENE_LINES]>

/** Every line by its id. */
export const STAGE_LINES = Object.assign({}, ...Object.values(SCENE_LINES)) as Readonly<
  Record<StageLineId, string>
>
