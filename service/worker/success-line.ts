import type Anthropic from '@anthropic-ai/sdk'
import type { WorkerTurnResponse } from '../../src/shared/backend/protocol/worker-turn.ts'

type Success = NonNullable<WorkerTurnResponse['success']>

const SUCCESS_OF: Readonly<Record<string, Success>> = {
  done: 'done',
  'partly done': 'partial',
  'not done': 'failed',
}
const SUCCESS_LINE = /\s*^[ \t*_`]*\[(done|partly done|not done)\][ \t*_`.]*$\s*$/im

/** Takes the line with which a report says whether the goal was reached out of a worker's last reply. */
export function takeSuccess(content: readonly Anthropic.ContentBlockParam[]): {
  content: Anthropic.ContentBlockParam[]
  success?: Success
} {
  const last = content.at(-1)
  const line = last?.type === 'text' && SUCCESS_LINE.exec(last.text)
  if (!line) return { content: [...content] }
  return {
    content: [...content.slice(0, -1), { ...last, text: last.text.slice(0, line.index) }],
    success: SUCCESS_OF[line[1]!.toLowerCase()],
  }
}
