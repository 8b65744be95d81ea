import { settledWithin } from '../../../shared/util/settled-within.ts'
import { IS_WIN } from '../platform-wording.ts'

const PERMS = ['mic', 'ax', 'input', 'screen'] as const
export type Perm = (typeof PERMS)[number]

/** What the setup asks for, in this order. Windows asks for the microphone only. */
export const ASKED: readonly Perm[] = IS_WIN ? ['mic'] : PERMS

export interface PermState extends Record<Perm, boolean> {
  /** Granted, but live only after a restart. */
  screenPending: boolean
  /** The system will not ask again. */
  micSettingsOnly?: true
  /** Not even the user can grant it. */
  micBlocked?: true
  /** What the system's settings list in Jarn's place. */
  countedApp?: string
}

/** Returns null when the main process does not answer. */
export async function readPerms(): Promise<PermState | null> {
  const grants = await window.jarnOnboarding.permissions().catch(() => null)
  if (!grants) return null
  const { mic, ax, input, screen, screenNeedsRelaunch, micStatus, countedApp } = grants
  const isRefused = !mic && micStatus && micStatus !== 'not-determined' && micStatus !== 'granted'
  return {
    mic,
    ax,
    screen,
    // A grant that cannot be measured must not hold up the user.
    input: input !== false,
    screenPending: screenNeedsRelaunch,
    ...(isRefused && { micSettingsOnly: true }),
    ...(!mic && micStatus === 'restricted' && { micBlocked: true }),
    ...(countedApp && { countedApp }),
  }
}

/** On Windows, only the microphone needs a permission. */
export const canHoldKeys = ({ mic, ax, input }: PermState): boolean => mic && (IS_WIN || (ax && input))

/** Whether Jarn can read what is on the screen, as text or as a picture. */
export const canReadScreen = ({ ax, screen }: PermState): boolean => IS_WIN || ax || screen

/** Raises the system's prompt. Returns true when that alone granted the permission. */
async function askSystem(id: Perm): Promise<boolean> {
  const { requestMic, requestAx, requestScreen, requestInput } = window.jarnOnboarding
  if (id === 'mic') return (await settledWithin(requestMic, 8000, null))?.granted === true
  if (id === 'input') return (await settledWithin(requestInput, 4000, null))?.granted === true
  await settledWithin(id === 'ax' ? requestAx : requestScreen, 1500, null)
  return false
}

/**
 * Asks for a permission, and opens its place in the system's settings unless the prompt granted it. Returns whether the
 * settings were opened. Stops once `isWanted` returns false: the user has skipped the permission meanwhile.
 */
export async function requestPerm(id: Perm, again: boolean, isWanted: () => boolean): Promise<boolean> {
  if ((!again && (await askSystem(id))) || !isWanted()) return false
  await window.jarnOnboarding.openPane(id).catch(() => {})
  return true
}
