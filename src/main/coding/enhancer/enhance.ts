import type { EnhanceRequest } from '../../../shared/backend/protocol/enhance.ts'
import type { EnhancePromptRequest, EnhancePromptResult } from '../../../shared/coding/enhance-prompt.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import { track } from '../../telemetry/analytics/track.ts'
import { buildEnhancementPrompt, buildSystemPrompt, skillsBlock } from './prompts.ts'
import { calculateBasicScore } from './score.ts'

const TIMEOUT_MS = 60_000
const SURFACE = 'desktop'

/** The first sentence that asks the user for more. A prompt may itself be about sharing screenshots. */
const ASKS_FOR_CONTEXT =
  /(?:^|(?<=[.!?:]\s+))(?:(?:please |you can )?share a screenshot|[^.!?\n]*(?:\*\*note:\*\* i need clarification|i need clarification to write the final prompt|i need more context|need more context to write|then i'll give you a surgical prompt|quick example of what i need:))/im

export function sanitizeEnhancedPrompt(text: string): string {
  const cut = text.search(ASKS_FOR_CONTEXT)
  return (cut < 0 ? text : text.slice(0, cut)).trim()
}

interface EnhancerDeps {
  callAsUser: CallAsUser
  /** A picture of what the user sees, as a data URL. Empty when there is none. */
  captureScreen(): Promise<string>
}

/** Returns a function that turns a rough idea into a precise prompt for a coding tool. It never rejects. */
export const createEnhancer =
  ({ callAsUser, captureScreen }: EnhancerDeps) =>
  async (request: EnhancePromptRequest): Promise<EnhancePromptResult> => {
    const { idea, site = 'generic', skills, includeScreen = false } = request
    const screenContext = includeScreen ? await captureScreen().catch(() => '') : ''
    const body: EnhanceRequest = {
      surface: SURFACE,
      site,
      systemPrompt: buildSystemPrompt(idea),
      userPrompt: buildEnhancementPrompt(request) + skillsBlock(skills),
      ...(screenContext && { screenContext }),
    }
    const reply = await callAsUser('extension-enhance', body, { timeoutMs: TIMEOUT_MS })
    const answer = asObject(reply.body) ?? {}
    if (!reply.ok) {
      const error = textOr(answer.message, reply.error ?? `Edge function error: ${reply.status}`)
      return { success: false, error }
    }
    const text = sanitizeEnhancedPrompt(textOr(answer.text, ''))
    if (!text) return { success: false, error: 'The service returned no prompt.' }
    track('desktop_enhance_success', { surface: SURFACE, site: request.site ?? null, includeScreen })
    return { success: true, text, score: calculateBasicScore(text) }
  }
