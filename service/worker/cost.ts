import type Anthropic from '@anthropic-ai/sdk'

/**
 * US dollars per million tokens, for every model. An assumption on the high side: a task must not pass its spending
 * limit. The provider's bill is what counts.
 */
const PRICES = { input: 5, output: 25, cacheWrite: 6.25, cacheRead: 0.5 }

export type TokenCounts = Pick<
  Anthropic.Usage,
  'input_tokens' | 'output_tokens' | 'cache_creation_input_tokens' | 'cache_read_input_tokens'
>

export const costOf = (counts: TokenCounts): number =>
  (counts.input_tokens * PRICES.input +
    counts.output_tokens * PRICES.output +
    (counts.cache_creation_input_tokens ?? 0) * PRICES.cacheWrite +
    (counts.cache_read_input_tokens ?? 0) * PRICES.cacheRead) /
  1e6
