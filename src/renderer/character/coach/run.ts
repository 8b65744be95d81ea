import type { CoachStage } from './stage.ts'
import type { WaiterSlot } from './waiter-slot.ts'

export type CoachBridge = Pick<
  Window['jarn'],
  | 'activateApp'
  | 'atlasKnowledgeForAsk'
  | 'axDigest'
  | 'computerTurn'
  | 'edge'
  | 'execAction'
  | 'frontmostApp'
  | 'getDeviceId'
  | 'getSession'
  | 'installedApps'
  | 'getOfficialSteps'
  | 'learnBackground'
  | 'loop'
  | 'onRingSignal'
  | 'openApp'
  | 'openPlayground'
  | 'openUrl'
  | 'overlayHideRing'
  | 'overlayRing'
  | 'platform'
  | 'readClipboard'
  | 'runningAppsDetailed'
  | 'showCoachStep'
  | 'verifyTarget'
  | 'workspacesList'
>

/** One tour or walkthrough. Its work checks `stale` after every wait. */
export interface CoachRun {
  jarn: CoachBridge
  stage: CoachStage
  /** Through these the user's words and the card's buttons reach the stop or step that waits. */
  waiters: {
    tour: WaiterSlot<'next' | 'back' | 'again' | 'wait' | 'stop'>
    step: WaiterSlot<'next' | 'said' | 'wait' | 'stop'>
  }
  stale(): boolean
  /** Makes the island give up the keyboard. */
  releaseKeyboard(): Promise<unknown>
}

export interface CoachEnding {
  outcome: 'done' | 'gave_up' | 'aborted' | 'error'
  line: string
  /** Shown as a lesson in place of the line. */
  lesson?: string
  /** The learner's last words are a new ask. */
  isNewAsk?: true
}

/** The ending of a run that went stale. Nothing of it is shown. */
export const STOPPED: CoachEnding = { outcome: 'aborted', line: '' }

export const logCoach = (line: string) => console.log(`[jarn-coach] ${line}`)
