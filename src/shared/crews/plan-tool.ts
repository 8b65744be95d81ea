/*
 * Describes the tool call in which the lead hands over its plan, and reads that call back. One zod
 * schema serves both directions: `crewPlanTool` turns it into the JSON schema of the request, and
 * `parseCrewPlan` checks the reply against it. A change to a field therefore alters what the lead
 * is told and what is accepted.
 */
import { z } from 'zod'
import { CREW_ROLES, CREW_SURFACES, type CrewSurface } from '../tasks/task.ts'
import { asObject } from '../util/json.ts'
import type { CrewPlan } from './plan.ts'

export const CREW_PLAN_TOOL = 'crew_plan'

const names = z.array(z.string()).default([])

/**
 * An unknown role becomes `other` instead of failing the whole plan. Surfaces are plain strings
 * here, so an unknown one does not fail it either.
 */
const Worker = z.object({
  id: z.string().describe('a short name of letters, digits and "-", such as "svelte"'),
  label: z.string().describe('what the user sees: at most 24 characters, such as "Svelte"'),
  role: z.enum(CREW_ROLES).catch('other'),
  surfaces: z
    .array(z.string())
    .describe('what it works with beside files, commands and web search, if anything'),
  goal: z.string().describe('the whole task, for someone who knows nothing but the project'),
  doneWhen: z.string().describe('a check that the worker can make itself'),
  produces: names.describe('the files that it hands over, such as "notes.md"'),
  places: z
    .array(z.string())
    .optional()
    .describe('those of them that belong into the project, under the same paths'),
  needs: names.describe('the files without which it cannot begin, each as "ID:FILE"'),
  writer: z.boolean().optional().describe("true for the one worker that changes the project's files"),
})

const Plan = z.object({
  single: z.boolean().default(false).describe('true when the goal is better done by one worker'),
  workers: z.array(Worker).default([]),
})

/** The description and the input schema of the tool with which the lead gives its plan. */
export function crewPlanTool(offered: readonly CrewSurface[]) {
  // With `input`, fields that have a default are not listed as required, so the lead may leave
  // them out.
  const { $schema: _dialect, ...schema } = z.toJSONSchema(Plan, { io: 'input' })
  // Filtering the full list keeps its order, whatever the order of `offered`.
  const surfaces = CREW_SURFACES.filter((surface) => offered.includes(surface))
  return {
    name: CREW_PLAN_TOOL,
    description: `Starts the workers. Surfaces on this computer: ${surfaces.join(', ') || 'none'}.`,
    input_schema: { ...schema, type: 'object' as const },
  }
}

/** Reads the lead's reply. Returns null unless it has exactly one call of the tool, with the documented fields. */
export function parseCrewPlan(content: unknown): CrewPlan | null {
  const calls = (Array.isArray(content) ? content : [])
    .map(asObject)
    .filter((block) => block?.type === 'tool_use' && block.name === CREW_PLAN_TOOL)
  // No call and several calls both end up as undefined, which the schema rejects, so no call is
  // picked from an ambiguous reply.
  const { data } = Plan.safeParse(calls.length === 1 ? calls[0]!.input : undefined)
  // An empty `places` and a false `writer` are dropped, since `CrewWorkerSpec` knows `writer` only
  // as true or absent.
  return (
    (data && {
      single: data.single,
      workers: data.workers.map(({ writer, places, ...worker }) => ({
        ...worker,
        ...(places?.length && { places }),
        ...(writer && { writer }),
      })),
    }) ??
    null
  )
}
