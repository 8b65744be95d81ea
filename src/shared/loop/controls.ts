import type { DoneBasis, LoopStatus } from './outcome.ts'
import type { StepState } from './steps.ts'

/** What the loop can see and use right now. */
export interface LoopScope {
  frontApp: string
  frontUrl?: string
  frontTitle?: string
  otherAppsCount: number
  sensors: { screen: boolean; ax: boolean; mic: boolean }
  screenSightPaused: boolean
  blockedFoldersCount: number
  hotConnectors: { id: string; name: string; write: boolean }[]
}

export interface ReceiptStep {
  id: string
  tool: string
  target?: string
  destinationId?: string
  /** The app in which the conversation was open that `destinationId` names. */
  destinationApp?: string
  effect: string
  state: StepState
  checksPassed: number
  checksFailed: number
  checksUnread: number
  beforeShot?: string
  afterShot?: string
  gateRules?: string[]
  gateWhy?: string
}

/** What one ask did, for the island's receipt view. */
export interface AskReceipt {
  askId: string
  said: string
  status: LoopStatus | 'running'
  doneBasis: DoneBasis
  ms: number
  steps: ReceiptStep[]
  apps: string[]
  effectsCount: number
  confirmedCount: number
  standingEligible: boolean
}
