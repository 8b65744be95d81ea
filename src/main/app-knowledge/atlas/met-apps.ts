import type { AtlasDocument } from '../../../shared/atlas/document.ts'
import { isAppVersion, isBundleId } from '../../../shared/atlas/validate/rules.ts'
import { objectsOf } from '../../../shared/util/present.ts'

const ATLAS_MAX_APPS = 60
const ATLAS_MAX_ORIGINS = 40

interface MetApp {
  bundleId: string
  version: string
}

const keyOf = ({ bundleId, version }: MetApp) => `${bundleId}@${version}`
const isMetApp = (app: { bundleId?: unknown; version?: unknown }): app is MetApp =>
  isBundleId(app.bundleId) && (app.version === '*' || isAppVersion(app.version))

export type MetApps = ReturnType<typeof createMetApps>

/** The applications and web tools that the user meets, the most recent first. The service is asked for these. */
export function createMetApps(seed: AtlasDocument) {
  const seedApps = seed.entries.map(({ app: { bundleId, version } }) => ({ bundleId, version }))
  let met: MetApp[] = []
  let origins: string[] = []

  const appKeys = () => [...new Set([...met, ...seedApps].map(keyOf))].slice(0, ATLAS_MAX_APPS)

  return {
    addApp(app: MetApp): void {
      if (!isMetApp(app)) return
      met = [app, ...met.filter((each) => keyOf(each) !== keyOf(app))].slice(0, ATLAS_MAX_APPS)
    },
    addOrigin(address: string): void {
      const url = URL.parse(address)
      if (url?.protocol !== 'https:') return
      origins = [url.origin, ...origins.filter((each) => each !== url.origin)].slice(0, ATLAS_MAX_ORIGINS)
    },
    apps: (): readonly MetApp[] => met,
    /** Adds the stored ones behind those that were met since the start. */
    restore(stored: unknown): void {
      const known = new Set(met.map(keyOf))
      const apps = objectsOf(stored).flatMap(({ bundleId, version }) => {
        const app = { bundleId, version }
        return isMetApp(app) && !known.has(keyOf(app)) ? [app] : []
      })
      met = [...met, ...apps].slice(0, ATLAS_MAX_APPS)
    },
    /** What the service is to be asked for. */
    keys: () => [...appKeys(), ...origins],
    query: () =>
      [
        ...appKeys().map((key) => `app=${encodeURIComponent(key)}`),
        ...origins.map((origin) => `origin=${encodeURIComponent(origin)}`),
      ].join('&'),
  }
}
