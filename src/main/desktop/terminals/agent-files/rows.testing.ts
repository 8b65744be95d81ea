// Rows in the forms that Claude Code and Codex write.

type Fields = Record<string, unknown>

/**
 * Each row's time is an offset from one fixed UTC minute, so tests can compute the expected time
 * themselves. The month argument counts from zero.
 */
const at = (second: number) => new Date(Date.UTC(2026, 2, 4, 9, 0, second)).toISOString()
export const jsonLines = (rows: readonly Fields[]): string =>
  rows.map((row) => `${JSON.stringify(row)}\n`).join('')

/**
 * The extra fields are spread last and can replace any default, even the whole message.
 */
const claudeRow = (second: number, type: string, message: Fields, fields: Fields = {}) => ({
  type,
  isSidechain: false,
  message,
  timestamp: at(second),
  cwd: '/code/shop',
  entrypoint: 'cli',
  ...fields,
})

/**
 * The prompt counts as typed by a person unless the fields name another origin; tests pass null
 * for a local command.
 */
export const prompt = (second: number, content: string, fields: Fields = {}) =>
  claudeRow(second, 'user', { role: 'user', content }, { origin: { kind: 'human' }, ...fields })

export const reply = (second: number, text: string, fields: Fields = {}) =>
  claudeRow(
    second,
    'assistant',
    { model: 'claude-opus-4-1-20250805', content: [{ type: 'text', text }], stop_reason: 'end_turn' },
    fields,
  )

export const toolCall = (second: number, id: string, name: string, input: Fields, fields: Fields = {}) =>
  claudeRow(
    second,
    'assistant',
    {
      model: 'claude-opus-4-1-20250805',
      content: [{ type: 'tool_use', id, name, input }],
      stop_reason: 'tool_use',
    },
    fields,
  )

/**
 * The id must be that of the toolCall it answers. Details such as toolUseResult go in fields,
 * which puts them beside the message and not inside it.
 */
export const toolResult = (second: number, id: string, fields: Fields = {}, isError = false) =>
  claudeRow(
    second,
    'user',
    { content: [{ type: 'tool_result', tool_use_id: id, content: 'ok', is_error: isError }] },
    fields,
  )

/**
 * A count above zero says that background agents still run, so the turn is not over yet.
 */
export const turnEnd = (second: number, pendingBackgroundAgentCount = 0) => ({
  type: 'system',
  subtype: 'turn_duration',
  timestamp: at(second),
  pendingBackgroundAgentCount,
})

const codexRow = (second: number, type: string, payload: Fields) => ({ timestamp: at(second), type, payload })

/**
 * The turn context has no payload type, which is why parseRollout sees its kind as
 * "turn_context/".
 */
export const codexStart = (id: string, cwd: string) => [
  codexRow(0, 'session_meta', { id, cwd, source: 'cli' }),
  codexRow(0, 'turn_context', { cwd, model: 'gpt-5' }),
]
export const codexEvent = (second: number, type: string, fields: Fields = {}) =>
  codexRow(second, 'event_msg', { type, ...fields })
export const codexMessage = (second: number, role: 'user' | 'assistant', text: string) =>
  codexRow(second, 'response_item', { type: 'message', role, content: [{ text }] })
/**
 * The arguments are JSON text inside the row, so the reader has to parse them a second time.
 */
export const codexCall = (second: number, id: string, name: string, args: Fields) =>
  codexRow(second, 'response_item', {
    type: 'function_call',
    name,
    call_id: id,
    arguments: JSON.stringify(args),
  })
/**
 * A patch travels as plain text in input, and its output row shares the call id. Both have fixed
 * times, so several patches in one test differ only by id and text.
 */
export const codexPatch = (id: string, patch: string, output: string) => [
  codexRow(1, 'response_item', { type: 'custom_tool_call', name: 'apply_patch', call_id: id, input: patch }),
  codexRow(2, 'response_item', { type: 'custom_tool_call_output', call_id: id, output }),
]
