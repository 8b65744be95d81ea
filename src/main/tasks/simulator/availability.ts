/*
 * Decides whether a simulator can be started, by checking the system, the free disk space and then
 * what `simctl` lists. The first check that fails ends the search with its reason and advice. On
 * success the caller gets one iOS runtime and the iPhone models to choose from.
 */
import { mkdir, statfs } from 'node:fs/promises'
import type { SystemName } from '../../../platform/operating-system.ts'
import { asObject, type JsonObject, parseJson, textOr } from '../../../shared/util/json.ts'
import type { DeviceType, Runtime, Simctl } from './simctl.ts'

const SPACE_BYTES = 4_000_000_000

/** `reason` completes "no simulator, because …", and `line` says what the user can do. */
export type SimulatorAvailability =
  | { available: true; runtime: Runtime; types: DeviceType[] }
  | { available: false; reason: string; line: string }

interface AvailabilityDeps {
  system: SystemName
  simctl: Pick<Simctl, 'list'>
  /** Returns the free bytes of the folder's volume. */
  freeSpace?(folder: string): Promise<number>
}

/**
 * The folder is made first, because `statfs` fails on a path that doesn't exist. Blocks times
 * block size gives bytes: 1,000,000 free blocks of 4096 are 4,096,000,000, just above the limit.
 */
async function freeSpaceOf(folder: string): Promise<number> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const { bavail, bsize } = await statfs(folder)
  return bavail * bsize
}

/**
 * Anything but an array gives no rows, and entries that aren't objects are dropped.
 */
const rowsOf = (list: unknown): JsonObject[] =>
  Array.isArray(list) ? list.map(asObject).filter((row) => row !== null) : []

/** Finds out whether this computer can simulate an iPhone whose files lie in the folder. */
export async function simulatorAvailability(
  folder: string,
  { system, simctl, freeSpace = freeSpaceOf }: AvailabilityDeps,
): Promise<SimulatorAvailability> {
  const without = (reason: string, line: string) => ({ available: false, reason, line }) as const
  // Comes first, so that on other systems no folder is made and `simctl` isn't called.
  if (system !== 'darwin')
    return without('an iOS simulator needs macOS and Xcode', 'An iOS simulator requires macOS and Xcode.')
  if ((await freeSpace(folder)) < SPACE_BYTES)
    return without(
      'less than 4 GB of disk space is free',
      'Free at least 4 GB of disk space before starting a task simulator.',
    )
  const listed = asObject(parseJson(await simctl.list().catch(() => '')))
  if (!listed)
    return without(
      'Xcode and its simulator tools are not available',
      'Install Xcode and its iOS Simulator first.',
    )
  // Takes the first usable runtime in listed order. The dot in ".iOS-" matters: an identifier with
  // ".watchOS-" also contains "OS-", but doesn't match.
  const runtime = rowsOf(listed.runtimes).find(
    ({ isAvailable, identifier }) => isAvailable === true && textOr(identifier, '').includes('.iOS-'),
  )
  // Keeps the listed order, in which the task device tries the models until one can be created.
  const types = rowsOf(listed.devicetypes)
    .map(({ name, identifier }) => ({ name: textOr(name, ''), identifier: textOr(identifier, '') }))
    .filter(({ name }) => name.startsWith('iPhone'))
  if (!runtime || types.length === 0)
    return without(
      'no iOS Simulator runtime is installed in Xcode',
      'Install an iOS Simulator runtime in Xcode first.',
    )
  const { identifier, version } = runtime
  return {
    available: true,
    runtime: { identifier: textOr(identifier, ''), version: textOr(version, '') },
    types,
  }
}
