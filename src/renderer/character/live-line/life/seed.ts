import type { LineTurn } from '../session.ts'

const SEED_MAX_TURNS = 12

type Turns = readonly { role: string; text: string; at: number }[]

const asSeed = ({ role, text, at }: Turns[number]): LineTurn => ({
  role: role === 'user' ? 'user' : 'assistant',
  text,
  at,
})

/** Returns the history of a new line: the end of the conversation that it continues, and other recent turns. */
export function seedConversationItems(
  resumeTurns: Turns,
  recent: Turns = [],
  maxTurns = SEED_MAX_TURNS,
): LineTurn[] {
  const seeds = resumeTurns.slice(-maxTurns).map(asSeed)
  for (const turn of recent.map(asSeed)) {
    if (seeds.length >= maxTurns) break
    if (!seeds.some(({ role, text }) => role === turn.role && text === turn.text)) seeds.push(turn)
  }
  // Otherwise a question from before the resumed turns would come last, and look unanswered.
  return seeds.sort((a, b) => a.at - b.at)
}
