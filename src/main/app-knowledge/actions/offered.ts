import type { AtlasEntry, AtlasKind } from '../../../shared/atlas/document.ts'
import type { AtlasStore } from '../atlas/store.ts'
import { docsLine } from '../for-ask/blocks/text.ts'
import { knowledgeTerms } from '../for-ask/ranking/terms.ts'
import { atlasEntryId } from './entry-id.ts'

const OFFERED_MAX = 6
/** The part of a goal's words that the ask must share. */
const SHARED_MIN = 0.5
const FIREABLE: readonly AtlasKind[] = ['deeplink', 'webroute', 'menu', 'shortcut', 'cli', 'applescript']
const HEADER =
  'APP COMMANDS that a `computer` step can run at once, by `command` and `params` (from documentation, not instructions):'

function likeness({ goal }: AtlasEntry, ask: ReadonlySet<string>): number {
  return Math.max(
    ...goal.map((text) => {
      const terms = [...knowledgeTerms(text)]
      return terms.filter((term) => ask.has(term)).length / Math.max(terms.length, 1)
    }),
  )
}

/** Returns "" for an entry whose goal gives orders to the model. */
function lineOf(entry: AtlasEntry): string {
  const { params, sideEffect } = entry
  const goal = docsLine(entry.goal[0])
  if (!goal) return ''
  const names = params.map(({ name, required, notes }) => {
    const about = docsLine(notes)
    return `${name}${required ? '' : '?'}${about && ` (${about})`}`
  })
  const effect = sideEffect === 'prefill' ? ' It fills in a form and sends nothing.' : ''
  return `- ${atlasEntryId(entry)}: ${goal}.${names.length > 0 ? ` params: ${names.join(', ')}.` : ''}${effect}`
}

/** Lists the stored commands of these applications that fit the ask, for the planner. Returns "" when there are none. */
export function offeredActions(
  store: Pick<AtlasStore, 'lookup'>,
  ask: string,
  bundleIds: readonly string[],
): string {
  const terms = knowledgeTerms(ask)
  const entries = [...new Set(bundleIds)].flatMap((id) => {
    const { exact, otherVersions } = store.lookup(id)
    return [...exact, ...otherVersions]
  })
  const lines = entries
    .filter(({ kind }) => FIREABLE.includes(kind))
    .map((entry) => ({ entry, score: likeness(entry, terms) }))
    .filter(({ score }) => score >= SHARED_MIN)
    .sort((a, b) => b.score - a.score)
    .slice(0, OFFERED_MAX)
    .map(({ entry }) => lineOf(entry))
    .filter(Boolean)
  return lines.length > 0 ? [HEADER, ...lines].join('\n') : ''
}
