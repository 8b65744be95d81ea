import {
  type BootArgs,
  cleanSetupState,
  DEFAULT_SETUP,
  formatBootArgs,
  type LiveSetupState,
} from '../../shared/ipc/boot-args.ts'
import type { Theme } from '../../shared/ipc/settings.ts'

interface BootSnapshotDeps {
  theme(): Theme
  sentryEnabled(): boolean
  setup(): LiveSetupState
  sttStreamUrl?: string
  voiceCallsUrl?: string
}

let deps: BootSnapshotDeps | undefined
let signedIn: boolean | null = null

export function configureBootSnapshot(readers: BootSnapshotDeps): void {
  deps = readers
}

/** To be called whenever the user signs in or out. */
export function noteSignedIn(flag: boolean): void {
  signedIn = flag
}

/** Returns null until `noteSignedIn` has been called. */
export function signedInSync(): boolean | null {
  return signedIn
}

function readOr<T>(read: (() => T) | undefined, fallback: T): T {
  try {
    return read?.() ?? fallback
  } catch {
    return fallback
  }
}

export function currentBootSnapshot(): BootArgs {
  return {
    theme: readOr(deps?.theme, 'dark'),
    sentryEnabled: readOr(deps?.sentryEnabled, false),
    signedIn,
    setup: cleanSetupState(readOr(deps?.setup, DEFAULT_SETUP)),
    sttStreamUrl: deps?.sttStreamUrl,
    voiceCallsUrl: deps?.voiceCallsUrl,
  }
}

/** Returns the `page.bootArguments` for a window with one of Jarn's own pages. */
export function bootAdditionalArguments(snapshot: BootArgs = currentBootSnapshot()): string[] {
  return formatBootArgs(snapshot)
}
