import type Anthropic from '@anthropic-ai/sdk'
import { Refusal } from '../http/refusal.ts'

/** Throws when nothing of the reply may be used: its text may end in half a sentence, its last call in half an input. */
export function checkEnding(stopReason: Anthropic.StopReason | null): void {
  if (stopReason === 'refusal') throw new Refusal(422, 'model_declined', 'The model declined this request.')
  if (stopReason === 'model_context_window_exceeded')
    throw new Refusal(413, 'too_large', 'The conversation is too long for the model.')
  if (stopReason === 'schema_enforcement_failed')
    throw new Refusal(503, 'model_unavailable', 'The model did not keep to the form of the reply.')
}
