/** The faults for which a real model server answers 400. */
import { asObject } from '../../src/shared/util/json.ts'
import { type Block, flatten, type MessagesBody } from './request.ts'

const MAX_CACHE_MARKS = 4
const MAX_IMAGE_BYTES = 5 * 1024 * 1024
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
  if (data.length * 0.75 > MAX_IMAGE_BYTES) return 'an image is larger than 5 MB'
  const start = Buffer.from(data.slice(0, 16), 'base64').toString('latin1')
  return SIGNATURES[String(media_type)]?.test(start) ? undefined : `an image is not ${media_type}`
}

function blockFault(block: Block): string | undefined {
  if (!BLOCK_TYPES.includes(block.type)) return `a block has the unknown type "${block.type}"`
  if (block.type === 'text' && !String(block.text ?? '').trim()) return 'a text block is empty'
  return block.type === 'image' ? imageFault(block) : undefined
}

function toolCallFault({ messages }: MessagesBody): string | undefined {
  const idsOf = (index: number, type: string, key: string) =>
    (messages[index]?.content ?? []).filter((block) => block.type === type).map((block) => block[key])
  for (let index = 0; index < messages.length; index++) {
    const calls = idsOf(index - 1, 'tool_use', 'id')
    const results = idsOf(index, 'tool_result', 'tool_use_id')
    const unanswered = calls.find((id) => !results.includes(id))
    if (unanswered) return `the tool call ${unanswered} has no result in the next message`
    const stray = results.find((id) => !calls.includes(id))
    if (stray) return `the result for ${stray} follows no such tool call`
    if (messages[index]!.content.slice(0, results.length).some((block) => block.type !== 'tool_result')) {
      return 'tool results must come first in their message'
    }
  }
  return undefined
}

export function requestFault(body: MessagesBody): string | undefined {
  const { system, messages, tools } = body
  if (messages[0]!.role !== 'user' || messages.at(-1)!.role !== 'user')
    return 'the first and the last message must be from the user'
  const blocks = flatten([...system, ...messages.flatMap(({ content }) => content)])
  if ([...blocks, ...tools].filter((each) => each.cache_control).length > MAX_CACHE_MARKS) {
    return `more than ${MAX_CACHE_MARKS} blocks have cache_control`
  }
  return blocks.map(blockFault).find(Boolean) ?? toolCallFault(body)
}
