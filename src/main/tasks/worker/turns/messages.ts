/** Builds the worker's conversation. A message is never changed once it is in it, so a checkpoint can share it. */
import type { WorkerBlock, WorkerMessage } from '../../../../shared/backend/protocol/worker-turn.ts'
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import type { WorkerCheckpoint } from '../../contract/checkpoint.ts'

export type Conversation = readonly WorkerMessage[]

export interface ToolUse {
  id: string
  name: string
  input: JsonObject
}

const NO_REPLY: WorkerBlock = { type: 'text', text: '(no reply)' }

export const userText = (text: string): WorkerBlock => ({ type: 'text', text })

const blocksOf = ({ content }: WorkerMessage): readonly WorkerBlock[] =>
  typeof content === 'string' ? [userText(content)] : content

/** Adds to the last message when that is the user's: the model takes the roles in turn. */
export function withUserBlocks(messages: Conversation, blocks: readonly WorkerBlock[]): Conversation {
  const last = messages.at(-1)
  return last?.role === 'user'
    ? [...messages.slice(0, -1), { role: 'user', content: [...blocksOf(last), ...blocks] }]
    : [...messages, { role: 'user', content: [...blocks] }]
}

export const appendUser = (messages: Conversation, text: string): Conversation =>
  messages.at(-1)?.role === 'user'
    ? withUserBlocks(messages, [userText(text)])
    : [...messages, { role: 'user', content: text }]

const isThinking = ({ type }: WorkerBlock): boolean => type === 'thinking' || type === 'redacted_thinking'

/**
 * The model refuses its own empty texts when they come back, and its thinking once an earlier result has been
 * shortened.
 */
export function withReply(messages: Conversation, content: readonly WorkerBlock[]): Conversation {
  const kept = content.filter(
    (block) => !isThinking(block) && (block.type !== 'text' || textOr(block.text, '').trim()),
  )
  return [...messages, { role: 'assistant', content: kept.length > 0 ? kept : [NO_REPLY] }]
}

export const textOfBlocks = (content: unknown): string =>
  typeof content === 'string'
    ? content
    : (Array.isArray(content) ? content : [])
        .flatMap((block) => (asObject(block)?.type === 'text' ? textOr(asObject(block)?.text, '') : []))
        .join('\n')

/** What the model says beside its calls, which some models put into their thinking. */
export const noteOf = (content: readonly WorkerBlock[]): string =>
  content
    .flatMap(({ type, text, thinking }) =>
      type === 'text' ? textOr(text, '') : type === 'thinking' ? textOr(thinking, '') : [],
    )
    .filter((each) => each.trim())
    .join('\n')

/** What the tools have returned in a conversation. */
export const toolTextsOf = (messages: readonly WorkerMessage[]): string[] =>
  messages.flatMap(({ content }) =>
    typeof content === 'string'
      ? []
      : content.flatMap((block) => (block.type === 'tool_result' ? textOfBlocks(block.content) : [])),
  )

export const toolUsesOf = ({ content }: WorkerMessage): ToolUse[] =>
  typeof content === 'string'
    ? []
    : content
        .filter(({ type }) => type === 'tool_use')
        .map(({ id, name, input }) => ({
          id: textOr(id, ''),
          name: textOr(name, ''),
          input: asObject(input) ?? {},
        }))

export const toolResult = (id: string, content: unknown, failed = false): WorkerBlock => ({
  type: 'tool_result',
  tool_use_id: id,
  content,
  ...(failed && { is_error: true }),
})

const INTERRUPTED =
  'Interrupted: Jarn stopped before this call returned. It may have taken effect. Check before you do it again.'

/** Answers the calls that a stop cut off, since the model takes no call without a result. */
function withInterruptedResults(messages: Conversation): Conversation {
  const at = messages.findLastIndex(({ role }) => role === 'assistant')
  const calls = at < 0 ? [] : toolUsesOf(messages[at]!)
  if (calls.length === 0) return messages
  const reply = messages[at + 1]
  const blocks = reply ? blocksOf(reply) : []
  const results = calls.map(
    ({ id }) => blocks.find((block) => block.tool_use_id === id) ?? toolResult(id, INTERRUPTED, true),
  )
  const others = blocks.filter(({ type }) => type !== 'tool_result')
  return [...messages.slice(0, at + 1), { role: 'user', content: [...results, ...others] }]
}

/** The conversation from which the next run goes on. It says which calls the end of the last run cut off. */
export function resumedConversation({
  messages,
  running = [],
}: Pick<WorkerCheckpoint, 'messages' | 'running'>): Conversation {
  const answered = withInterruptedResults(messages)
  if (running.length === 0) return answered
  const calls = running.map(({ label }) => label).join('; ')
  return appendUser(
    answered,
    `The results of these earlier calls will not arrive, because the task stopped while they ran: ${calls}. Check what they did before you do it again.`,
  )
}

/**
 * Leaves out the lookups that the service began and never answered, which it would refuse. The last message may still
 * be continued, so it stays as it is.
 */
export function withoutOrphanServerToolUses(messages: Conversation): Conversation {
  let changed = false
  const kept = messages.map((message, index) => {
    const { role, content } = message
    if (role !== 'assistant' || typeof content === 'string' || index === messages.length - 1) return message
    const answered = new Set(
      content
        .filter(({ type }) => type !== 'tool_result' && type.endsWith('_tool_result'))
        .map((block) => block.tool_use_id),
    )
    const blocks = content.filter(({ type, id }) => type !== 'server_tool_use' || answered.has(id))
    if (blocks.length === content.length) return message
    changed = true
    return { role, content: blocks.length > 0 ? blocks : [NO_REPLY] }
  })
  return changed ? kept : messages
}
