import { useSyncExternalStore } from 'react'
import type { UseCaseId } from '../../../shared/backend/use-cases.ts'
import { DEFAULT_CHARACTER } from '../../../shared/character/catalog.ts'
import type { Point } from '../../../shared/desktop/frame.ts'
import type { VoiceStyle } from '../../../shared/ipc/settings.ts'
import type { SceneId } from '../../../shared/setup/scenes.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import type { PttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import { type Size, stageCanvasLayout } from '../canvas/layout.ts'

export interface StageState {
  /** Null until the first scene is known. */
  scene: SceneId | null
  useCase: UseCaseId | null
  voice: VoiceStyle
  character: string
  /** The keys that start a hold. */
  trigger: PttTrigger
  /** The position of the stage's display on the screen. */
  origin: Point
  display: Size
  viewport: Size
  /** The scene wants an ordinary window of the size of the setup card. */
  windowed: boolean
  /** `ms` is the length of the voice clip, or null when the line is only shown. */
  caption: { text: string; ms: number | null }
  /** The tip of the drawn pointer. */
  pointer: Point | null
  cursorHidden: boolean
  /** The user has just finished the setup card. */
  hasFinishedCard: boolean
  /** The permissions for holding the keys to talk are there. */
  canHoldKeys: boolean
  /** The user has held the keys to talk once. */
  hasUsedKeys: boolean
  /** The last demo or choice leaves the screen before the next scene begins. */
  leavingScene: boolean
  /** The stage fades out before it closes. */
  fading: boolean
  closing: boolean
}

export const NO_CAPTION: StageState['caption'] = { text: '', ms: null }

export type StageStore = ReturnType<typeof createStageStore>

export function createStageStore(platform: 'darwin' | 'win32') {
  const changed = createListeners('stage state')
  let state: StageState = {
    scene: null,
    useCase: null,
    voice: 'chill',
    character: DEFAULT_CHARACTER,
    trigger: platform === 'win32' ? 'rctrl' : 'fn-control',
    origin: { x: 0, y: 0 },
    display: { width: 0, height: 0 },
    viewport: { width: window.innerWidth, height: window.innerHeight },
    windowed: false,
    caption: NO_CAPTION,
    pointer: null,
    cursorHidden: false,
    hasFinishedCard: false,
    canHoldKeys: true,
    hasUsedKeys: false,
    leavingScene: false,
    fading: false,
    closing: false,
  }
  return {
    get: () => state,
    set(patch: Partial<StageState>): void {
      state = { ...state, ...patch }
      changed.emit()
    },
    subscribe: changed.add,
  }
}

/** The window changes its size a moment after the scene asks for it. */
export const isWindowed = ({ windowed, display, viewport }: StageState) =>
  windowed && viewport.width < display.width

export const layoutOf = (state: StageState) =>
  stageCanvasLayout(state.display, isWindowed(state), state.viewport)

export const useStageState = (store: StageStore) => useSyncExternalStore(store.subscribe, store.get)
