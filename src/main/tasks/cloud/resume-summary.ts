/*
 * Condenses the message history of a task into a short text from which a new session can go on. A
 * first pass indexes the tool results by call id; a second walks the messages in order and sorts
 * calls, user answers and notes into lists. The lists become titled sections with their own
 * limits, and empty ones are left out.
 */
import type { WorkerBlock, WorkerMessage } from '../../../shared/backend/protocol/worker-turn.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

const RESUME_SUMMARY_CHARS = 6000
const NOTES_CHARS = 2000
const ROW_CHARS = 120
const FOLLOW_UP = 'User follow-up instructions:\n'
const LOOKS = new Set(['read_file', 'list_files', 'search', 'agent_sessions'])

const blocksOf = ({ content }: WorkerMessage): WorkerBlock[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : content

/** As many rows as fit under the title, and how many were left out. */
function section(title: string, rows: readonly string[], limit: number): string {
  if (rows.length === 0) return ''
  let text = ''
  for (const [index, row] of rows.entries()) {
    // The 3 stands for the line break, dash and space before a row. With a limit of 800 and forty
    // rows of 117 characters, six rows take 720, the seventh would reach 840, and the text ends
    // with "and 34 more". The title and that last line are not counted.
    if (text.length + row.length + 3 > limit) return `${title}:${text}\n- and ${rows.length - index} more`
    text += `\n- ${row}`
  }
  return `${title}:${text}`
}

const unique = (rows: readonly string[]) => [...new Set(rows)]

/** What a worker has done so far, for a session that goes on with its task. */
export function resumeSummary(messages: readonly WorkerMessage[]): string {
  // A result comes in a later message than its call, so this index must be complete before the
  // second pass asks for outcomes.
  const results = new Map<unknown, WorkerBlock>()
  for (const message of messages)
    if (message.role === 'user')
      for (const block of blocksOf(message))
        if (block.type === 'tool_result') results.set(block.tool_use_id, block)
  const [files, commands, looks, answers, notes]: string[][] = [[], [], [], [], []]
  let question = ''

  function outcomeOf(id: unknown): string {
    const result = results.get(id)
    if (!result) return 'no result recorded'
    if (result.is_error !== true) return 'ok'
    const text = typeof result.content === 'string' ? result.content : JSON.stringify(result.content)
    return `failed: ${oneLine(text).slice(0, 140)}`
  }

  // Commands are listed with their outcome. A question is only remembered here, and is written out
  // once a follow-up from the user is found.
  function noteCall({ id, name, input: given }: WorkerBlock): void {
    const input: JsonObject = asObject(given) ?? {}
    const path = textOr(input.path, '')
    if (name === 'write_file' && path) files!.push(path)
    else if (name === 'run_command' || (name === 'terminal' && input.action === 'start')) {
      const args = Array.isArray(input.args) ? input.args : []
      commands!.push(`${[input.command, ...args].join(' ').slice(0, ROW_CHARS)} (${outcomeOf(id)})`)
    } else if (name === 'ask_user') question = textOr(input.question, '')
    else if (LOOKS.has(String(name))) {
      // A search for "foo" without a path on host "box" becomes "search foo on box"; with neither
      // path nor pattern the place is ".".
      const at = path || textOr(input.pattern, '') || '.'
      const where = typeof input.host === 'string' && input.host ? ` on ${input.host}` : ''
      looks!.push(`${String(name).replace('_', ' ')} ${at}${where}`.slice(0, ROW_CHARS))
    }
  }

  for (const message of messages)
    for (const block of blocksOf(message)) {
      const text = block.type === 'text' ? textOr(block.text, '') : ''
      if (message.role === 'user') {
        // Only user text after this marker counts as an answer, which keeps the task's opening and
        // the tool results out of the list.
        const at = text.indexOf(FOLLOW_UP)
        if (at < 0) continue
        const said = `the user said: ${text
          .slice(at + FOLLOW_UP.length)
          .trim()
          .slice(0, 300)}`
        answers!.push(question ? `Asked "${question.slice(0, 160)}"; ${said}` : said)
      } else if (text.trim()) notes!.push(text.trim())
      else if (block.type === 'tool_use') noteCall(block)
    }
  // Both cuts count from the end, so the newest notes survive and the oldest one kept may begin in
  // mid-sentence.
  const latest = notes!.slice(-6).join('\n').slice(-NOTES_CHARS)
  return [
    section('Files changed in the task copy', unique(files!), 1200),
    section('Commands run, oldest first', commands!.slice(-30), 1600),
    section("The user's answers", answers!.slice(-6), 1000),
    section('Already looked at (look again only if it may have changed)', unique(looks!).slice(-40), 800),
    latest && `Latest progress notes:\n${latest}`,
  ]
    .filter(Boolean)
    .join('\n\n')
    .slice(0, RESUME_SUMMARY_CHARS)
}
