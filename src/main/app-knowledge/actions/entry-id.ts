import type { AtlasEntry } from '../../../shared/atlas/document.ts'
import { fnv1a } from '../../../shared/util/fnv1a.ts'

/** A short id, by which a plan names the entry. Paths of steps have none of their own. */
export function atlasEntryId({ app, kind, invoke }: AtlasEntry): string {
  const target = invoke.url ?? invoke.keys ?? invoke.command ?? invoke.menuPath?.join('>') ?? ''
  return `${app.bundleId}:${kind}:${fnv1a(target).toString(16).padStart(8, '0')}`
}
