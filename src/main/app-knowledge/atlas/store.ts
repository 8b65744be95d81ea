import type {
  AtlasDocument,
  AtlasEntry,
  AtlasKnowledgePack,
  AtlasRejected,
} from '../../../shared/atlas/document.ts'
import { type AtlasLookup, indexAtlasKnowledge, selectAtlasEntries } from '../../../shared/atlas/select.ts'
import { isAppVersion, isBundleId } from '../../../shared/atlas/validate/rules.ts'
import type { AtlasCapabilities } from '../../../shared/backend/protocol/atlas.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import type { EdgeClientDeps } from '../../backend/call-frame.ts'
import type { AppVersions } from './app-versions.ts'
import { layerPacks, mergeDocuments } from './layers.ts'
import { createMetApps } from './met-apps.ts'
import { SEED_DOCUMENT } from './seed.ts'
import { createSuspects } from './suspects.ts'
import { createAtlasSync, type SyncResult } from './sync.ts'
import type { ToolPacks } from './tool-packs.ts'

/** Long enough to ask once for the applications that an ask meets together. */
export const SYNC_DELAY_MS = 3000

interface AtlasStoreDeps {
  access: EdgeClientDeps
  cachePath: string
  suspectsPath: string
  versions: AppVersions
  toolPacks: ToolPacks
  seed?: AtlasDocument
  now?(): number
}

/** Holds what is known of the user's applications. No operation throws, and lookups read only memory. */
export interface AtlasStore {
  /** Reads the cache and asks the service for news. */
  start(): Promise<void>
  sync(force?: boolean): Promise<SyncResult>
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
  capabilities(): AtlasCapabilities
}

export function createAtlasStore(deps: AtlasStoreDeps): AtlasStore {
  const { access, cachePath, suspectsPath, versions, toolPacks, seed = SEED_DOCUMENT, now = Date.now } = deps
  const met = createMetApps(seed)
  const suspects = createSuspects({ path: suspectsPath, installedVersion: versions.cachedAppVersion, now })
  let merged = seed
  let entriesOf = new Map<string, AtlasEntry[]>()
  let localPacks: readonly AtlasKnowledgePack[] = []
  let packsOf = indexAtlasKnowledge([])
  let scheduled = false

  /** What this computer read from documentation adds to the short packs that ship with Jarn. */
  function layerKnowledge(): void {
    packsOf = indexAtlasKnowledge(layerPacks(merged.packs, [...toolPacks.loaded(), ...localPacks]))
  }

  function merge(server: AtlasDocument): void {
    merged = mergeDocuments(server, seed)
    entriesOf = Map.groupBy(merged.entries, ({ app }) => app.bundleId)
    layerKnowledge()
  }

  const atlasSync = createAtlasSync({ access, cachePath, met, onDocument: merge, now })
  merge({ ...seed, entries: [], packs: [], rejected: [] })

  function scheduleSync(): void {
    if (scheduled || !atlasSync.isDue()) return
    scheduled = true
    const timer = setTimeout(() => {
      scheduled = false
      // An application that was met during a sync needs another one.
      void atlasSync.sync().then(scheduleSync)
    }, SYNC_DELAY_MS)
    unrefTimer(timer)
  }

  async function noteApp(bundleId: string, version?: string): Promise<void> {
    const installed = version ?? (await versions.appVersion(bundleId))
    if (!installed) return
    met.addApp({ bundleId, version: installed })
    scheduleSync()
  }

  function noteOrigin(origin: string): void {
    met.addOrigin(origin)
    scheduleSync()
  }

  return {
    async start() {
      await atlasSync.load()
      // Asks the service when the stored answer is too old.
      atlasSync.capabilities()
    },
    sync: atlasSync.sync,
    noteApp: (bundleId, version) => void noteApp(bundleId, version),
    noteOrigin,
    lookup(given, asked) {
      const bundleId = given.trim()
      if (!isBundleId(bundleId)) return { exact: [], otherVersions: [] }
      void noteApp(bundleId)
      const version = isAppVersion(asked?.trim()) ? asked?.trim() : versions.cachedAppVersion(bundleId)
      const entries = entriesOf.get(bundleId) ?? []
      return selectAtlasEntries(
        entries.filter((entry) => !suspects.has(entry)),
        bundleId,
        version,
      )
    },
    lookupKnowledge(key) {
      // These are the sites of known tools, not whatever the user visits.
      if (key.startsWith('https://')) noteOrigin(key)
      return packsOf(key)
    },
    rejected: () => merged.rejected,
    setLocalPacks(packs) {
      localPacks = packs
      layerKnowledge()
    },
    loadToolPack(toolId) {
      const before = toolPacks.loaded()
      const found = toolPacks.get(toolId)
      const after = toolPacks.loaded()
      if (after.length !== before.length || after.some((pack) => !before.includes(pack))) layerKnowledge()
      return found !== undefined
    },
    markSuspect: suspects.mark,
    capabilities: atlasSync.capabilities,
  }
}
