/*
 * Turns a service's result, or the reason a change was not sent, into text for a model. Result
 * blocks become lines that are joined and then cut to a limit. The refusal texts are built from
 * shared sentences, and one of these doubles as the marker by which a failed write is later
 * recognised as waiting for the user.
 */
import type { WriteDecision } from '../../../../shared/connectors/writes.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import type { ToolResult } from '../../contract/session.ts'

/** What a model is given of a result. */
export const MAX_RESULT_CHARS = 16_000
/** What our own code may read of it, for example to shorten a list by whole entries. */
export const MAX_FULL_RESULT_CHARS = 2_000_000

function blockText(block: ToolResult['content'][number]): string | undefined {
  const { type, text, uri, name } = block
  if (type === 'text') return textOr(text, undefined)
  if (type === 'resource_link')
    return typeof uri === 'string' ? `${name ? `${name}: ` : ''}${uri}` : undefined
  if (type === 'image' || type === 'audio') return `[${type} omitted]`
  // For other block types this is false, so an unknown type ends as undefined and is dropped by
  // the caller.
  const resource = type === 'resource' && asObject(block.resource)
  return resource ? textOr(resource.text, `[resource ${resource.uri}]`) : undefined
}

export function resultText(
  { content, structuredContent }: ToolResult,
  max: number = MAX_RESULT_CHARS,
): string {
  const parts = content.map(blockText).filter((part) => part !== undefined)
  // Structured content is only a fallback: one readable block is enough to leave it out.
  if (parts.length === 0 && structuredContent !== undefined) parts.push(JSON.stringify(structuredContent))
  const text = parts.join('\n').trim() || '(empty result)'
  if (text.length <= max) return text
  // The cut may keep fewer than max characters, so the count below uses what was really kept. The
  // marker line comes on top of max: "abcdef" with a max of 4 gives "abcd" and "2 more".
  const kept = cutCharsSafe(text, max)
  return `${kept}\n...[${text.length - kept.length} more characters truncated]`
}

const AFTER_UNTRUSTED =
  " This task read content from outside sources first, so every change waits for the user's explicit yes on the card."

/**
 * writeWaitsOnUser tests for this prefix, so a text that should count as waiting must start with
 * it.
 */
const NOTHING_WRITTEN = 'Nothing was written to'

/** Whether a failed write waits for the user's decision. */
export const writeWaitsOnUser = (message: string): boolean => message.startsWith(NOTHING_WRITTEN)

/** Tells the model why a change was not sent, and what to do instead. */
export function writeNotSentText(
  service: string,
  decision: WriteDecision,
  untrustedContextSeen: boolean,
): string {
  const note = untrustedContextSeen ? AFTER_UNTRUSTED : ''
  const ask = `Ask the user in your reply whether to make this change to ${service}, say exactly what you would write, and do not retry it in this run.`
  const nothing = `${NOTHING_WRITTEN} ${service}:`
  switch (decision) {
    case 'timeout':
      return `${nothing} the confirmation card got no answer in time.${note} ${ask}`
    case 'writes_off':
      // The note about outside content is left out here, since it speaks of a card and this case
      // shows none.
      return `${nothing} changes are switched off for this connection (Connections). Reading still works. ${ask}`
    case 'no_surface':
    case 'closed':
      return `${nothing} there was no way to show the user a confirmation right now.${note} ${ask}`
    // This text lacks the shared prefix on purpose of the check above: a declined change does not
    // count as waiting for the user.
    default:
      return `The user did not approve this change to ${service}, so nothing was written. Do not retry it; tell the user what you would have written.`
  }
}
