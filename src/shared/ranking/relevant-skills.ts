/*
 * Picks at most three active skills for an ask by counting the distinct words that it shares with
 * a skill's name, description and tags. Common words are left out on both sides, so "make" or
 * "the" alone can't select a skill. The results are copies with shortened content; the given
 * skills stay unchanged.
 */
import { wordSet } from '../util/words.ts'

const SKILLS_MAX = 3
const CONTENT_MAX = 2400
const NAMED_SCORE = 100
/** Any ask can have these. */
const COMMON_WORDS = wordSet(
  `the and for with this that these those you your yours from how what when who which where why user users ask asks
  asked asking want wants make makes made give gives get gets put use uses let any all some one not but are was were has
  have had can could should would will new work works do does done it its my our their them into about`,
)

export interface UserSkill {
  name: string
  description?: string | null
  tags?: readonly string[] | null
  status: string
  content: string
}

export interface SavedSkill extends UserSkill {
  id: string
}

/**
 * Without a match the optional chain gives undefined, which makes an empty set, so an ask of only
 * short words can still find a skill by its name.
 */
const terms = (text: string) =>
  new Set(
    text
      .toLowerCase()
      .match(/[\p{L}\p{N}]{3,}/gu)
      ?.filter((word) => !COMMON_WORDS.has(word)),
  )

/** The user's active skills that fit the ask, best first. A skill that the ask names comes before all others. */
export function relevantSkills<Skill extends UserSkill>(
  ask: string,
  skills: readonly Skill[],
  contentMax = CONTENT_MAX,
): Skill[] {
  const words = terms(ask)
  function scoreOf({ name, description, tags }: Skill): number {
    const key = name.trim().toLowerCase()
    const matches = [...terms([name, description, ...(tags ?? [])].join(' '))].filter((word) =>
      words.has(word),
    ).length
    // Word matches are counted in ones, so 100 outweighs them unless a skill shares a hundred
    // words more.
    return matches + (key.length > 1 && ask.toLowerCase().includes(key) ? NAMED_SCORE : 0)
  }
  return skills
    .filter(({ status, content }) => status === 'active' && content.trim())
    .map((skill) => ({ skill, score: scoreOf(skill) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .slice(0, SKILLS_MAX)
    .map(({ skill }) => ({ ...skill, content: skill.content.slice(0, contentMax) }))
}
