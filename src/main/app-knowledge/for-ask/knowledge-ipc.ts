/*
 * Lets the task pages ask over IPC what is known for an ask, and hands the parsed request to
 * forAsk.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { KnowledgeAnswer, KnowledgeRequest } from '../../../shared/ipc/app-knowledge.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { handlePlainChannel } from '../../ipc/plain-channels.ts'

const Text = z.string().catch('')
/**
 * A missing or wrong field falls back instead of failing the request. Unlisted fields such as
 * actsInFront are stripped, so a page can't set them.
 */
const Request = z.object({
  ask: Text,
  frontApp: Text,
  frontUrl: Text,
  purpose: z.enum(['computer', 'howto']).catch('computer'),
})

export function registerAtlasKnowledgeIpc(
  messages: Pick<MessageEndpoint, 'handle'>,
  forAsk: (request: KnowledgeRequest) => KnowledgeAnswer,
): void {
  handlePlainChannel(
    messages,
    'jarn:atlas:forAsk',
    { callers: TASK_PAGES, args: [Request] },
    (_event, request) => forAsk(request),
  )
}
