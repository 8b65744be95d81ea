/*
 * Forwards requests about apps and prompts to the main process, one over a plain channel and the
 * others as operations of the `background` domain.
 */
import type { PromptGuideRequest } from '../shared/coding/prompt-guide.ts'
import type { KnowledgeRequest } from '../shared/ipc/app-knowledge.ts'
import { APP_LEARNING_IPC, type LearnLookupRequest } from '../shared/ipc/app-learning.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

/** What Jarn knows of the user's apps, and what it finds out about them. */
export function appLearningMembers({ invoke, invokeOp }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    // On a plain channel the trace context is stamped into the request itself; the domain calls
    // below carry it on their envelope.
    atlasKnowledgeForAsk: (request: KnowledgeRequest) => invoke('jarn:atlas:forAsk', request),
    learnBackground: (request: LearnLookupRequest) =>
      invokeOp(background, APP_LEARNING_IPC.learnBackground, request),
    writePrompt: (request: PromptGuideRequest) => invokeOp(background, APP_LEARNING_IPC.writePrompt, request),
    cancelPrompt: () => invokeOp(background, APP_LEARNING_IPC.cancelPrompt),
  }
}
