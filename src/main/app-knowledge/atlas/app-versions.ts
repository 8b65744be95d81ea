import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import { isAppVersion, isBundleId } from '../../../shared/atlas/validate/rules.ts'

const TOOL_TIMEOUT_MS = 2000

export type AppVersions = ReturnType<typeof createAppVersions>

/** Looks up the installed versions of applications, once for each while Jarn runs. */
export function createAppVersions(os: Pick<OperatingSystem, 'name' | 'run'>) {
  const lookups = new Map<string, Promise<string>>()
  const versions = new Map<string, string>()

  async function resolveInstalledVersion(bundleId: string): Promise<string> {
    if (os.name !== 'darwin' || bundleId.startsWith('cli:')) return ''
    const options = { timeoutMs: TOOL_TIMEOUT_MS }
    // The form of a bundle id admits no quote, so it can't change the query.
    const found = await toolOutput(
      os,
      '/usr/bin/mdfind',
      [`kMDItemCFBundleIdentifier == "${bundleId}"`],
      options,
    )
    const app = found.split('\n').find((line) => line.endsWith('.app'))
    if (!app) return ''
    const extract = ['-extract', 'CFBundleShortVersionString', 'raw', `${app}/Contents/Info.plist`]
    const version = (await toolOutput(os, '/usr/bin/plutil', extract, options)).trim()
    return isAppVersion(version) ? version : ''
  }

  /** Resolves to "" when the version is unknown. */
  async function appVersion(given: string): Promise<string> {
    const bundleId = given.trim()
    if (!isBundleId(bundleId)) return ''
    let lookup = lookups.get(bundleId)
    if (!lookup) {
      lookup = resolveInstalledVersion(bundleId).catch(() => '')
      lookups.set(bundleId, lookup)
      versions.set(bundleId, await lookup)
    }
    return lookup
  }

  return {
    appVersion,
    /** Answers at once: "" until a lookup, which this starts, has found the version. */
    cachedAppVersion(bundleId: string): string {
      void appVersion(bundleId)
      return versions.get(bundleId.trim()) ?? ''
    },
  }
}
