import type { AtlasEntry, AtlasKnowledgePack } from './document.ts'

/** The entries of one application: those for its version or for any, and the rest, newest version first. */
export interface AtlasLookup {
  exact: AtlasEntry[]
  otherVersions: AtlasEntry[]
}

export const TOOL_KEY_PREFIX = 'tool:'

/** Orders versions: -1, 0 or 1. "*" is the lowest. */
export function compareAtlasVersions(a: string, b: string): -1 | 0 | 1 {
  if (a === b) return 0
  if (a === '*' || b === '*') return a === '*' ? -1 : 1
  const left = a.split(/[^A-Za-z0-9]+/)
  const right = b.split(/[^A-Za-z0-9]+/)
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const one = left[i] ?? ''
    const other = right[i] ?? ''
    if (one === other) continue
    const order = /^\d+$/.test(one) && /^\d+$/.test(other) ? Number(one) - Number(other) : 0
    if (order) return order < 0 ? -1 : 1
    return one < other ? -1 : 1
  }
  return 0
}

/** Two entries with the same key are the same entry. */
export function atlasEntryKey({ app, kind, invoke }: AtlasEntry): string {
  const { url, keys, command, menuPath, steps } = invoke
  const target =
    url ??
    keys ??
    command ??
    (menuPath?.join('›') ||
      steps
        ?.map(({ role, identifier, label }) => `${role}:${identifier ? `#${identifier}` : label}`)
        .join('›'))
  return [app.bundleId, app.version, kind, target ?? ''].join('\u0001')
}

/** Picks the verified entries of an application. */
export function selectAtlasEntries(
  entries: readonly AtlasEntry[],
  bundleId: string,
  version?: string,
): AtlasLookup {
  const found: AtlasLookup = { exact: [], otherVersions: [] }
  for (const entry of entries) {
    if (!entry.verified || entry.app.bundleId !== bundleId) continue
    const fits = version && (entry.app.version === version || entry.app.version === '*')
    found[fits ? 'exact' : 'otherVersions'].push(entry)
  }
  found.otherVersions.sort((a, b) => compareAtlasVersions(b.app.version, a.app.version))
  return found
}

/** The keys under which a pack is found: its bundle id, its origin, and "tool:" with its tool id. */
export function knowledgeKeysOf({ app }: Pick<AtlasKnowledgePack, 'app'>): string[] {
  const { bundleId, origin, toolId } = app
  return [bundleId, origin, toolId && `${TOOL_KEY_PREFIX}${toolId}`].filter((key) => !!key) as string[]
}

/** Returns the packs that a key selects, in list order. Of a web address, only the origin counts. */
export function indexAtlasKnowledge(packs: readonly AtlasKnowledgePack[]) {
  const byKey = new Map<string, AtlasKnowledgePack[]>()
  for (const pack of packs)
    for (const key of knowledgeKeysOf(pack)) byKey.set(key, [...(byKey.get(key) ?? []), pack])
  return (asked: string): readonly AtlasKnowledgePack[] => {
    const key = asked.trim()
    const origin = /^https:\/\//i.test(key) ? URL.parse(key)?.origin : undefined
    return byKey.get(origin ?? key) ?? []
  }
}
