import { cleanAttrs } from '../../../shared/ranking/facts.ts'
import type { WorldFact } from './fact.ts'

export const LEARNED_SOURCE = 'learned'
const LEARNED_LIFETIME_MS = 180 * 86_400_000
const SEPARATOR = '\x1f'
/** That many of the longest phrases still fit into one attribute. */
const ALIASES_MAX = 6

const aliasesOf = (fact?: WorldFact) => fact?.attrs.aliases?.split(SEPARATOR).filter(Boolean) ?? []

/** An attribute's value with its aliases separated by commas. */
export const readableAliases = (value: string): string => value.replaceAll(SEPARATOR, ', ')

/** The learned facts after the phrase has become an alias of the target, and of nothing else. */
export function withAlias(
  learned: readonly WorldFact[],
  phrase: string,
  { id, kind }: WorldFact,
  now: number,
): WorldFact[] {
  const without = (fact?: WorldFact) => aliasesOf(fact).filter((alias) => alias !== phrase)
  const others = learned
    .filter((fact) => fact.id !== id && without(fact).length > 0)
    .map((fact) => ({ ...fact, attrs: { aliases: without(fact).join(SEPARATOR) } }))
  const aliases = [...without(learned.find((fact) => fact.id === id)), phrase].slice(-ALIASES_MAX)
  return [
    ...others,
    {
      id,
      kind,
      attrs: cleanAttrs({ aliases: aliases.join(SEPARATOR) }),
      source: LEARNED_SOURCE,
      observed_at: now,
      valid_until: now + LEARNED_LIFETIME_MS,
      confidence: 'said',
    },
  ]
}
