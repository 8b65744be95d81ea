import type { PlanInterpretation } from './interpretation.ts'
import type { LoopStep } from './loop-plan.ts'

const ASSISTANT_APP =
  /^(?:chatgpt|claude|codex|gemini|perplexity|grok|(?:microsoft )?copilot)(?: desktop)?(?:\.exe|\.app)?$/i

/** Whether the app is an AI assistant of the user's, where a posted message reaches no other person. */
export const isAssistantApp = (app: string): boolean => ASSISTANT_APP.test(app.trim())

export function sendsToOwnAssistant(
  step: LoopStep,
  windows: readonly { id: string; app: string }[],
  interpretation?: PlanInterpretation,
): boolean {
  if (step.tool !== 'computer' || (step.effect !== 'send' && step.effect !== 'change')) return false
  const window = windows.find(({ id }) => id === step.target?.trim())
  if (!window || !isAssistantApp(window.app)) return false
  const destination = interpretation?.destination
  return !destination || destination.kind === 'app' || destination.id === window.id
}
