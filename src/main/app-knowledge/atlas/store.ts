import type { AtlasEntry, AtlasKnowledgePack, AtlasRejected } from '../../../shared/atlas/document.ts'
import type { AtlasLookup } from '../../../shared/atlas/select.ts'

/** What the service offers at present. */
export interface AtlasCapabilities {
  /** It searches the web for documentation pages. */
  docsSearch: boolean
}

/** Holds what is known of the user's applications. No operation throws. */
export interface AtlasStore {
  /** Settles once the cache was read. */
  ready: Promise<void>
  sync(force?: boolean): Promise<'skipped' | 'unchanged' | 'updated' | 'failed'>
  /** Records that the user uses this application. Without a version, the installed one is looked up. */
  noteApp(bundleId: string, version?: string): void
  noteOrigin(origin: string): void
  /** Returns the verified entries of an application, without those that recently failed. */
  lookup(bundleId: string, version?: string): AtlasLookup
  /** Takes a bundle id, an https origin, or "tool:" with a tool id. */
  lookupKnowledge(key: string): readonly AtlasKnowledgePack[]
  /** Returns the links that are known to do nothing. */
  rejected(): readonly AtlasRejected[]
  /** Replaces the packs that this computer read from documentation. */
  setLocalPacks(packs: readonly AtlasKnowledgePack[]): void
  /** Loads a pack that ships with Jarn. Returns false when there is none. */
  loadToolPack(toolId: string): boolean
  /** Hides an entry whose action had no effect, for a while or until the application's version changes. */
  markSuspect(entry: AtlasEntry): void
  /** Returns "" until a lookup in the background has found the version. */
  versionOf(bundleId: string): string
  capabilities(): AtlasCapabilities
}
