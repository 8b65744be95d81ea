import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { asObject } from '../../shared/util/json.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import { describeProcessAge } from '../logging/log.ts'
import { bringForward } from '../surfaces/character/keeper.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'
import { linkAmong } from './deep-links.ts'

/** The identity that a second launch sends to the running instance. */
export interface InstanceIdentity {
  /** The application bundle, or the folder that Jarn is installed in. */
  bundle: string
  version: string
}

type System = Pick<OperatingSystem, 'name' | 'path'>

export function instanceIdentity(
  version: string,
  executablePath: string,
  { path }: System,
): InstanceIdentity {
  const bundle = /^.*?\.app(?=\/)/.exec(executablePath)?.[0] ?? path.dirname(executablePath)
  return { bundle, version }
}

function isIdentity(value: unknown): value is InstanceIdentity {
  const { bundle, version } = asObject(value) ?? {}
  return typeof bundle === 'string' && typeof version === 'string'
}

function sameBundle(a: string, b: string, { name, path }: System): boolean {
  const [one, other] = [path.resolve(a), path.resolve(b)]
  // Paths are case-insensitive on macOS and Windows.
  return name === 'linux' ? one === other : one.toLowerCase() === other.toLowerCase()
}

/** Describes a copy's location for the user. */
function placeOf(bundle: string, { path }: System): string {
  // macOS runs a freshly downloaded application from a temporary translocated folder.
  if (bundle.includes('/AppTranslocation/')) return 'a temporary folder'
  if (bundle.startsWith('/Volumes/')) return 'another disk'
  return `the ${path.basename(path.dirname(bundle)) || bundle} folder`
}

/** Returns the notice for a refused launch, or an empty string. */
export function secondLaunchNotice(
  self: InstanceIdentity,
  other: InstanceIdentity | undefined,
  system: System,
): string {
  if (!other?.bundle || sameBundle(self.bundle, other.bundle, system)) {
    return system.name === 'win32' ? '' : `Jarn is already running (version ${self.version}).`
  }
  const version = other.version && other.version !== self.version ? ` version ${other.version}` : ''
  const [there, here] = [placeOf(other.bundle, system), placeOf(self.bundle, system)]
  return `Another copy of Jarn${version} in ${there} tried to open. This one, version ${self.version} in ${here}, keeps running. Quit it to use the other.`
}

interface SecondLaunchDeps {
  os: System
  self: InstanceIdentity
  showIsland(options: { reason: string }): unknown
  /** Returns the character window, recreated if it was destroyed; null before the first one. */
  liveCharacter(): AppWindow | null
  resumeOnboarding(why: string): Promise<void>
  handleDeeplink(link: string): void
}

/** Returns the running instance's handler for a refused second launch. */
export function createSecondLaunchHandler(deps: SecondLaunchDeps) {
  return function handleSecondLaunch(argv: readonly string[], identity: unknown): void {
    const link = linkAmong(argv)
    if (link !== undefined) {
      console.log('[jarn-runtime] second launch carries a jarn:// link; handled as the link, no notice')
      deps.handleDeeplink(link)
      return
    }
    const other = isIdentity(identity) ? identity : undefined
    const notice = secondLaunchNotice(deps.self, other, deps.os)
    const who = other ? `${other.bundle} v${other.version}` : 'unknown copy'
    console.log(
      `[jarn-runtime] second launch handed over: ${who} -> ${notice || 'brought forward, no notice'}`,
    )
    runSteps(
      'a second launch',
      () => postIslandNotice(notice),
      () => deps.showIsland({ reason: 'second launch' }),
    )
    console.warn(
      `[jarn-runtime] refused a second launch — THIS instance keeps serving (${describeProcessAge()}), Main-process/.env changes need this one QUIT first.`,
    )
    runSteps(
      'a second launch',
      () => bringForward(deps.liveCharacter()),
      () => deps.resumeOnboarding('a second launch was refused (macOS "Quit & Reopen", most likely)'),
    )
  }
}

/** Returns the handler for a user who opens the running Jarn again without a second launch, as macOS does it. */
export function createReopenHandler({
  showIsland,
  liveCharacter,
  resumeOnboarding,
}: Pick<SecondLaunchDeps, 'showIsland' | 'liveCharacter' | 'resumeOnboarding'>) {
  return () =>
    runSteps(
      'opening Jarn again',
      () => showIsland({ reason: 'opened again' }),
      () => bringForward(liveCharacter()),
      () => resumeOnboarding('Jarn was opened again'),
    )
}
