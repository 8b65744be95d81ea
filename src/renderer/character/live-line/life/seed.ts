import type { LineTurn } from '../session.ts'

const SEED_MAX_TURNS = 12

type SeedTurn = Pick<LineTurn, 'role' | 'text'>
type Turns = readonly { role: string; text: string }[]

const asSeed = ({ role, text }: Turns[number]): SeedTurn => ({
  role: role === 'user' ? 'user' : 'assistant',
  text,
})

/** Returns the history of a new line: the end of the conversation that it continues, then other recent turns. */
export function seedConversationItems(
  resumeTurns: Turns,
  recent: Turns = [],
  maxTurns = SEED_MAX_TURNS,
): SeedTurn[] {
  const seeds = resumeTurns.slice(-maxTurns).map(asSeed)
  for (const turn of recent.map(asSeed)) {
    if (seeds.length >= maxTurns) break
    if (!seeds.some(({ role, text }) => role === turn.role && text === turn.text)) seeds.push(turn)
  }
  return seeds
}
