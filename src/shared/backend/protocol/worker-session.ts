import { z } from 'zod'
import { text } from './common.ts'
import { InstructionBundle, ToolDefinition } from './worker-turn.ts'

/**
 * "desktop-worker-session": a background worker whose conversation and model a cloud service keeps. Its tool calls still
 * run on the user's computer.
 */
const Start = z.object({
  op: z.literal('start'),
  taskId: text,
  role: z.literal('worker'),
  goal: text,
  askId: z.string().optional(),
  /** The names of the worker's own tools that this run offers. */
  tools: z.array(z.string()).default([]),
  resourceTools: z.boolean().optional(),
  desktopTools: z.boolean().optional(),
  connectorTools: z.array(ToolDefinition).optional(),
  hotTools: z.array(z.string()).optional(),
  attachTools: z.boolean().optional(),
  instructionBundle: InstructionBundle.optional(),
  browserMode: z.literal('user').optional(),
  hostNotes: z.string().max(16_000).optional(),
  /** The install on whose computer the calls run. */
  deviceId: z.string().optional(),
  projectRoot: z.string().optional(),
})

export const RESEARCH_DOMAINS_MAX = 16

/** A session beside a worker's, which answers one question from the web with tools of the service's own. */
const StartResearch = z.object({
  op: z.literal('start'),
  taskId: text,
  role: z.literal('researcher'),
  parentTaskId: text,
  goal: text,
  askId: z.string().optional(),
  /** Without them it may read any site. */
  allowedDomains: z.array(z.string()).max(RESEARCH_DOMAINS_MAX).optional(),
})

export const SessionResult = z.object({
  id: text,
  isError: z.boolean().optional(),
  /** A text, or blocks in the form of the Messages API. */
  content: z.union([z.string(), z.array(z.looseObject({ type: text }))]),
})
export type SessionResult = z.input<typeof SessionResult>

const plain = <Op extends string>(op: Op) => z.object({ op: z.literal(op), taskId: text })

export const WorkerSessionRequest = z.discriminatedUnion('op', [
  z.discriminatedUnion('role', [Start, StartResearch]),
  /** Lets the session run on. */
  plain('segment'),
  z.object({ op: z.literal('message'), taskId: text, text, raiseBudget: z.boolean().optional() }),
  z.object({ op: z.literal('tool_result'), taskId: text, results: z.array(SessionResult).min(1) }),
  plain('cancel'),
  plain('delete'),
])
export type WorkerSessionRequest = z.input<typeof WorkerSessionRequest>

export interface WorkerSessionReply {
  /** "local" when the service does not run this task. */
  provider: 'local' | 'managed'
  /** The service's code for not taking it. */
  reason?: string
  sessionId?: string
  status?: 'running' | 'tool_use' | 'end_turn' | 'terminated' | 'budget_reached'
  calls?: { id: string; name: string; input?: Record<string, unknown> }[]
  text?: string
  /** The answer's gist in words that can be said aloud. */
  spoken?: string
  outcome?: string
  error?: string
  canceled?: boolean
  usage?: { inputTokens: number; outputTokens: number; costUsd: number }
  model?: string
  /** The session's cost when its budget was reached. */
  listCostCents?: number
}
