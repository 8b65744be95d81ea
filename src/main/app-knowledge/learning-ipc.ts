/*
 * Registers the handlers through which the character page has a task looked up, has a prompt
 * written, or cancels that prompt. Arguments are described by schemas, and each channel names the
 * character page as its only caller. Writing and cancelling share one `AbortController`, which
 * links two otherwise separate messages.
 */
import { z } from 'zod'
import type { Platform } from '../../platform/platform.ts'
import { APP_LEARNING_IPC } from '../../shared/ipc/app-learning.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { CallAsUser } from '../backend/call-as-user.ts'
import { createPromptGuideClient } from '../backend/prompt-guide/write-prompt.ts'
import { createLearnBackgroundHandler } from '../backend/web-lookup/learn-notes.ts'
import { createWebLookupClient } from '../backend/web-lookup/lookup.ts'
import { writeClipboardForUser } from '../desktop/input/user-copy.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'

const text = z.string()
const LearnRequest = z.object({ app: text, task: text })
/**
 * `memory`, `skills` and `recentConversation` are required but may be empty, as "" or []. The
 * optional fields may be left out altogether.
 */
const PromptRequest = z.object({
  ask: text,
  target: text.optional(),
  answer: text.optional(),
  memory: text,
  skills: z.array(z.object({ name: text, content: text })),
  session: z.object({ subject: text, history: text }).optional(),
  recentConversation: z.array(z.object({ ask: text, outcome: text, agoMin: z.number() })),
})

/** Lets the character page look tasks up on the web, and have prompts for coding tools written. */
export function registerLearningIpc(
  { messages, clipboard }: Pick<Platform, 'messages' | 'clipboard'>,
  callAsUser: CallAsUser,
  searchAllowed: () => boolean,
): void {
  const ipc = createDomainIpcShim(messages, IPC_DOMAIN.background)
  const learn = createLearnBackgroundHandler(createWebLookupClient(callAsUser))
  const writePrompt = createPromptGuideClient({
    callAsUser,
    writeClipboard: (prompt) => writeClipboardForUser(prompt, clipboard),
  })
  // Holds the controller of the latest prompt request, and is undefined until the first one. It
  // isn't cleared when a prompt is finished.
  let writing: AbortController | undefined
  // Permission is asked for at each request, so switching it off takes effect at once: the page
  // gets the reason "off" and no lookup is started.
  ipc.handle(
    APP_LEARNING_IPC.learnBackground,
    { callers: ['character'], args: [LearnRequest] },
    (_event, request) => (searchAllowed() ? learn(request) : { ok: false, reason: 'off' }),
  )
  ipc.handle(
    APP_LEARNING_IPC.writePrompt,
    { callers: ['character'], args: [PromptRequest] },
    (_event, request) => {
      // Each request needs a new controller, because an aborted signal stays aborted and would
      // cancel the next prompt before it began.
      writing = new AbortController()
      return writePrompt(request, writing.signal)
    },
  )
  // Cancelling before any prompt was requested does nothing, thanks to the `?.`.
  ipc.handle(APP_LEARNING_IPC.cancelPrompt, { callers: ['character'] }, () => writing?.abort())
}
