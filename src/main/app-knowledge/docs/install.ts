/*
 * Wires the on-the-fly docs reader to the platform: pages are fetched through the guarded wrapper
 * around the network, searches go through the user's call function, and bundle ids come from the
 * installed apps. The lifecycle starts and stops the reader, so callers get just the two functions
 * for asking and for forgetting what was asked.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { CallAsUser } from '../../backend/call-as-user.ts'
import { installedAppRoots } from '../../desktop/apps/installed-apps.ts'
import { createInstalledBundleInfo, installedBundleDeps } from '../../desktop/apps/installed-bundle.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { guardedFetch } from '../../network/guarded-fetch.ts'
import { createDocsFly, type DocsFlyDeps } from './reading/docs-on-the-fly.ts'
import { createDocsSearch } from './reading/docs-search.ts'

interface DocsDeps extends Pick<DocsFlyDeps, 'folder' | 'tools' | 'onPacks' | 'searchAllowed' | 'upload'> {
  platform: Platform
  lifecycle: Lifecycle
  callAsUser: CallAsUser
}

/** Reads documentation for the questions that nothing is known about yet. */
export function installDocs({ platform, lifecycle, callAsUser, ...deps }: DocsDeps) {
  const { network, os } = platform
  const bundleInfo = createInstalledBundleInfo(installedBundleDeps(() => installedAppRoots(os), os))
  const docs = createDocsFly({
    ...deps,
    fetch: guardedFetch(network),
    isForWindows: os.name === 'win32',
    isOnline: network.isOnline,
    search: createDocsSearch(callAsUser),
    // An empty id becomes undefined, so the reader sees it in the same way as a name without an
    // installed app.
    resolveBundleId: async (name) => (await bundleInfo(name))?.id || undefined,
  })
  lifecycle.onStart('documentation', docs.start, { last: true })
  lifecycle.onCleanUp('will-quit', 'documentation', docs.stop)
  return { requestDocs: docs.request, forgetAsked: docs.forgetAsked }
}
