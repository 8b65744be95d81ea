/*
 * Condenses the saved items and the roadmap into a few headed lines of text. Items are sorted
 * newest first and split into current statements, work, failures and retired statements. Each
 * group becomes one candidate line, and the candidates then fill the available room in their
 * listed order.
 */
import { isCurrent, isStatement, type MemoryItem } from '../../../../shared/memory/item.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { askedForm } from '../recall/lanes.ts'
import { isFailure } from '../recall/recall.ts'
import { type ProfileProject, projectLine, staleEntry } from './project-lines.ts'

export const EMPTY_PROFILE = 'Nothing is saved about this user yet.'
const PROFILE_CAP = 1400
const CAP_MIN = 80
const NOUNS_MAX = 6
const NOUN_MAX = 48
const ENTRIES_MAX = 4
const ENTRY_MAX = 140
const PROJECTS_MAX = 2
const STALE_NAMED_MAX = 2

export interface ProfileSources {
  /** "Goals: …", "Working on: …" and "Needs help with: …". */
  userModelLines(): string[]
  /** The most recent first. */
  roadmapProjects(): readonly ProfileProject[]
  matchRoadmapProject(name: string): ProfileProject | null
}

/**
 * Ignores case and keeps the first spelling, so "Notes", "notes", "Mail" gives "Notes", "Mail".
 * Empty texts are dropped before the limit counts.
 */
function distinct(texts: readonly string[], limit: number): string[] {
  const first = Map.groupBy(texts.filter(Boolean), (text) => text.toLowerCase())
  return [...first.values()].slice(0, limit).map(([text]) => text!)
}

/**
 * A name over 48 characters is cut to 47 at most, without an ellipsis.
 */
const nouns = (values: readonly (string | undefined)[]) =>
  distinct(
    values.map((value = '') => value.trim()),
    NOUNS_MAX,
  ).map((name) => (name.length > NOUN_MAX ? name.slice(0, NOUN_MAX - 1).trimEnd() : name))

function entry({ text, entities }: MemoryItem): string {
  const asked = askedForm(text)
  const body = asked ? `${asked.prompt}: ${asked.reply}` : text
  const place = entities.project || entities.app || ''
  // An empty place counts as included in any text, so no empty brackets are added.
  return ellipsize(body.toLowerCase().includes(place.toLowerCase()) ? body : `${body} (${place})`, ENTRY_MAX)
}

function entries(
  items: readonly MemoryItem[],
  limit = ENTRIES_MAX,
  perThread = Number.POSITIVE_INFINITY,
): string[] {
  const taken = new Map<string, number>()
  // Counts per thread in list order, so a newest-first list keeps each thread's newest. Items
  // without a thread are not limited.
  const allowed = items.filter(({ threadId }) => {
    taken.set(threadId, (taken.get(threadId) ?? 0) + 1)
    return !threadId || taken.get(threadId)! <= perThread
  })
  return distinct(allowed.map(entry), limit)
}

/** Drops a list's last parts until it fits. Returns "" when even the first does not. */
function trimToFit(line: string, room: number): string {
  // Cuts whole entries at "; " first, and at ", " only if that was not enough. The search starts
  // at the heading's colon, so a comma within the heading is no cutting point. "Projects: Alpha,
  // Beta, Gamma" has 28 characters; with room for 22 it becomes "Projects: Alpha, Beta".
  let text = line
  for (const separator of ['; ', ', '])
    while (text.length > room && text.includes(separator, line.indexOf(': ')))
      text = text.slice(0, text.lastIndexOf(separator))
  return text.length > room ? '' : text
}

/** A short account of everything that memory holds, within the cap. */
export function compileProfile(
  items: readonly MemoryItem[],
  sources: ProfileSources,
  cap = PROFILE_CAP,
): string {
  const modelLines = sources.userModelLines()
  if (items.length === 0 && modelLines.length === 0) return EMPTY_PROFILE
  const newestFirst = items.toSorted((a, b) => b.createdAt - a.createdAt)
  const live = newestFirst.filter((item) => isCurrent(item))
  const retired = newestFirst.filter((item) => !isCurrent(item) && isStatement(item))
  // The sort is stable, so what the user said comes first and each group stays newest first.
  const statements = live
    .filter(isStatement)
    .sort((a, b) => Number(b.source === 'explicit') - Number(a.source === 'explicit'))
  const work = live.filter((item) => !isStatement(item) && !isFailure(item))

  const projectNames = nouns(live.map(({ entities }) => entities.project))
  // Projects that the items mention go before the rest of the roadmap. The sets compare by
  // identity, so a project is merged only when both sources return the same object.
  const named = new Set(projectNames.flatMap((name) => sources.matchRoadmapProject(name) ?? []))
  const isStale = ({ freshness }: ProfileProject) => freshness === 'stale'
  const ordered = [...new Set([...named, ...sources.roadmapProjects()])]
  const projectLines = ordered
    .filter((project) => !isStale(project))
    .slice(0, PROJECTS_MAX)
    .map(projectLine)

  const list = (heading: string, parts: string[], separator = '; ') =>
    parts.length > 0 ? heading + parts.join(separator) : ''
  // The order is the priority: earlier lines take the room first.
  const candidates = [
    list('Projects: ', projectNames, ', '),
    ...modelLines,
    ...projectLines,
    list('Out of date, stage only: ', [...named].filter(isStale).slice(0, STALE_NAMED_MAX).map(staleEntry)),
    list(
      'Files and apps: ',
      nouns(live.flatMap(({ entities: { file, app, tool } }) => [file, app, tool])),
      ', ',
    ),
    list('Worked on: ', entries(work, ENTRIES_MAX, 2)),
    list('About them: ', entries(statements)),
    list('Still broken: ', entries(live.filter(isFailure))),
    list('No longer true: ', entries(retired, 2)),
  ]

  let room = Math.max(CAP_MIN, cap)
  const lines = candidates.flatMap((candidate) => {
    // Project lines are kept whole or dropped. A dropped line uses no room, so a shorter one
    // further down may still fit.
    const line = projectLines.includes(candidate) ? candidate : trimToFit(candidate, room)
    if (!line || line.length > room) return []
    // The extra 1 is for the line break.
    room -= line.length + 1
    return line
  })
  return lines.join('\n') || EMPTY_PROFILE
}
