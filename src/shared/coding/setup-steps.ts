import type { CodingAgent } from './live-work.ts'

/** What a step can do that only the user may decide. */
export const SETUP_STEP_RISKS = [
  'payment',
  'deletes',
  'publishes',
  'email',
  'dns',
  'access',
  'unknown',
] as const
export type SetupStepRisk = 'none' | (typeof SETUP_STEP_RISKS)[number]

/** Something that a coding agent has left the user to do in a web service. Its texts come from the agent. */
export interface SetupStep {
  id: string
  service: string
  action: string
  risk: SetupStepRisk
  doable: boolean
  label?: string
  /** An https address. */
  url?: string
  produces?: { name: string; secret: boolean }
  /** Present only on a step that is not doable. */
  why_not?: string
}

/** The labels under which the questions of the setup steps can be answered. */
export const SETUP_CHOICES = {
  doAll: 'Do them',
  pick: 'Pick',
  notNow: 'Not now',
  include: 'Include',
  skip: 'Skip',
  go: 'Go ahead',
  add: 'Add it',
  replace: 'Replace it',
} as const

/** The longest that a question may wait until the island is free. */
export const SETUP_QUEUE_MAX_MS = 180_000

export interface SetupQuestion {
  id: string
  question: string
  choices: string[]
  /** How long it stays, counted from when the user can see it. */
  holdMs: number
  speak: boolean
}

export interface SetupAnswer {
  claimed: boolean
  /** What the user is told. */
  line?: string
}

export interface SetupRunRow {
  id: string
  label: string
  status: 'queued' | 'running' | 'needs_you' | 'done' | 'failed' | 'skipped'
  /** The background task that does the step. */
  taskId?: string
}

/** The checklist of the steps that run. */
export interface SetupRunView {
  id: string
  title: string
  steps: SetupRunRow[]
  done: number
  total: number
  /** Present once the run has ended. */
  summary?: string
}

export interface SetupStepsRequest extends Record<string, unknown> {
  agent: CodingAgent
  reply: string
  now: string
}
