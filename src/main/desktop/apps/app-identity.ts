import { z } from 'zod'
import type { SystemName } from '../../../platform/operating-system.ts'
import { oneLine } from '../../../shared/util/one-line.ts'

const APP_PLATFORMS = ['darwin', 'win32', 'linux'] as const satisfies SystemName[]
export const APP_ID_MAX = 200
export const APP_NAME_MAX = 120
const EXE_PATH_MAX = 1024

const HAS_CONTROL = /\p{Cc}/u
const text = (max: number) =>
  z
    .string()
    .max(max)
    .refine((value) => !HAS_CONTROL.test(value))
const detail = text(APP_ID_MAX).min(1).optional()

const AppIdentity = z
  .strictObject({
    platform: z.enum(APP_PLATFORMS),
    /** The bundle id on macOS; on Windows the executable's file name, or the package's family name. */
    id: text(APP_ID_MAX),
    name: text(APP_NAME_MAX),
    exe: detail,
    processName: detail,
    /** The application user model id of Windows. */
    aumid: detail,
    bundleId: detail,
  })
  .refine(({ id, name }) => id || name)
  .refine(
    ({ platform, id, bundleId = id }) => platform !== 'darwin' || bundleId.toLowerCase() === id.toLowerCase(),
  )
/** An application's identity, from any source. `id` or `name` may be empty, not both. */
export type AppIdentity = z.output<typeof AppIdentity>

/** Parses a stored identity. Returns undefined when any field is invalid. */
export const parseAppIdentity = (raw: unknown): AppIdentity | undefined => AppIdentity.safeParse(raw).data

/** Returns the file name in lower case, because Windows reports the same file in varying case. */
const exeLeaf = (path: string) => path.split(/[\\/]/).at(-1)!.trim().toLowerCase()
export const withoutExe = (file: string): string => file.replace(/\.exe$/i, '')

export interface WindowsApp {
  /** The path of its executable. */
  exe?: string
  processName?: string
  aumid?: string
  name?: string
}

export function winAppIdentity({
  exe = '',
  processName = '',
  aumid = '',
  name = '',
}: WindowsApp): AppIdentity {
  const process = withoutExe(exeLeaf(processName.slice(0, APP_ID_MAX)))
  const leaf = withoutExe(exeLeaf(exe.slice(0, EXE_PATH_MAX))) || process
  const file = leaf && `${leaf}.exe`
  const usable = file.length <= APP_ID_MAX && !HAS_CONTROL.test(file) ? file : ''
  const shortAumid = aumid.slice(0, APP_ID_MAX)
  const ownProcess = process || withoutExe(usable)
  return {
    platform: 'win32',
    id: usable || shortAumid.replace(/!.*$/s, ''),
    name: withoutExe(name).slice(0, APP_NAME_MAX) || ownProcess.slice(0, APP_NAME_MAX),
    ...(usable && { exe: usable }),
    ...(ownProcess && { processName: ownProcess }),
    ...(shortAumid && { aumid: shortAumid }),
  }
}

/** Builds an identity from a window list's fields. `bundle` is the executable on Windows. */
export function identityFromPair(
  platform: SystemName,
  name: string,
  bundle: string,
): AppIdentity | undefined {
  const [label, source] = [name.trim(), bundle.trim()]
  const id = source.slice(0, APP_ID_MAX)
  const identity: AppIdentity =
    platform === 'win32'
      ? winAppIdentity({ exe: source, name: label })
      : {
          platform,
          id,
          name: label.slice(0, APP_NAME_MAX),
          ...(platform === 'darwin' && id && { bundleId: id }),
        }
  return identity.id || identity.name ? identity : undefined
}

/** Known applications of one system. All entries are lower case, except the pattern. */
export interface AppList {
  ids?: string[]
  /** Prefixes of ids. */
  prefixes?: string[]
  names?: string[]
  namePattern?: RegExp
}

/** An application with an id is matched by that alone, because any app can take any name. */
export function inAppList(
  identity: AppIdentity | undefined,
  lists: Partial<Record<SystemName, AppList>>,
): boolean {
  const list = identity && lists[identity.platform]
  if (!list) return false
  const id = identity.id.trim().toLowerCase()
  if (id) return Boolean(list.ids?.includes(id) || list.prefixes?.some((prefix) => id.startsWith(prefix)))
  const name = oneLine(identity.name)
  return Boolean(list.names?.includes(name.toLowerCase()) || list.namePattern?.test(name))
}
