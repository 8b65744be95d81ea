import { normText } from '../../../../shared/util/norm-text.ts'
import { GOAL_VOCAB } from '../../goal-vocabulary.ts'
import { isOwnText, type LabelAllowlist } from './labels.ts'
import { GOAL_SLOTS } from './personal-shapes.ts'
import { GENERIC_CONTROL_WORDS, GOAL_FILLER } from './words.ts'

const UNKNOWN = '{x}'
const SLOTS = new Set([UNKNOWN, ...GOAL_SLOTS.map(([, slot]) => slot)])

interface GoalRules {
  allowlist: LabelAllowlist
  bundleId: string
  /** The names of installed applications. */
  appNames: readonly string[]
}

/** Returns the goal with slots in place of the user's own words, or null when nothing remains of it. */
export function scrubGoal(goal: string, { allowlist, bundleId, appNames }: GoalRules): string | null {
  const apps = new Set(appNames.map(normText).flatMap((name) => [name, ...name.split(' ')]))
  const isKnown = (word: string) =>
    GOAL_VOCAB.has(word) ||
    apps.has(word) ||
    isOwnText(allowlist, bundleId, word) ||
    GENERIC_CONTROL_WORDS.has(word)
  // Braces in the user's own words would pass for a slot.
  let text = goal.toLowerCase().replace(/[{}]/g, ' ')
  for (const [shape, slot] of GOAL_SLOTS) text = text.replace(shape, ` ${slot} `)
  const words = text
    .split(/[^a-z\d{}'-]+/)
    .filter(Boolean)
    .map((word) => (SLOTS.has(word) || isKnown(word) ? word : UNKNOWN))
    .filter((word, at, all) => word !== UNKNOWN || all[at - 1] !== UNKNOWN)
  return words.some((word) => !SLOTS.has(word) && !GOAL_FILLER.has(word)) ? words.join(' ') : null
}
