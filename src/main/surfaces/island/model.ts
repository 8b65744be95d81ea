import type { Point, Rectangle } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { type IslandMode, TOP_OVERSCAN } from '../../../shared/island/sizes.ts'
import type { IslandState } from '../../../shared/island/state.ts'
import type { IslandView } from './geometry.ts'
import { type IslandPhaseState, initialIslandPhaseState } from './phase.ts'

export const RESTING_MODE: IslandMode = 'panel'

/** The state that the island's modules share. Timers stay with the module that owns them. */
export interface IslandModel {
  /** Null before the window is created and after it has closed. */
  window: AppWindow | null
  /** The page has subscribed to the island's events. */
  pageListening: boolean
  /** All updates merged, for a page that loads later. */
  content: IslandState
  view: IslandView
  phase: IslandPhaseState
  /** The island's own area inside the window. The rest of the window is a transparent margin. */
  granted: Rectangle | null
  /** How much of the menu bar shows through the granted area: an answer's card lies below the camera's band. */
  menuBarHeight: number
  pointer: { overIsland: boolean; inGutter: boolean; hoveringPill: boolean }
  /** The island is leaving because the user turned to another app. */
  retracting: boolean
  /** The time of the last show. What a task shows on the open island doesn't count. */
  summonedAt: number
  /** The user has opened the island, which gets the keyboard if it can take it before this time. */
  awaitsKeyboardUntil: number
  /** The island has taken the keyboard by itself, and the user has pressed nothing in it since. */
  keyboardUnused: boolean
}

export const createIslandModel = (): IslandModel => ({
  window: null,
  pageListening: false,
  content: {},
  view: { mode: RESTING_MODE },
  phase: initialIslandPhaseState(),
  granted: null,
  menuBarHeight: 0,
  pointer: { overIsland: false, inGutter: false, hoveringPill: false },
  retracting: false,
  summonedAt: 0,
  awaitsKeyboardUntil: 0,
  keyboardUnused: false,
})

export const guideActive = (model: IslandModel): boolean => model.content.active === true

export const awaitsKeyboard = (model: IslandModel): boolean => Date.now() < model.awaitsKeyboardUntil

export const visibleWindow = ({ window }: IslandModel): AppWindow | null =>
  window?.isVisible() ? window : null

export const menuBarShowsAt = ({ granted, menuBarHeight }: IslandModel, { y }: Point): boolean =>
  granted !== null && y < granted.y + TOP_OVERSCAN + menuBarHeight

export const showsTaskQuestion = ({ view: { mode }, content }: IslandModel): boolean =>
  mode === 'answer' && content.backgroundResult?.status === 'waiting_for_input'

/** Only the panel and an answer give way when the user turns to another app. The question of a background task stays. */
export const mayFallBehind = (model: IslandModel): boolean =>
  !guideActive(model) &&
  (model.view.mode === 'panel' || model.view.mode === 'answer') &&
  !showsTaskQuestion(model)
