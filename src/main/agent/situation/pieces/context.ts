/*
 * Cuts remembered knowledge, user skills and service rows down to fixed sizes before they enter
 * the Situation.
 */
import type { ServiceRow, Situation } from '../../../../shared/loop/situation.ts'
import { ellipsize, trimmedText } from '../../../../shared/util/cut-text.ts'
import { objectsOf, presentFields } from '../../../../shared/util/present.ts'
import { LIMITS } from '../limits.ts'

const CONTEXT_LIMITS = {
  knowledge: 4000,
  skills: 3,
  skillDescription: 200,
  skillContent: 1500,
} as const

/**
 * The fields come in as `unknown`, so each is narrowed to text or objects here before it is cut.
 */
export function boundContext(context: {
  knowledge?: unknown
  user_skills?: unknown
}): Pick<Situation, 'knowledge' | 'user_skills'> {
  const skills = objectsOf(context.user_skills).map(({ name, description, content }) => ({
    name: trimmedText(name, 80),
    ...presentFields({ description: trimmedText(description, CONTEXT_LIMITS.skillDescription) }),
    content: trimmedText(content, CONTEXT_LIMITS.skillContent),
  }))
  // Skills without a name or content go before the slice, so they don't use up one of the three
  // places: of five skills with two incomplete, all three others stay.
  return presentFields({
    knowledge: ellipsize(trimmedText(context.knowledge), CONTEXT_LIMITS.knowledge),
    user_skills: skills.filter(({ name, content }) => name && content).slice(0, CONTEXT_LIMITS.skills),
  })
}

export function serviceRow({ id, name, write, hot: allHot, inputs }: ServiceRow): ServiceRow {
  const hot = allHot.slice(0, LIMITS.hotTools)
  // Only the tools that survived the cut get a shape, and those without one are left out. If none
  // remains, the row has no `inputs` at all.
  const shapes = hot
    .map((tool) => [tool, trimmedText(inputs?.[tool], LIMITS.inputShape)])
    .filter(([, shape]) => shape)
  return { id, name, write, hot, ...(shapes.length > 0 && { inputs: Object.fromEntries(shapes) }) }
}
