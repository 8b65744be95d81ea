import { z } from 'zod'
import { text } from './common.ts'

/** "desktop-computer-turn": features that a turn announces in `caps` and that the function can honour. */
export type HonouredCapability = 'frameRefs1' | 'stageTimings1'

export const ConfigRequest = z.object({ config: z.literal(true), caps: z.array(z.string()).default([]) })
export type ConfigRequest = z.input<typeof ConfigRequest>
export const FrameMediaType = z.enum(['image/jpeg', 'image/png', 'image/webp'])
export type FrameMediaType = z.input<typeof FrameMediaType>
export const FrameRequest = z.object({
  frames: z.discriminatedUnion('op', [
    z.object({ op: z.literal('upload'), mediaType: FrameMediaType, data: text }),
    z.object({ op: z.literal('release'), refs: z.array(text).max(64) }),
  ]),
  caps: z.array(z.string()).default([]),
})
export type FrameRequest = z.input<typeof FrameRequest>
export const ModeRequest = z.looseObject({ mode: z.enum(['plan', 'verify', 'generate']) })
export type ModeRequest = z.input<typeof ModeRequest>
export const TurnRequest = z.looseObject({
  messages: z.array(
    z.object({ role: z.enum(['user', 'assistant']), content: z.array(z.looseObject({ type: text })) }),
  ),
  /** The task. The service puts it at the start of the first message as the only text that instructs the model. */
  ask: z.string().optional(),
  /** False withholds the vendor's computer toolset. */
  toolset: z.boolean().optional(),
  /** Tools beside `HANDS_TOOLS`. One with the same name replaces the service's. */
  clientTools: z
    .array(
      z.object({ name: text, description: text, input_schema: z.looseObject({ type: z.literal('object') }) }),
    )
    .default([]),
  caps: z.array(z.string()).default([]),
})
export type TurnRequest = z.input<typeof TurnRequest>

/** Its content is blocks in the model's format. */
export type TurnMessage = TurnRequest['messages'][number]

export interface FunctionCaps {
  serverClears: boolean
  axV2: boolean
  frameRefs: boolean
  stageTimings: boolean
  honoured: HonouredCapability[]
  limits: { maxBodyBytes: number }
}
/** Milliseconds spent in each stage of a turn. */
export interface StageTimings {
  frames: number
  model: number
}
/** In the body of a whole answer, and in the event "jarn_meta" of a streamed one. */
export interface TurnEnvelope {
  edgeCaps: FunctionCaps
  /** For a turn that announced "stageTimings1". */
  timings?: StageTimings
  appliedEdits: { type: string; cleared_tool_uses?: number; cleared_input_tokens?: number }[]
}
export interface TurnReply extends TurnEnvelope {
  success: true
  content: { type: string; [field: string]: unknown }[]
  stopReason: string
  model: string
  usage: { input_tokens: number; output_tokens: number }
}
/** How the backend wants computer use to run. */
export interface ServerComputerConfig {
  executor: 'claude' | null
  claude: { maxTurns?: number; maxCostUsd?: number; fallback?: 'off' }
}
export interface ConfigReply {
  computer: ServerComputerConfig
  edgeCaps: FunctionCaps
}
/** An uploaded copy that the backend keeps for a while. */
export interface FrameReference {
  ref: string
  /** Milliseconds since the epoch. */
  expiresAt: number
}
export interface FrameReply extends FrameReference {
  success: true
}
/** The `kind` of a refusal caused by a frame reference. The turn succeeds when resent with inline pictures. */
export type FrameRefusal = 'frame_not_found'
