import type { LoopStatus } from '../../../../shared/loop/outcome.ts'
import { wordsOf } from '../../../../shared/ranking/words.ts'
import type { ActionLogEntry } from '../../loop/action-log/entries.ts'

interface NameRow {
  heard: string
  candidates: readonly { name: string }[]
}

interface NamedAsk {
  status: LoopStatus
  entries: readonly ActionLogEntry[]
  said: string
  /** The names that the planner was offered. */
  near: readonly NameRow[]
  /** The names that an earlier ask asked the user to choose from. */
  asked: readonly NameRow[]
}

/** Finds which known name each misheard name meant, judged by what a finished ask acted on. */
export function resolvedNames({
  status,
  entries,
  said,
  near,
  asked,
}: NamedAsk): { heard: string; meant: string }[] {
  if (status !== 'done') return []
  const planned = entries.flatMap((entry) =>
    entry.t === 'plan' && entry.plan
      ? [entry.plan.reading, ...entry.plan.steps.flatMap((step) => [step?.target, step?.text])]
      : [],
  )
  const pairs = new Map<string, { heard: string; meant: string }>()
  for (const [rows, text] of [
    [near, planned.join(' ')],
    [asked, said],
  ] as const) {
    const words = new Set<string | undefined>(wordsOf(text))
    for (const { heard, candidates } of rows) {
      const [match, ...others] = candidates.filter(({ name }) => words.has(wordsOf(name)[0]))
      const key = heard.toLowerCase()
      if (match && others.length === 0 && !pairs.has(key)) pairs.set(key, { heard, meant: match.name })
    }
  }
  return [...pairs.values()]
}
