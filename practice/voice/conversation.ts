/*
 * Keeps the items of a spoken conversation in order and tells the client of each change. `toItem`
 * brings what a client sent into the stored form, and `wireItem` makes the shorter form that
 * events carry, without the text. Each method makes its checks before it changes or emits
 * anything, so a refused event leaves the items as they were.
 */
import { type Emit, EventRefused, type NewItem, newId } from './protocol.ts'

export interface Item {
  id: string
  role: 'user' | 'assistant' | 'system' | 'function_call' | 'function_call_output'
  /** The words, a transcript, a function's name or its result. */
  text: string
  callId?: string
  /** The length of an assistant's spoken item. */
  audioMs?: number
}

export function toItem(item: NewItem): Item {
  if (item.type === 'function_call_output')
    return { id: newId('item'), role: item.type, text: item.output, callId: item.call_id }
  const text = item.content.map((part) => ('text' in part ? part.text : '[picture]')).join('\n')
  return { id: item.id ?? newId('item'), role: item.role, text }
}

/**
 * The presence of `callId` decides the form: function calls and their results name their role as
 * the type, and all else is a message.
 */
export const wireItem = ({ id, role, callId }: Item) =>
  callId ? { id, type: role, call_id: callId } : { id, type: 'message', role }

export type Conversation = ReturnType<typeof createConversation>

/** The items of one call, oldest first. */
export function createConversation(emit: Emit) {
  const items: Item[] = []

  function find(id: string): Item {
    const item = items.find((each) => each.id === id)
    if (!item) throw new EventRefused('item_not_found', `Item with item_id not found: ${id}`)
    return item
  }

  return {
    items: (): readonly Item[] => items,

    add(item: Item): void {
      if (item.role === 'function_call_output' && !items.some(({ callId }) => callId === item.callId))
        throw new EventRefused(
          'invalid_tool_call_id',
          `Tool call ID '${item.callId}' not found in conversation.`,
        )
      // Emitted before the push, while the last item is still the predecessor. The first item gets
      // null.
      emit('conversation.item.added', { previous_item_id: items.at(-1)?.id ?? null, item: wireItem(item) })
      items.push(item)
    },

    remove(id: string): void {
      items.splice(items.indexOf(find(id)), 1)
      emit('conversation.item.deleted', { item_id: id })
    },

    /** Keeps the words that were spoken before `audioEndMs`. */
    truncate(id: string, audioEndMs: number): void {
      const item = find(id)
      if (item.audioMs === undefined)
        throw new EventRefused(
          'unsupported_content_type',
          'Only model output audio messages can be truncated.',
        )
      if (audioEndMs > item.audioMs)
        throw new EventRefused(
          'invalid_value',
          `Audio content of ${item.audioMs}ms is already shorter than ${audioEndMs}ms.`,
        )
      const words = item.text.split(' ')
      // Assumes that the words are spread evenly over the sound: of 10 words in 4000 ms, a cut at
      // 1500 ms keeps 3. The `|| 1` avoids a division by zero for an item without length.
      item.text = words.slice(0, Math.floor((words.length * audioEndMs) / (item.audioMs || 1))).join(' ')
      // The new length is also the upper limit for the next truncation.
      item.audioMs = audioEndMs
      emit('conversation.item.truncated', { item_id: id, content_index: 0, audio_end_ms: audioEndMs })
    },
  }
}
