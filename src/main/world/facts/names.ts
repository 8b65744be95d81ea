import { mergeById } from '../../../shared/ranking/facts.ts'
import type { WorldFact } from './fact.ts'

const HALF_LIFE_MS = 14 * 86_400_000
const FREQUENCY_BY_KIND: Record<string, number> = { repo: 8, project: 8, account: 6, workspace: 4, app: 3 }
const UNNAMED_KINDS = ['self', 'default', 'person']
/** Up to four words with a letter, and neither an address nor a path. */
const NAME = /^(?=.{2,40}$)(?=.*\p{L})[^\s/\\@:]+(?: [^\s/\\@:]+){0,3}$/u

interface WorldName {
  name: string
  id: string
  kind: string
  weight: number
}

function frequency({ kind, attrs }: WorldFact): number {
  const count = Number(attrs.visits ?? attrs.seen)
  return Number.isFinite(count) && count > 0 ? count : (FREQUENCY_BY_KIND[kind] ?? 2)
}

/** How much and how recently the user has used the thing. */
export function weightOfUse(fact: WorldFact, now: number): number {
  const { last_ms, last_visit, last_used } = fact.attrs
  const lastUse = Number(last_ms) || Date.parse(last_visit ?? last_used ?? '') || fact.observed_at
  return Math.log2(1 + frequency(fact)) * Math.max(0.1, 0.5 ** (Math.max(0, now - lastUse) / HALF_LIFE_MS))
}

/** The names by which the user is likely to speak of things. The first weighs 1. */
export function worldNames(all: readonly WorldFact[], now: number): WorldName[] {
  const byName = new Map<string, WorldName>()
  for (const fact of mergeById(all)) {
    const { id, kind, attrs } = fact
    if (UNNAMED_KINDS.includes(kind) || attrs.signed_out) continue
    const weight = weightOfUse(fact, now)
    for (const name of [attrs.name, attrs.short]) {
      if (!name || !NAME.test(name)) continue
      const held = byName.get(name.toLowerCase())
      const holder = held && held.weight >= weight ? held : { name, id, kind }
      byName.set(name.toLowerCase(), { ...holder, weight: weight + (held?.weight ?? 0) })
    }
  }
  const ranked = [...byName.values()].sort((a, b) => b.weight - a.weight || a.name.localeCompare(b.name))
  const top = ranked[0]?.weight || 1
  return ranked.map((row) => ({ ...row, weight: Math.round((row.weight / top) * 1000) / 1000 }))
}
