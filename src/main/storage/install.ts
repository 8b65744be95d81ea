import { basename } from 'node:path'
import type { Platform } from '../../platform/platform.ts'
import { localizeOwnLine } from '../../shared/island/platform-wording.ts'
import { KEPT_FILES, type KeptRow } from '../../shared/kept/files.ts'
import { listWords } from '../../shared/util/words.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { installDiskPressure } from './disk-pressure.ts'
import type { KeyValueStores } from './key-value-store.ts'
import { onLostStore } from './persistence-events.ts'
import { configurePrivacyGate } from './privacy-gate.ts'
import { SealedKeyValueStore } from './sealed-key-value-store.ts'
import { createUserFiles } from './user-files.ts'

interface StorageDeps {
  platform: Pick<Platform, 'application' | 'network' | 'os' | 'secrets'>
  lifecycle: { keep(name: 'userFiles'): string; onStart(area: string, start: () => unknown): void }
  config: DesktopConfig
  stores: KeyValueStores
  /** Shows one line to the user. */
  notice(line: string): void
}

export type Storage = ReturnType<typeof installStorage>

/** What the user calls the store at this path. Empty for what Jarn finds out again by itself. */
function lostWords(path: string): string {
  const rows: KeptRow[] = Object.values(KEPT_FILES)
  const row = rows.find(({ at }) => at && path.replaceAll('\\', '/').endsWith(`/${at}`))
  return row && (row.of !== 'computer' || row.at === `${SETTINGS_STORE}.json`) ? row.holds : ''
}

export const SETTINGS_STORE = 'jarn-desktop'
/** The areas read their stores one after the other during a start. One sentence names all that are lost. */
const ALL_STORES_READ_MS = 5000

export function installStorage({ platform, lifecycle, config, stores, notice }: StorageDeps) {
  const { application, network, os, secrets } = platform
  const { userData, logs } = application.paths
  const settings = stores.open(SETTINGS_STORE)
  const userFiles = createUserFiles(lifecycle.keep('userFiles'))

  lifecycle.onStart('storage', async () => {
    configurePrivacyGate({ folder: userData, notice })
    installDiskPressure({
      path: userData,
      logsPath: logs,
      notify: (line) => notice(localizeOwnLine(line, os.name)),
      clearChromiumCache: network.clearCaches,
    })
    const lost = new Set<string>()
    function tellLost(): void {
      const files = lost.size > 1 ? 'their files are' : 'the file is'
      notice(`Jarn could not read ${listWords([...lost])}, because ${files} damaged.`)
      lost.clear()
    }
    onLostStore((path) => {
      const holds = lostWords(path)
      if (!holds) return
      if (lost.size === 0) setTimeout(tellLost, ALL_STORES_READ_MS).unref()
      lost.add(holds)
    })
    const restored = (await userFiles.restoreUnfinished()).map((path) => basename(path))
    if (restored.length > 0)
      notice(`Jarn was closed while it was writing ${listWords(restored)}, so I put the earlier text back.`)
  })
  return {
    /** Settings and small state. */
    settings,
    /** The same file behind an asynchronous interface that encrypts the account's secrets. */
    sealed: new SealedKeyValueStore({
      store: settings,
      secrets,
      sessionScope: config.sessionScope,
    }),
    /** Takes a place of `lifecycle.keep`. */
    openStore: stores.open,
    /** Writes the user's own files. */
    userFiles,
  }
}
