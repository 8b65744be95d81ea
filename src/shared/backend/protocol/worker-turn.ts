import { z } from 'zod'
import { CREW_SURFACES } from '../../tasks/task.ts'
import { text } from './common.ts'

/** "desktop-worker-turn": one model turn of a background worker. */
const Block = z.looseObject({ type: text })

export const ToolDefinition = z.object({
  name: text,
  description: z.string().default(''),
  input_schema: z.looseObject({ type: z.literal('object') }),
})
export type ToolDefinition = z.input<typeof ToolDefinition>

export const WorkerMessage = z.object({
  role: z.enum(['user', 'assistant']),
  content: z.union([z.string(), z.array(Block)]),
})
/** Its blocks are in the form of the Messages API. */
export type WorkerMessage = z.input<typeof WorkerMessage>
export type WorkerBlock = z.input<typeof Block>

/** The instruction files that a project keeps for coding agents. */
export const InstructionBundle = z.looseObject({
  files: z.array(z.looseObject({ path: z.string().optional(), text: z.string() })),
})
export type InstructionBundle = z.input<typeof InstructionBundle>

/** The place of a crew's worker. */
const CrewTurn = z.object({
  role: z.literal('worker'),
  crewId: text,
  workerId: text,
  workerRole: z.string(),
  surfaces: z.array(z.string()),
  browserMode: z.string().optional(),
})
export type CrewTurn = z.input<typeof CrewTurn>

/** A turn of the model that plans a crew's work, or that writes its answer. */
const CrewLeadTurn = z.discriminatedUnion('role', [
  z.object({ role: z.literal('lead_plan'), crewId: text, surfaces: z.array(z.enum(CREW_SURFACES)) }),
  z.object({ role: z.literal('lead_synthesis'), crewId: text }),
])
export type CrewLeadTurn = z.input<typeof CrewLeadTurn>

export const WorkerTurnRequest = z.object({
  taskId: text,
  goal: text,
  messages: z.array(WorkerMessage).min(1),
  /** The names of the worker's own tools that this run offers. */
  tools: z.array(z.string()).default([]),
  instructionBundle: InstructionBundle.optional(),
  /** An ISO time. */
  deadlineAt: z.string().optional(),
  /** The task has its own terminal, browser or simulator. */
  resourceTools: z.boolean().optional(),
  desktopTools: z.boolean().optional(),
  webLookup: z.boolean().optional(),
  connectorTools: z.array(ToolDefinition).optional(),
  hotTools: z.array(z.string()).optional(),
  /** Only some of the connected tools are attached. "find_tools" and "call_tool" reach the rest. */
  attachTools: z.boolean().optional(),
  crew: z.discriminatedUnion('role', [CrewTurn, CrewLeadTurn]).optional(),
  /** The task works in the user's own browser. */
  browserMode: z.literal('user').optional(),
})
export type WorkerTurnRequest = z.input<typeof WorkerTurnRequest>

/** What of its goal a worker has not reached. */
export interface WorkLeft {
  /** As an order, such as "write the other three sections". */
  what: string
  /** Nothing prevents it, it has failed here, or only the user can do it or they refused. */
  why: 'open' | 'tried' | 'user'
}

export interface WorkerTurnResponse {
  content: WorkerBlock[]
  stopReason: string
  model: string
  usage: { inputTokens: number; outputTokens: number; costUsd: number }
  /** The answer's gist in words that can be said aloud, at most 300 characters. */
  spoken?: string
  /** Whether the worker reached its goal, as it says itself in its last reply. */
  success?: 'done' | 'partial' | 'failed'
  left?: WorkLeft
}
