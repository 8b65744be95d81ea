/*
 * Builds the request for a coding prompt, sends it as the user and puts the finished prompt on the
 * clipboard. The body builder trims and caps what the caller gives. The client then checks the
 * outcome step by step, and each failure it recognises becomes a message for the user. Only a
 * reply that passes all checks reaches the clipboard.
 */
import { isoWithOffset } from '../../../shared/asks/now-line.ts'
import type { PromptRequest } from '../../../shared/backend/protocol/prompt-guide.ts'
import {
  cleanTargetId,
  type PromptGuideOutcome,
  type PromptGuideRequest,
} from '../../../shared/coding/prompt-guide.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import type { CallAsUser } from '../call-as-user.ts'
import { parsePromptGuideBody } from './read-reply.ts'

const PROMPT_GUIDE_TIMEOUT_MS = 60_000
const MAX_ASK = 4000
const MAX_ANSWER = 2000
const MAX_MEMORY = 4000
const TURNS_MAX = 6
const SKILLS_MAX = 8
const SUBJECT_MAX = 200
const HISTORY_MAX = 8000

/** The request as the service expects it. */
export function promptGuideBody(request: PromptGuideRequest, now = new Date()): PromptRequest {
  const { session, skills } = request
  const target = cleanTargetId(request.target)
  const answer = trimmedText(request.answer, MAX_ANSWER)
  // `slice(-TURNS_MAX)` keeps the end of the list, so the turns must come oldest first. Minutes
  // are rounded and never negative: 2.6 becomes 3 and -4 becomes 0. An empty target or answer and
  // a missing session are left out as fields.
  return {
    mode: 'prompt',
    ask: trimmedText(request.ask, MAX_ASK),
    ...(target && { target }),
    ...(answer && { answer }),
    surface: 'desktop',
    recentConversation: request.recentConversation.slice(-TURNS_MAX).map(({ ask, outcome, agoMin }) => ({
      ask: trimmedText(ask, 400),
      outcome: trimmedText(outcome, 600),
      agoMin: Math.max(0, Math.round(agoMin)),
    })),
    personalContext: {
      memory: trimmedText(request.memory, MAX_MEMORY),
      skills: skills.slice(0, SKILLS_MAX),
    },
    ...(session && {
      session: {
        subject: trimmedText(session.subject, SUBJECT_MAX),
        history: trimmedText(session.history, HISTORY_MAX),
      },
    }),
    clientTime: isoWithOffset(now),
    clientTimezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  }
}

interface PromptGuideDeps {
  callAsUser: CallAsUser
  writeClipboard(text: string): Promise<{ ok: boolean }>
}

/** Returns a function that has a prompt for a coding tool written and copies it. It never rejects. */
export const createPromptGuideClient =
  ({ callAsUser, writeClipboard }: PromptGuideDeps) =>
  async (request: PromptGuideRequest, signal?: AbortSignal): Promise<PromptGuideOutcome> => {
    const refuse = (message: string): PromptGuideOutcome => ({ ok: false, message })
    const asked = promptGuideBody(request)
    // Tests the trimmed ask, so one made only of spaces is refused before any request is sent.
    if (!asked.ask) return refuse('No ask to write a prompt for.')
    const timeoutMs = PROMPT_GUIDE_TIMEOUT_MS
    const { ok, status, body, error } = await callAsUser('desktop-answer', asked, { timeoutMs, signal })
    // A late prompt would replace what the user has copied since.
    if (signal?.aborted) return refuse('The prompt is no longer wanted.')
    // Tested before the statuses, so that a missing session gets the sign-in message whatever
    // status comes with it.
    if (error === 'signed-out') return refuse('Sign in to Jarn to write prompts.')
    // Status 0 means that no HTTP answer came. It has to be caught before the general message
    // below, which would show it as "(0)".
    if (status === 0) return refuse('Jarn could not reach the prompt writer. Try again in a moment.')
    if (status === 401 || status === 403) return refuse('Sign in to Jarn again to write prompts.')
    // A 200 that is not `ok` passes on to the reader, where an unusable body gets its own message.
    if (!ok && status !== 200) return refuse(`The prompt writer is unavailable right now (${status}).`)
    const result = parsePromptGuideBody(body ?? {})
    if (!result) return refuse('The prompt writer sent nothing usable. Try again.')
    // A question has an empty prompt, so the clipboard keeps its content and `copied` is false,
    // though the outcome is still `ok`.
    const copied = result.prompt !== '' && (await writeClipboard(result.prompt)).ok
    return { ok: true, result, copied }
  }
