/*
 * Turns a place or an ask into the project whose memories belong to it. `resolveProject` works
 * from a URL or app name and gives a filing key. `relativeMemoryProject` works from wording such
 * as "yesterday's project" and the creation times of the items. Both return null when they find
 * nothing to name.
 */
import { isRecallable, type MemoryItem } from '../../../../shared/memory/item.ts'
import { canonicalProject, type ProjectNames } from '../../../../shared/memory/project.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const KEY_MAX = 120
const LOCAL_HOSTS = ['localhost', '127.0.0.1', '0.0.0.0']
const RELATIVE_DAY_RE = phrase`\b(yesterday|today)'s (?:project|app|site)\b|
  \b(?:project|app|site) (?:from|of|(?:that )?(?:we|i) (?:worked on|were working on|was working on|started|built)) (yesterday|today)\b`

export interface ProjectHint {
  url?: string
  app?: string
  path?: string
}

/** The name under which a place's memories are filed: the site, else the known project, else the server or app. */
export function resolveProject(
  hint: ProjectHint,
  resolveProjectName: (hint: ProjectHint) => string | null,
): string | null {
  const { url = '', app = '' } = hint
  const address = url ? URL.parse(/^https?:\/\//i.test(url) ? url : `https://${url}`) : null
  if (address && !LOCAL_HOSTS.includes(address.hostname))
    return address.hostname.replace(/^www\./, '').slice(0, KEY_MAX)
  const server = address && `localhost${address.port && `:${address.port}`}`
  return (resolveProjectName(hint) || server || app.trim()).slice(0, KEY_MAX) || null
}

export const withoutRelativeProjectReference = (ask: string): string => ask.replace(RELATIVE_DAY_RE, ' ')

/** The project that an ask names by day, as in "yesterday's project". Null when it names none that way. */
export function relativeMemoryProject(
  ask: string,
  items: readonly MemoryItem[],
  now = Date.now(),
): ProjectNames | { ambiguous: true; referenceMissing: boolean } | null {
  const match = RELATIVE_DAY_RE.exec(ask)
  if (!match) return null
  const today = new Date(now)
  // Counting in calendar days keeps the bounds at local midnight across month ends and clock
  // changes.
  const midnight = (days: number) =>
    new Date(today.getFullYear(), today.getMonth(), today.getDate() + days).getTime()
  const day = /yesterday/i.test(match[0]) ? -1 : 0
  // Both ends are inclusive. Today's window ends at `now`.
  const [from, until] = [midnight(day), Math.min(midnight(day + 1) - 1, now)]
  const projects = new Map<string, ProjectNames>()
  for (const item of items) {
    const { project, projectId = canonicalProject(project ?? '')?.id } = item.entities
    if (projectId && isRecallable(item) && item.createdAt >= from && item.createdAt <= until)
      projects.set(projectId, { project, projectId })
  }
  // The map holds one entry per project id, so ten items of one project still give a clear answer.
  const [only, second] = projects.values()
  return only && !second ? only : { ambiguous: true, referenceMissing: !only }
}
