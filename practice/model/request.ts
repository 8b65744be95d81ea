/** Reads a "/v1/messages" request the way a model would: from its text, schema and tools alone. */
import { z } from 'zod'
import { CREW_PLAN_TOOL } from '../../src/shared/crews/plan-tool.ts'
import { parseJson } from '../../src/shared/util/json.ts'

const block = z.looseObject({ type: z.string() })
export type Block = z.infer<typeof block>

const content = z.union([
  z.string().transform((text): Block[] => [{ type: 'text', text }]),
  z.array(block).min(1),
])

export const MessagesBody = z.looseObject({
  model: z.string().min(1),
  max_tokens: z.int().min(1),
  stream: z.boolean().optional(),
  system: content.default([]),
  messages: z.array(z.object({ role: z.enum(['user', 'assistant']), content })).min(1),
  tools: z.array(z.looseObject({ name: z.string().optional(), type: z.string().optional() })).default([]),
  output_config: z
    .looseObject({ format: z.object({ schema: z.record(z.string(), z.unknown()) }).optional() })
    .optional(),
})
export type MessagesBody = z.infer<typeof MessagesBody>

/**
 * The title of the output schema; "hands" or "worker" for a request with tools, "warm" for one that only fills the
 * cache.
 */
export type RequestKind =
  | 'plan'
  | 'first_move'
  | 'fast_step'
  | 'quick_answer'
  | 'card_answer'
  | 'answer'
  | 'route'
  | 'hands'
  | 'worker'
  | 'crew_plan'
  | 'warm'
  | 'text'
  | (string & {})

export function kindOf(body: MessagesBody): RequestKind {
  if (body.max_tokens === 1) return 'warm'
  const title = body.output_config?.format?.schema.title
  if (typeof title === 'string') return title
  // Only a computer turn ends with a call.
  if (body.tools.some(({ name }) => name === 'finish')) return 'hands'
  if (body.tools.some(({ name }) => name === CREW_PLAN_TOOL)) return 'crew_plan'
  return body.tools.length > 0 ? 'worker' : 'text'
}

/** The blocks in order, with those inside tool results. */
export const flatten = (blocks: Block[]): Block[] =>
  blocks.flatMap((each) =>
    each.type === 'tool_result' ? [each, ...flatten(content.catch([]).parse(each.content))] : [each],
  )

export const userBlocks = (body: MessagesBody): Block[] =>
  flatten(body.messages.flatMap((message) => (message.role === 'user' ? message.content : [])))

export const textsOf = (blocks: Block[]): string[] =>
  blocks.flatMap((each) => (each.type === 'text' ? [String(each.text)] : []))

/** Returns the value of every section with this name, oldest first. */
export function sectionsOf<Value>(body: MessagesBody, name: string): Value[] {
  const fence = new RegExp(`^<${name}(?: [^>]*)?>\\n(.*)\\n</${name}>$`, 's')
  return textsOf(userBlocks(body)).flatMap((text) => {
    const json = fence.exec(text)?.[1]
    return json === undefined ? [] : [parseJson(json) as Value]
  })
}

export const askOf = (body: MessagesBody): string => sectionsOf<string>(body, 'ask')[0] ?? ''
