import type { AtlasDocument, AtlasKnowledgePack } from '../../../shared/atlas/document.ts'
import { atlasEntryKey, knowledgeKeysOf } from '../../../shared/atlas/select.ts'

/** Lays the service's document over the built-in one. A link that is known to do nothing hides its entries. */
export function mergeDocuments(server: AtlasDocument, seed: AtlasDocument): AtlasDocument {
  const rejected = [...server.rejected, ...seed.rejected]
  const dead = new Set(rejected.map(({ bundleId, url }) => `${bundleId} ${url}`))
  const entries = new Map([...seed.entries, ...server.entries].map((entry) => [atlasEntryKey(entry), entry]))
  return {
    schemaVersion: server.schemaVersion,
    entries: [...entries.values()].filter(({ app, invoke }) => !dead.has(`${app.bundleId} ${invoke.url}`)),
    packs: [...server.packs, ...seed.packs],
    rejected,
  }
}

/** Joins layers of packs, the strongest first. A layer adds nothing for a key that a stronger one has. */
export function layerPacks(...layers: (readonly AtlasKnowledgePack[])[]): AtlasKnowledgePack[] {
  const taken = new Set<string>()
  return layers.flatMap((layer) => {
    const added = layer.filter((pack) => !knowledgeKeysOf(pack).some((key) => taken.has(key)))
    for (const key of added.flatMap(knowledgeKeysOf)) taken.add(key)
    return added
  })
}
