import { createContext, useContext } from 'react'
import type { CharacterArt } from '../../../shared/character/catalog.ts'
import type { Point } from '../../../shared/desktop/frame.ts'
import type { StageNotchMode } from '../../../shared/ipc/setup.ts'
import { type StageState, type StageStore, useStageState } from '../app/state.ts'
import type { AnchorRect } from '../canvas/anchors.ts'
import type { KeyState } from '../push-to-talk/keys/key-state.ts'
import type { StageVoice } from '../push-to-talk/stage-voice.ts'
import type { Utterances } from '../push-to-talk/utterances.ts'
import type { Line, SayOptions } from '../speech/speaker.ts'
import type { StagePlatform } from './scene-order.ts'

/** What a scene can do. Points are in units of the canvas. */
export interface Stage {
  /** Resolves when the line is over, or at once when the scene has ended. */
  say(line: Line, options?: SayOptions): Promise<void>
  /** Ends the scene. `skipped` means that the user did not do what it asks for. */
  next(options?: { skipped: boolean }): void
  /** Returns to the scene before. */
  back(): void
  /** Moves the drawn pointer, with the character behind it. Resolves to false when the scene has ended. */
  glide(to: Point): Promise<boolean>
  /** Finds the element on the canvas with this `data-anchor`. */
  anchor(name: string): AnchorRect | null
  /** Sends the character to a point. Null returns it to the user's pointer. */
  fly(to: Point | null): void
  /** The size of the character; 1 is normal. */
  scale(factor: number): void
  visible(on: boolean): void
  /** Shows the character in another drawing. Null returns its own. */
  art(id: CharacterArt | null): void
  notch(mode: StageNotchMode, text?: string, level?: number): void
  /** Takes the mouse for the whole stage. Otherwise clicks reach the windows below. */
  setInteractive(on: boolean): void
  setCursorHidden(on: boolean): void
  /** Silences the current line. */
  quiet(): void

  /** Turns a point of the window into one of the canvas. */
  toCanvas(point: Point): Point
  platform: StagePlatform
  store: StageStore
  keys: KeyState
  onHold: StageVoice['onHold']
  /** Claims what the user says. Returns an unsubscribe function. */
  onUtterance: Utterances['onUtterance']
  /** Keeps the microphone open for the user's next words. Returns a function that ends this. */
  expectSpeech(): () => void
  /** Takes the mouse while the pointer is over a control. Returns a function that ends this. */
  claimMouse(): () => void
}

export const StageContext = createContext<Stage | null>(null)

export function useStage(): Stage {
  const stage = useContext(StageContext)
  if (!stage) throw new Error('a scene was drawn outside the stage')
  return stage
}

export const useStageNow = (): StageState => useStageState(useStage().store)
