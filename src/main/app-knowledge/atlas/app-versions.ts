import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import { isAppVersion, isBundleId } from '../../../shared/atlas/validate/rules.ts'

const TOOL_TIMEOUT_MS = 2000

/** Applications update themselves while Jarn runs. */
export const VERSION_TTL_MS = 60 * 60_000
/** A busy computer may not have answered in time. */
export const MISS_TTL_MS = 5 * 60_000

export type AppVersions = ReturnType<typeof createAppVersions>

/** Looks up the installed versions of applications, and keeps them for a while. */
export function createAppVersions(os: Pick<OperatingSystem, 'name' | 'run'>, now: () => number = Date.now) {
  const lookups = new Map<string, { at: number; version: Promise<string> }>()
  /** The last results; a failed lookup does not replace a version. */
  const versions = new Map<string, string>()

  async function resolveInstalledVersion(bundleId: string): Promise<string> {
    if (os.name !== 'darwin' || bundleId.startsWith('cli:')) return ''
    const options = { timeoutMs: TOOL_TIMEOUT_MS }
    // The form of a bundle id admits no quote, so it can't change the query.
    const query = `kMDItemCFBundleIdentifier == "${bundleId}"`
    const found = await toolOutput(os, '/usr/bin/mdfind', [query], options)
    const app = found.split('\n').find((line) => line.endsWith('.app'))
    if (!app) return ''
    const extract = ['-extract', 'CFBundleShortVersionString', 'raw', `${app}/Contents/Info.plist`]
    const version = (await toolOutput(os, '/usr/bin/plutil', extract, options)).trim()
    return isAppVersion(version) ? version : ''
  }

  async function lookUp(bundleId: string): Promise<string> {
    const version = (await resolveInstalledVersion(bundleId)) || (versions.get(bundleId) ?? '')
    versions.set(bundleId, version)
    return version
  }

  /** Resolves to "" when the version is unknown. */
  async function appVersion(given: string): Promise<string> {
    const bundleId = given.trim()
    if (!isBundleId(bundleId)) return ''
    let lookup = lookups.get(bundleId)
    const ttl = versions.get(bundleId) ? VERSION_TTL_MS : MISS_TTL_MS
    if (!lookup || now() - lookup.at >= ttl) {
      lookup = { at: now(), version: lookUp(bundleId) }
      lookups.set(bundleId, lookup)
    }
    return lookup.version
  }

  return {
    appVersion,
    /** Answers at once with the last result; "" until a lookup, which this starts, has found the version. */
    cachedAppVersion(bundleId: string): string {
      void appVersion(bundleId)
      return versions.get(bundleId.trim()) ?? ''
    },
  }
}
