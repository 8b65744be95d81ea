/** The faults for which a real model server answers 400. */
import { asObject } from '../../src/shared/util/json.ts'
import { type Block, flatten, type MessagesBody } from './request.ts'
import { outputSchemaFault } from './rules/output-schema.ts'
import { returnedThinkingFault, thinkingFault } from './rules/thinking.ts'
import { toolsFault } from './rules/tools.ts'

const MAX_CACHE_MARKS = 4
/**
 * Counts Base64 characters, not decoded bytes: the limit is reached at about 7.5 MB of image data.
 */
const MAX_IMAGE_CHARS = 10 * 1024 * 1024
const BLOCK_TYPES = ['text', 'image', 'tool_use', 'tool_result', 'thinking', 'redacted_thinking']

/** How each format's bytes begin, read as Latin-1. */
const SIGNATURES: Record<string, RegExp> = {
  'image/jpeg': /^\xff\xd8\xff/,
  'image/png': /^\x89PNG/,
  'image/webp': /^RIFF.{4}WEBP/s,
}

function imageFault(block: Block): string | undefined {
  const { type, media_type, data } = asObject(block.source) ?? {}
  if (type !== 'base64' || typeof data !== 'string') return `an image has the source type "${type}"`
  if (data.length > MAX_IMAGE_CHARS) return 'an image is larger than 10 MB'
  // 16 Base64 characters decode to 12 bytes, just enough for the longest signature: "RIFF", four
  // bytes of any value and "WEBP".
  const start = Buffer.from(data.slice(0, 16), 'base64').toString('latin1')
  // A media type without an entry in `SIGNATURES` is a fault too, whatever its bytes are.
  return SIGNATURES[String(media_type)]?.test(start) ? undefined : `an image is not ${media_type}`
}

function blockFault(block: Block): string | undefined {
  if (!BLOCK_TYPES.includes(block.type)) return `a block has the unknown type "${block.type}"`
  // Text of white space alone counts as empty.
  if (block.type === 'text' && !String(block.text ?? '').trim()) return 'a text block is empty'
  return block.type === 'image' ? imageFault(block) : undefined
}

/**
 * Compares each message with the one before it, in both directions: each call needs a result and
 * each result needs a call. Calls in the last message are not looked at, as nothing follows them.
 */
function toolCallFault({ messages }: MessagesBody): string | undefined {
  // An index of -1 gives an empty list, so a result in the first message is a fault.
  const blocksOf = (index: number, type: string) =>
    (messages[index]?.content ?? []).filter((block) => block.type === type)
  for (let index = 0; index < messages.length; index++) {
    const calls = blocksOf(index - 1, 'tool_use')
    const results = blocksOf(index, 'tool_result')
    const unanswered = calls.find(({ id }) => !results.some((result) => result.tool_use_id === id))
    if (unanswered) return `the tool call ${unanswered.id} has no result in the next message`
    for (const { tool_use_id, toolset_name } of results) {
      const call = calls.find(({ id }) => id === tool_use_id)
      if (!call) return `the result for ${tool_use_id} follows no such tool call`
      // Both are undefined for a tool outside a toolset, which counts as equal.
      if (call.toolset_name !== toolset_name) return `the result for ${tool_use_id} names another toolset`
    }
    // With two results, the first two blocks must be those results. Text may follow them but not
    // precede them.
    if (messages[index]!.content.slice(0, results.length).some((block) => block.type !== 'tool_result')) {
      return 'tool results must come first in their message'
    }
  }
  return undefined
}

/**
 * Returns the first fault found, or undefined for a request that may be answered. The body must
 * have at least one message.
 */
export function requestFault(body: MessagesBody): string | undefined {
  const { system, messages, tools, output_config } = body
  const schema = output_config?.format?.schema
  if (messages[0]!.role !== 'user' || messages.at(-1)!.role !== 'user')
    return 'the first and the last message must be from the user'
  const blocks = flatten([...system, ...messages.flatMap(({ content }) => content)])
  // System, messages and tools share one limit: two marks on tools and three in messages make
  // five, which is a fault.
  if ([...blocks, ...tools].filter((each) => each.cache_control).length > MAX_CACHE_MARKS) {
    return `more than ${MAX_CACHE_MARKS} blocks have cache_control`
  }
  // The order decides which fault is told when there are several. Without a schema, the chain goes
  // on to the last check.
  return (
    blocks.map(blockFault).find(Boolean) ??
    toolCallFault(body) ??
    thinkingFault(body) ??
    toolsFault(body) ??
    (schema && outputSchemaFault(schema)) ??
    returnedThinkingFault(body)
  )
}
