/*
 * Flattens facts about the user's world into name-to-link and name-to-folder lists. A fact may
 * land in both lists, one, or neither, depending on its kind, path and address.
 */
import { isWebLink } from '../../../../shared/loop/plan/ids.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'

const NAME_MAX = 60
const ABSOLUTE_PATH = /^(?:\/|[a-z]:[/\\])/i

export interface InstantWorld {
  links: { name: string; url: string }[]
  folders: { name: string; path: string }[]
  editor?: string
}

export interface WorldFact {
  kind: string
  attrs: JsonObject
}

/**
 * An empty string means that the fact has no page to open. A project with a service but no path
 * prefers its issues page, and falls back to its plain address.
 */
function linkOf({ kind, attrs }: WorldFact): string {
  const isTracker = kind === 'project' && !attrs.path && attrs.service
  const url = trimmedText((isTracker && attrs.issues_url) || attrs.url)
  const hasPage =
    ['link', 'repo', 'project'].includes(kind) ||
    (kind === 'app' && attrs.role === 'github-app') ||
    (kind === 'workspace' && attrs.service !== 'slack')
  return hasPage && isWebLink(url) ? url : ''
}

/** The links and folders of the user's world, once for each name that they answer to. */
export function instantWorldOf(
  facts: readonly WorldFact[],
  editor?: string,
  separator = '\x1f',
): InstantWorld {
  const world: InstantWorld = { links: [], folders: [], ...(editor && { editor }) }
  for (const fact of facts) {
    const { kind, attrs } = fact
    if (attrs.signed_out) continue
    // A fact with a name, a short name and two aliases gives four entries for the same target.
    // Names over the limit are dropped, not cut.
    const names = [attrs.name, attrs.short, ...trimmedText(attrs.aliases).split(separator)]
      .map((name) => trimmedText(name))
      .filter((name) => name && name.length <= NAME_MAX)
    const [path, url] = [trimmedText(attrs.path), linkOf(fact)]
    if ((kind === 'project' || kind === 'repo') && ABSOLUTE_PATH.test(path))
      world.folders.push(...names.map((name) => ({ name, path })))
    if (url) world.links.push(...names.map((name) => ({ name, url })))
  }
  return world
}
