import { phrase } from '../../../../../shared/util/phrase-pattern.ts'

const EDITING_ASK_RE = phrase`
  ^(?:(?:hey|okay|ok|yes|yeah|jarn)[,\s]+)*(?:(?:can|could|would|will)\s+you\s+)?(?:please\s+)?
  (?:add|edit|update|change|improve|restyle|style|fix|refactor|redesign)\s+\S`

/** Returns the transcript of the current input item when it asks for an edit, which only the agent can make. */
export function editingTranscript(
  text: string,
  enabled: boolean,
  itemId: string,
  currentItemId: string,
): string | null {
  if (!enabled || itemId !== currentItemId) return null
  const ask = text.replace(/[‘’]/g, "'").replace(/[“”]/g, '"').trim()
  return EDITING_ASK_RE.test(ask) ? ask : null
}
