import { join } from 'node:path'
import type { Platform } from '../../../platform/platform.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import { installedAppRoots } from '../../desktop/apps/installed-apps.ts'
import { createInstalledBundleInfo, installedBundleDeps } from '../../desktop/apps/installed-bundle.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { guardedFetch } from '../../network/guarded-fetch.ts'
import { createDocsFly, type DocsFlyDeps } from './reading/docs-on-the-fly.ts'
import { createDocsSearch } from './reading/docs-search.ts'

interface DocsDeps extends Pick<DocsFlyDeps, 'tools' | 'onPacks' | 'searchAllowed' | 'upload'> {
  platform: Platform
  lifecycle: Lifecycle
  callAsUser: CallAsUser
  /** Reports that the user has erased Jarn's memory. */
  onErased(listener: () => void): unknown
}

/** Reads documentation for the questions that nothing is known about yet. */
export function installDocs({ platform, lifecycle, callAsUser, onErased, ...deps }: DocsDeps) {
  const { application, network, os } = platform
  const bundleInfo = createInstalledBundleInfo(installedBundleDeps(() => installedAppRoots(os), os))
  const docs = createDocsFly({
    ...deps,
    folder: join(application.paths.userData, 'atlas', 'packs'),
    fetch: guardedFetch(network),
    isForWindows: os.name === 'win32',
    isOnline: network.isOnline,
    search: createDocsSearch(callAsUser),
    resolveBundleId: async (name) => (await bundleInfo(name))?.id || undefined,
  })
  onErased(() => void docs.forgetAsked())
  lifecycle.onStart('documentation', docs.start)
  lifecycle.onCleanUp('will-quit', 'documentation', docs.stop)
  return { requestDocs: docs.request }
}
