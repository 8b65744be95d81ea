import type { Situation } from '../../../src/shared/loop/situation.ts'

/** A topic as the knowledge of applications is worded for a model: its title with its source, then its lines. */
const TOPIC = /^- (.+) \[source: (https:\S+)\]\n((?: {2}.+\n?)+)/gm
const STEP = /^ {2}\d+\. /m

/** "How do I archive an issue in Linear?", answered from the documentation that the request quotes. */
export function howToAnswer(ask: string, { knowledge = '' }: Partial<Situation>): string | undefined {
  if (!/^how (?:do|can) I\b/i.test(ask)) return undefined
  const topics = [...knowledge.matchAll(TOPIC)]
  const [, title, source, lines = ''] = topics.find(([text]) => STEP.test(text)) ?? topics[0] ?? []
  return title && `${title}\n${lines.trim().replace(/\n {2}/g, '\n')}\n\nSource: ${source}`
}
