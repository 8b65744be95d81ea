import type { AnswerDefinition, AnswerSection } from '../answers/records.ts'
import type { Point } from '../desktop/frame.ts'
import type { SetupStep } from '../setup/card-steps.ts'
import type { SetupEndOptions } from '../setup/end.ts'
import type { SceneId } from '../setup/scenes.ts'
import type { StarterChip } from '../setup/starter-tasks.ts'
import type { TOUR_START, TourTarget } from '../setup/tour.ts'
import type { LiveSetupState } from './boot-args.ts'
import type { PermissionId } from './permissions.ts'

/** Where System Settings opened, seen from the display of the stage. */
export type DisplaySide = 'left' | 'right' | 'above' | 'below'

export type StageNotchMode = 'rest' | 'listening' | 'working' | 'level' | 'clear'

/** The character in the onboarding window, in pixels of that window. `x` and `y` are its centre. */
export interface ExitFlightRequest extends Point {
  size: number
  scale: number
  totalMs: number
}

/** A prepared lesson that the character page shows as its own. */
export interface DemoLesson {
  title: string
  answer: string
  sections: AnswerSection[]
  definitions: AnswerDefinition[]
  say: string
  demoAsk: string
  hasMore: boolean
}

declare module './ipc.ts' {
  interface SetupOps {
    'jarn:setup:get': () => LiveSetupState
    /** Setup only moves forward: an earlier stage changes nothing. */
    'jarn:setup:stage': (stage: number) => LiveSetupState
    'jarn:setup:complete': (options?: SetupEndOptions) => { ok: boolean }
    'jarn:setup:starterContext': () => StarterChip[]
    /** `skipped` is true for an account that has used Jarn before: setup is then over. */
    'jarn:setup:afterSignIn': () => { skipped: boolean }
    'jarn:setup:later': () => { ok: boolean }
    'jarn:setup:replayTour': () => { ok: boolean }
    /** Takes a point on the screen; null returns the character to the pointer. */
    'jarn:setup:flyTo': (point: Point | null) => { ok: boolean }
    'jarn:setup:scale': (scale: number) => { ok: boolean }
    'jarn:setup:visible': (on: boolean) => { ok: boolean }
    'jarn:setup:art': (id: string | null) => { ok: boolean }
    'jarn:setup:spot': (name: 'center' | 'settings') => Point
    /** `settingsSide` is null while System Settings is on the display of the stage, or was not found. */
    'jarn:setup:dragHelper': (permission: PermissionId | null) => { settingsSide: DisplaySide | null }
    'jarn:setup:dragApp': () => void
    'jarn:setup:dragHelperClose': () => void
    'jarn:setup:showAppInFinder': () => void
  }
  interface SetupEvents {
    'setup:state': (state: LiveSetupState) => void
  }
  interface StageOps {
    'jarn:stage:interactive': (on: boolean) => void
    'jarn:stage:level': (level: 'low' | 'top') => { ok: boolean }
    'jarn:stage:windowed': (on: boolean) => { ok: boolean }
    'jarn:stage:drag': (phase: 'start' | 'move' | 'end') => void
    'jarn:stage:origin': () => Point & { width: number; height: number }
    'jarn:stage:scene': (scene: SceneId) => { ok: boolean }
    /** Returns an empty text when there is none. */
    'jarn:stage:savedScene': () => string
    'jarn:stage:setupStep': (step: SetupStep) => { ok: boolean }
    'jarn:stage:savedSetupStep': () => string
    'jarn:stage:characterPicked': () => { ok: boolean }
    'jarn:stage:relaunchForScreen': (step: SetupStep) => { ok: boolean }
    /** Returns whether the control is on screen. Null ends the tour. */
    'jarn:stage:tour': (target: typeof TOUR_START | TourTarget | null) => boolean
    'jarn:stage:notch': (notch: { mode: StageNotchMode; text?: string; level?: number }) => void
  }
  interface StageEvents {
    /** The window closes: the page has this many milliseconds to become silent. */
    'stage:fade-out': (ms: number) => void
  }
  interface IslandOps {
    /** The line of the tour is over, or could not be said. */
    'island:tourAudioDone': () => void
  }
  interface IslandEvents {
    /** To the character page. */
    'guide:demoTeach': (lesson: DemoLesson) => void
    /** The tour shows sample records in place of the user's own. */
    'island:tourDemo': (on: boolean) => void
    /** Marks a control; null ends the tour. */
    'island:tour': (target: TourTarget | null) => void
    /** Says a line of the tour, in which "{talk}" stands for the user's keys. */
    'island:tourAudio': (line: string) => void
  }
  interface OnboardingOps {
    /** Opens the setup, which the user may go through again. `step` is a step of the older setup window. */
    'jarn:onboarding:open': (step?: number) => void
    /** Keeps the step for the next start. */
    'jarn:onboarding:step': (step: number) => void
    /**
     * Plays the welcome video in place of the window, which comes back when it is over. With `onDesktop`,
     * Jarn does on the user's desktop what the video shows.
     */
    'jarn:onboarding:video': (onDesktop: boolean) => void
    /** `leg1Ms` is how long the character flies inside the onboarding window. */
    'jarn:onboarding:flyToNotch': (request: ExitFlightRequest) => { ok: true; leg1Ms: number } | { ok: false }
    /** Returns by how many pixels the window grew upward. */
    'jarn:onboarding:liftForExit': () => { lift: number }
    'jarn:onboarding:complete': () => { ok: boolean }
    'jarn:onboarding:walkthrough': () => void
    'jarn:onboarding:close': () => void
  }
  interface OnboardingEvents {
    'onboarding:goToStep': (step: number) => void
  }
}
