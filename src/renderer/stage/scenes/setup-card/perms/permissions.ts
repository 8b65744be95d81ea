import type { DisplaySide } from '../../../../../shared/ipc/setup.ts'
import { settledWithin } from '../../../../../shared/util/settled-within.ts'
import { IS_WIN } from '../../../../shared/platform-wording.ts'

export const PERMS = ['mic', 'ax', 'input', 'screen'] as const
export type Perm = (typeof PERMS)[number]

export interface PermState extends Record<Perm, boolean> {
  /** Granted, but live only after a restart. */
  screenPending: boolean
  /** The system will not ask again. */
  micSettingsOnly?: true
}

/** Returns null when the main process does not answer. */
export async function readPerms(): Promise<PermState | null> {
  const grants = await window.jarnOnboarding.permissions().catch(() => null)
  if (!grants) return null
  const { mic, ax, input, screen, screenNeedsRelaunch, micStatus } = grants
  const isRefused = !mic && micStatus && micStatus !== 'not-determined' && micStatus !== 'granted'
  return {
    mic,
    ax,
    screen,
    // A grant that cannot be measured must not hold up the user.
    input: input !== false,
    screenPending: screenNeedsRelaunch,
    ...(isRefused && { micSettingsOnly: true }),
  }
}

/** On Windows, only the microphone needs a permission. */
export const canHoldKeys = ({ mic, ax, input }: PermState): boolean => mic && (IS_WIN || (ax && input))

/** Raises the system's prompt. Returns true when that alone granted the permission. */
async function askSystem(id: Perm): Promise<boolean> {
  const { requestMic, requestAx, requestScreen, requestInput } = window.jarnOnboarding
  if (id === 'mic') return (await settledWithin(requestMic, 8000, null))?.granted === true
  if (id === 'input') return (await settledWithin(requestInput, 4000, null))?.granted === true
  await settledWithin(id === 'ax' ? requestAx : requestScreen, 1500, null)
  return false
}

/**
 * Asks for a permission, and opens its place in the system's settings unless the prompt granted it. Returns on which
 * side of the stage's display the settings opened, or null if on the same one. Stops once `isWanted` returns false:
 * the user has skipped the permission meanwhile.
 */
export async function requestPerm(
  id: Perm,
  again: boolean,
  isWanted: () => boolean,
): Promise<DisplaySide | null> {
  const { jarnOnboarding, jarnSetup, jarnStage } = window
  await jarnStage.setLevel('low').catch(() => {})
  if ((!again && (await askSystem(id))) || !isWanted()) return null
  await jarnOnboarding.openPane(id).catch(() => {})
  if (id === 'input' || !isWanted()) return null
  const helper = await jarnSetup.dragHelper(id).catch(() => null)
  return helper?.settingsSide ?? null
}
