import type { EventEmitter } from 'node:events'
import { createRequire } from 'node:module'
import { autoUpdater as systemUpdater } from 'electron'
import type { UpdateClient } from '../update-client.ts'
import { listen } from './listen.ts'

/** What is used of electron-updater, which reads the feed, downloads and starts the installation. */
export interface FeedClient extends EventEmitter {
  autoDownload: boolean
  autoInstallOnAppQuit: boolean
  disableWebInstaller: boolean
  logger: { info(message: unknown): void; warn(message: unknown): void; error(): void } | null
  checkForUpdates(): Promise<{ downloadPromise?: Promise<unknown> | null } | null>
  downloadUpdate(): Promise<unknown>
  quitAndInstall(): void
  /** Set by the first download. */
  downloadedUpdateHelper?: { cacheDirForPendingUpdate: string } | null
  /** These two exist on Windows only. */
  addQuitHandler?(): void
  verifyUpdateCodeSignature?: (publishers: string[], path: string) => Promise<string | null>
}

// Loaded on first use, because it reads the application's configuration when it is imported.
const load = (): FeedClient => createRequire(import.meta.url)('electron-updater').autoUpdater

export function createUpdateClient(loadClient = load): UpdateClient {
  let loaded: FeedClient | undefined
  function client(): FeedClient {
    if (loaded) return loaded
    const feedClient = loadClient()
    const note = (level: 'log' | 'warn') => (message: unknown) =>
      void feedClient.emit('note', level, String(message))
    loaded = Object.assign(feedClient, {
      autoDownload: false,
      autoInstallOnAppQuit: false,
      disableWebInstaller: true,
      // Errors arrive through the error event.
      logger: { info: note('log'), warn: note('warn'), error() {} },
    })
    return loaded
  }
  // The system's updater also emits the quit event on Windows, where the client emits it on the updater's
  // behalf.
  const source = (event: string): [EventEmitter, string] =>
    event === 'quitting-to-install' ? [systemUpdater, 'before-quit-for-update'] : [client(), event]

  return {
    get autoDownload() {
      return client().autoDownload
    },
    set autoDownload(on) {
      client().autoDownload = on
    },
    get autoInstallOnQuit() {
      return client().autoInstallOnAppQuit
    },
    set autoInstallOnQuit(on) {
      client().autoInstallOnAppQuit = on
    },
    async check() {
      const result = await client().checkForUpdates()
      // An automatic download reports its failure through the error event.
      result?.downloadPromise?.catch(() => {})
    },
    download() {
      const download = client().downloadUpdate()
      return download.then(() => {})
    },
    // Without a folder no file counts as a download.
    downloadFolder: () => client().downloadedUpdateHelper?.cacheDirForPendingUpdate ?? '',
    quitAndInstall: () => client().quitAndInstall(),
    armInstallOnQuit() {
      // On a Mac the system's updater has to fetch the update from the client before it can install it.
      if (process.platform === 'darwin') systemUpdater.checkForUpdates()
      else client().addQuitHandler?.()
    },
    verifyInstaller(check) {
      if (process.platform === 'win32') client().verifyUpdateCodeSignature = check
    },
    on: (event, listener) => listen(...source(event), listener),
    emit(event, ...args) {
      const [emitter, name] = source(event)
      emitter.emit(name, ...args)
    },
  }
}
