import type { IncomingHttpHeaders } from 'node:http'
import type Anthropic from '@anthropic-ai/sdk'
import type { ModelSettings } from '../settings.ts'

type ThinkingSettings = Pick<Anthropic.MessageCreateParamsNonStreaming, 'thinking'> &
  Pick<Anthropic.OutputConfig, 'effort'>

interface ModelRow {
  id: string
  /** Each model refuses the settings of the others with 400. */
  leastThinking: ThinkingSettings
}

const MODEL_BY_TIER = {
  fast: { id: 'claude-haiku-5-5', leastThinking: { thinking: { type: 'disabled' } } },
  balanced: { id: 'claude-sonnet-5-5', leastThinking: { thinking: { type: 'between_tools' } } },
  best: { id: 'claude-opus-5-5', leastThinking: { effort: 'low' } },
} as const satisfies Record<string, ModelRow>

type Tier = keyof typeof MODEL_BY_TIER

export interface ModelChoice {
  /** The tier to use when the caller names neither a model nor a tier. */
  tier: Tier
  /** The model that the caller asks for. It counts only when it is in the table. */
  name?: unknown
  /** Set for calls whose purpose is speed: the user's tier does not apply to them. */
  ignoreUserTier?: boolean
  /** How much the model thinks before its reply. Thinking takes time, and tokens of the reply's limit. */
  thinking: 'least' | 'little' | 'as needed'
}

export interface ChosenModel extends ThinkingSettings {
  name: string
}

function thinkingOf({ leastThinking }: ModelRow, { thinking }: ModelChoice): ThinkingSettings {
  if (thinking === 'least') return leastThinking
  // What a model says between its calls comes as thinking, whose text it leaves out by default.
  return thinking === 'little' ? { effort: 'low' } : { thinking: { type: 'adaptive', display: 'summarized' } }
}

export function chooseModel(
  settings: ModelSettings,
  headers: IncomingHttpHeaders,
  choice: ModelChoice,
): ChosenModel {
  // A server with a model of its own may not know the settings for thinking.
  if (settings.name) return { name: settings.name }
  const entries = Object.entries(MODEL_BY_TIER)
  const named = entries.find(([, { id }]) => id === choice.name)
  const userTier = choice.ignoreUserTier
    ? undefined
    : entries.find(([tier]) => tier === headers['x-jarn-model'])
  const row = (named ?? userTier)?.[1] ?? MODEL_BY_TIER[choice.tier]
  return { name: row.id, ...thinkingOf(row, choice) }
}
