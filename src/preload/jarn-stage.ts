/*
 * Carries the requests of the setup's window under the `stage` domain and brings it two events,
 * trail points and the fade-out. Interaction, dragging and the notch go through `sendOp`; the
 * other requests use `invokeOp` and return its result. The scene and the setup step each have a
 * call that saves and one that reads back, so the page can pick up where it was.
 */
import type { Point } from '../shared/desktop/frame.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { StageNotchMode } from '../shared/ipc/setup.ts'
import type { SetupStep } from '../shared/setup/card-steps.ts'
import type { SceneId } from '../shared/setup/scenes.ts'
import type { TOUR_START, TourTarget } from '../shared/setup/tour.ts'
import type { IpcClient } from './client.ts'

/**
 * In milliseconds, for a fade-out event that names no duration.
 */
const DEFAULT_FADE_MS = 50

/** The window in which the first-run setup plays. */
export function createJarnStage({ invokeOp, sendOp, onDomainEvent }: IpcClient) {
  const { stage } = IPC_DOMAIN
  return {
    setInteractive: (on: boolean) => sendOp(stage, 'jarn:stage:interactive', on),
    // Only the phase is sent, without coordinates, so the receiver has to find the pointer's
    // position itself.
    drag: (phase: 'start' | 'move' | 'end') => sendOp(stage, 'jarn:stage:drag', phase),
    // The three arguments travel as one object, unlike those of the other calls here.
    // `notch(mode)` sends `text` and `level` as undefined. This `level` is a number and has
    // nothing to do with the 'low' and 'top' of `setLevel`.
    notch: (mode: StageNotchMode, text?: string, level?: number) =>
      sendOp(stage, 'jarn:stage:notch', { mode, text, level }),
    setLevel: (level: 'low' | 'top') => invokeOp(stage, 'jarn:stage:level', level),
    setWindowed: (on: boolean) => invokeOp(stage, 'jarn:stage:windowed', on),
    origin: () => invokeOp(stage, 'jarn:stage:origin'),
    saveScene: (scene: SceneId) => invokeOp(stage, 'jarn:stage:scene', scene),
    savedScene: () => invokeOp(stage, 'jarn:stage:savedScene'),
    saveSetupStep: (step: SetupStep) => invokeOp(stage, 'jarn:stage:setupStep', step),
    savedSetupStep: () => invokeOp(stage, 'jarn:stage:savedSetupStep'),
    markCharacterPicked: () => invokeOp(stage, 'jarn:stage:characterPicked'),
    // The step goes along with the request, so no separate `saveSetupStep` is needed to pass it
    // on.
    relaunchForScreen: (step: SetupStep) => invokeOp(stage, 'jarn:stage:relaunchForScreen', step),
    tour: (target: typeof TOUR_START | TourTarget | null) => invokeOp(stage, 'jarn:stage:tour', target),
    onTrail: (callback: (point: Point) => void) => onDomainEvent(stage, 'stage:trail', callback),
    // The type test keeps a duration of 0 as 0, where a `||` would turn it into 50. An event
    // without a number gives 50.
    onFadeOut: (callback: (ms: number) => void) =>
      onDomainEvent(stage, 'stage:fade-out', (ms) => callback(typeof ms === 'number' ? ms : DEFAULT_FADE_MS)),
  }
}
