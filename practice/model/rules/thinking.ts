/** Which settings for thinking each model accepts, and what its thinking does to a conversation. */
import { createHash } from 'node:crypto'
import { asObject } from '../../../src/shared/util/json.ts'
import type { Block, MessagesBody } from '../request.ts'

const EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max']
const HIGH_EFFORTS = ['xhigh', 'max']

/** The types beside "adaptive", which every model accepts. */
const THINKING_TYPES: Record<string, string[]> = {
  'claude-haiku-5-5': ['disabled'],
  'claude-sonnet-5-5': ['between_tools'],
  'claude-opus-5-5': [],
}
const TAKES_FORCED_CALL = ['claude-haiku-5-5']

export function thinkingFault(body: MessagesBody): string | undefined {
  const { model, output_config, tool_choice } = body
  const types = THINKING_TYPES[model]
  if (!types) return `there is no model "${model}"`
  const sampling = ['temperature', 'top_p', 'top_k'].find((name) => body[name] !== undefined)
  if (sampling) return `${sampling} is not supported`
  const choice = String(asObject(tool_choice)?.type ?? 'auto')
  if (['any', 'tool'].includes(choice) && !TAKES_FORCED_CALL.includes(model))
    return `tool_choice: ${model} does not support "${choice}"`
  const effort = String(asObject(output_config)?.effort ?? 'high')
  if (!EFFORTS.includes(effort)) return `output_config.effort: there is no "${effort}"`
  if (body.thinking === undefined) return undefined
  const { type, ...more } = asObject(body.thinking) ?? {}
  if (type === 'adaptive') return undefined
  if (!types.includes(String(type))) return `thinking.type: ${model} does not support "${type}"`
  if (HIGH_EFFORTS.includes(effort)) return `thinking.type: "${type}" needs an effort of at most "high"`
  return Object.keys(more).length > 0 ? `thinking: "${type}" takes no other member` : undefined
}

/** How the reply shows what the model thinks. Undefined when it doesn't think before it. */
export function shownThinking({ thinking }: MessagesBody): 'summarized' | 'omitted' | undefined {
  const { type = 'adaptive', display } = asObject(thinking) ?? {}
  if (type !== 'adaptive') return undefined
  return display === 'summarized' ? 'summarized' : 'omitted'
}

const withoutCacheMarks = (key: string, value: unknown) => (key === 'cache_control' ? undefined : value)

/** Returns a signature for a thinking block at the start of each message, which stands for all that comes before it. */
export function prefixSignatures({ system, tools, messages }: MessagesBody): string[] {
  const digest = (value: unknown, before = '') =>
    createHash('sha256').update(before).update(JSON.stringify(value, withoutCacheMarks)).digest('base64')
  let last = digest([system, tools])
  return [
    last,
    ...messages.map((message) => {
      last = digest(message, last)
      return last
    }),
  ]
}

const isThinking = ({ type }: Block) => type === 'thinking'

/** Refuses a thinking block when anything before it differs from what the model had before it. */
export function returnedThinkingFault(body: MessagesBody): string | undefined {
  if (!body.messages.some(({ content }) => content.some(isThinking))) return undefined
  const signatures = prefixSignatures(body)
  const index = body.messages.findIndex(({ content }, at) =>
    content.some((block) => isThinking(block) && block.signature !== signatures[at]),
  )
  return index < 0
    ? undefined
    : `messages.${index}.content: a \`thinking\` block cannot be returned after what came before it was changed`
}
