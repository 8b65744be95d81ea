import { asObject } from '../../../shared/util/json.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { appCalled, cleanName, endsWithWord, isSameName } from './app-names.ts'
import type { InstalledBundleInfo } from './installed-bundle.ts'

const ACTIVATION_IDENTITY_WAIT_MS = 400

/** The application that an activation is to bring forward. */
export interface ActivationIdentity {
  app: string
  bundle?: string
}

interface RunningApp {
  name: string
  shownName?: string
  pid: number
  bundle?: string
}

interface ActivationIdentityDeps {
  running(): Promise<readonly RunningApp[]>
  bundleInfo(name: string): Promise<InstalledBundleInfo | null>
}

const identityOf = ({ name, bundle }: RunningApp): ActivationIdentity => {
  return { app: name, ...(bundle && { bundle }) }
}

/** Identifies an application by its process or its name, whether it is running or not. */
export async function resolveActivationIdentity(
  target: { name?: unknown; pid?: unknown },
  { running, bundleInfo }: ActivationIdentityDeps,
): Promise<ActivationIdentity | null> {
  const name = cleanName(target.name)
  const pid = Math.floor(Number(target.pid))
  const apps = await running().catch(() => [])
  const byPid = pid > 0 ? apps.find((app) => app.pid === pid) : undefined
  if (byPid?.name) return identityOf(byPid)
  if (!name) return null
  const byName = appCalled(apps, name)
  if (byName) return identityOf(byName)

  const info = await bundleInfo(name).catch(() => null)
  if (!info?.id && !info?.name) {
    const [only, ...others] = apps.filter((app) => endsWithWord(app.name, name))
    return only && others.length === 0 ? identityOf(only) : null
  }
  const { id } = info
  const byBundle = apps.find((app) => id && isSameName(app.bundle ?? '', id))
  return { app: byBundle?.name || info.name || name, ...(id && { bundle: id }) }
}

/** Wraps the activation handler: it receives the identity being resolved, and its result names the application. */
export function withResolvedActivation(
  resolve: (target: { name?: unknown; pid?: unknown }) => Promise<ActivationIdentity | null>,
  waitMs = ACTIVATION_IDENTITY_WAIT_MS,
) {
  return <Event>(handler: (event: Event, target: object) => unknown) =>
    async (event: Event, given: unknown): Promise<unknown> => {
      const target = asObject(given) ?? {}
      const resolved = resolve(target).catch(() => null)
      const result = await handler(event, { ...target, resolved })
      const record = asObject(result)
      if (record?.ok !== true) return result
      const identity = await settledWithin(resolved, waitMs, null)
      return identity?.app ? { ...record, ...identity } : result
    }
}
