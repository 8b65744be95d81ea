import type { EnhanceRequest } from '../../../shared/backend/protocol/enhance.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import { track } from '../../telemetry/analytics/track.ts'
import { buildEnhancementPrompt, buildSystemPrompt, type PromptOptions } from './prompts.ts'

const TIMEOUT_MS = 60_000
const SURFACE = 'desktop'

/** The first sentence that asks the user for more. A prompt may itself be about sharing screenshots. */
const ASKS_FOR_CONTEXT =
  /(?:^|(?<=[.!?:]\s+))(?:(?:please |you can )?share a screenshot|[^.!?\n]*(?:\*\*note:\*\* i need clarification|i need clarification to write the final prompt|i need more context|need more context to write|then i'll give you a surgical prompt|quick example of what i need:))/im

type EnhanceResult = { success: true; text: string } | { success: false; error: string }

export function sanitizeEnhancedPrompt(text: string): string {
  const cut = text.search(ASKS_FOR_CONTEXT)
  return (cut < 0 ? text : text.slice(0, cut)).trim()
}

/** Returns a function that turns a rough idea into a precise prompt for a coding tool. It never rejects. */
export const createEnhancer =
  (callAsUser: CallAsUser) =>
  async ({ idea, options }: { idea: string; options: PromptOptions }): Promise<EnhanceResult> => {
    const request: EnhanceRequest = {
      surface: SURFACE,
      systemPrompt: buildSystemPrompt(idea),
      userPrompt: buildEnhancementPrompt(idea, options),
    }
    const reply = await callAsUser('extension-enhance', request, { timeoutMs: TIMEOUT_MS })
    const body = asObject(reply.body) ?? {}
    if (!reply.ok) {
      const error = textOr(body.message, reply.error ?? `The service answered with status ${reply.status}.`)
      return { success: false, error }
    }
    const text = sanitizeEnhancedPrompt(textOr(body.text, ''))
    if (!text) return { success: false, error: 'The service returned no prompt.' }
    track('desktop_enhance_success', { surface: SURFACE })
    return { success: true, text }
  }
