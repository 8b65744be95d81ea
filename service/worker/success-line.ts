import type Anthropic from '@anthropic-ai/sdk'
import type { WorkerTurnResponse, WorkLeft } from '../../src/shared/backend/protocol/worker-turn.ts'

type Success = NonNullable<WorkerTurnResponse['success']>

const SUCCESS_OF: Readonly<Record<string, Success>> = {
  done: 'done',
  'partly done': 'partial',
  'not done': 'failed',
}
/** The last line, such as "[done]" or "[partly done: open] write the other three sections". */
const SUCCESS_LINE =
  /(?:^|\s*\n)[ \t*_`]*\[(?:(done|partly done|not done)\][ \t*_`.]*|(partly done|not done): *(open|tried|user)\][ \t*_]*([^\n]*))\s*$/i

/** Takes the line with which a report says how much of the goal was reached out of a worker's last reply. */
export function takeSuccess(content: readonly Anthropic.ContentBlockParam[]): {
  content: Anthropic.ContentBlockParam[]
  success?: Success
  left?: WorkLeft
} {
  const last = content.at(-1)
  const line = last?.type === 'text' && SUCCESS_LINE.exec(last.text)
  if (!line) return { content: [...content] }
  const [, alone = '', reached = alone, why = '', what = ''] = line
  const step = what.replace(/[\s.]+$/, '')
  return {
    content: [...content.slice(0, -1), { ...last, text: last.text.slice(0, line.index) }],
    success: SUCCESS_OF[reached.toLowerCase()],
    ...(step && { left: { what: step, why: why.toLowerCase() as WorkLeft['why'] } }),
  }
}
