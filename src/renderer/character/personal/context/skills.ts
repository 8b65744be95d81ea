/*
 * Picks the saved skills that fit an ask by counting shared words, and turns a skill into a chip
 * for display.
 */
import type { ContextChip } from '../../../../shared/island/records.ts'
import { keywordsOf, tokenizeForScore } from '../../../../shared/memory/keywords.ts'

const SKILLS_MAX = 3
const CONTENT_MAX = 2400
/**
 * Outweighs word overlap: a named skill with no shared words scores 100, an unnamed one sharing
 * three words scores 3.
 */
const NAMED_POINTS = 100

export interface UserSkill {
  id: string
  name: string
  description?: string | null
  tags?: string[] | null
  content: string
  status: 'active' | 'paused'
}

export function relevantSkills(ask: string, skills: readonly UserSkill[]): UserSkill[] {
  const terms = keywordsOf(ask)
  function scoreOf({ name, description, tags }: UserSkill): number {
    const own = tokenizeForScore([name, description, ...(tags ?? [])].join(' '))
    const key = name.trim().toLowerCase()
    // A one-character name would turn up inside almost any ask, so it doesn't count as named.
    const isNamed = key.length > 1 && ask.toLowerCase().includes(key)
    return terms.filter((term) => own.has(term)).length + (isNamed ? NAMED_POINTS : 0)
  }
  // Paused, blank and zero-score skills go first, so they can't take one of the three places. The
  // copies leave the caller's skills uncut.
  return skills
    .filter((skill) => skill.status === 'active' && skill.content.trim() && scoreOf(skill) > 0)
    .sort((a, b) => scoreOf(b) - scoreOf(a))
    .slice(0, SKILLS_MAX)
    .map((skill) => ({ ...skill, content: skill.content.slice(0, CONTENT_MAX) }))
}

export const skillChip = ({ id, name, description, content }: UserSkill): ContextChip => ({
  id: `skill-${id}`,
  kind: 'skill',
  text: name,
  detail: description || content,
  source: 'Your skills',
})
