import { COACH_PLAN_MAX_MILESTONES, type RouteMilestone } from './read-plan.ts'

const COACH_PLAN_MARKER = '[ROUTE PLAN REQUEST]'
const COACH_PLAN_SCHEMA_TEXT = JSON.stringify({
  type: 'object',
  required: ['milestones'],
  properties: {
    milestones: {
      type: 'array',
      // A single milestone says that the goal needs no route.
      minItems: 1,
      maxItems: COACH_PLAN_MAX_MILESTONES,
      items: { type: 'string' },
    },
  },
})

export interface RoutePlan {
  milestones: RouteMilestone[]
  /** The milestone being worked on, from 1. */
  current: number
}

export function buildPlanAsk(ask: string, failedInstruction = ''): string {
  const failed = failedInstruction.trim()
  return [
    ask,
    '',
    COACH_PLAN_MARKER,
    failed
      ? `The route being followed is NOT working: the user was already told to "${failed}" and the walkthrough is back at the same place. Produce a REVISED plan from the CURRENT screen that explicitly avoids that failed hop.`
      : 'Before any coaching begins, think through the WHOLE route from the current screen to the goal.',
    `Return ONLY one JSON object that matches this JSON Schema: ${COACH_PLAN_SCHEMA_TEXT}. Example: {"milestones":["Open the app's settings","Open the connectors section :: a list of connectors is visible","Connect the account"]}.`,
    'Each milestone is one plain sentence: an ordered outcome, not a click. Optionally "goal :: what the screen shows when you are there". A milestone is never JSON, never a list, never a step or an action name. No step fields, no prose, no code fences.',
    'Milestones are ordered outcomes across the apps needed to finish the task. Use the current screen to identify the product, but do not detour through an unrelated article when official setup instructions are the direct route.',
    'For installation, continue past copying/downloading to running the installer, handling errors and verifying it works. For getting-started or project requests, include a small runnable example in its own project/environment.',
  ].join('\n')
}

export function buildPlanRepairAsk(
  ask: string,
  bad: unknown,
  problem: string,
  failedInstruction?: string,
): string {
  return [
    buildPlanAsk(ask, failedInstruction),
    '',
    `YOUR LAST PLAN DID NOT MATCH THE SCHEMA (${problem}). It was: ${(JSON.stringify(bad) ?? '').slice(0, 600)}`,
    'Return the corrected object now: {"milestones":[...]} with each milestone as its own plain-sentence string.',
  ].join('\n')
}

/** The plan as each later request for a step carries it. */
export function planContextOf({ milestones, current }: RoutePlan): string {
  const lines = milestones.map(({ goal, signature }, at) => {
    const mark = at + 1 < current ? 'DONE' : at + 1 === current ? 'CURRENT' : 'PENDING'
    return `${at + 1}. [${mark}] ${goal.slice(0, 54)}${signature && ` | ${signature.slice(0, 22)}`}`
  })
  return [
    'WALKTHROUGH ROUTE (adapt unnecessary detours; preserve verified progress):',
    ...lines,
    'Follow the latest user goal. Skip confirmed work; adapt the remaining route to new evidence or corrections. Copying is not installation. Continue across apps as needed.',
    'Set "planProgress" to the 1-based milestone supported by the screen and completed-action history; omit if uncertain.',
  ].join('\n')
}
