import { accessSync, constants, existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parse } from 'yaml'
import type { SystemName } from '../../platform/operating-system.ts'
import { errorCode } from '../storage/disk-full.ts'

/** Written by the build: where its updates come from, and who signs them. */
const configurationFile = (resources: string) => join(resources, 'app-update.yml')

const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

export function publisherNamesFromConfig(text: string): string[] {
  try {
    return [parse(text)?.publisherName].flat().filter(isFilled)
  } catch {
    return []
  }
}

/** Whether this build can tell who signed an installer. */
function windowsUpdatesVerified(resources: string): boolean {
  try {
    return publisherNamesFromConfig(readFileSync(configurationFile(resources), 'utf8')).length > 0
  } catch {
    return false
  }
}

export function windowsFeedUrl(resources: string): string | undefined {
  try {
    const url = parse(readFileSync(configurationFile(resources), 'utf8'))?.url
    return isFilled(url) ? url.trim() : undefined
  } catch {
    return undefined
  }
}

/** Returns why this build has no update feed, or undefined when it has one. */
export function whyNoFeed({ executable, resources }: { executable: string; resources: string }) {
  if (/[\\/]dist[\\/]/.test(executable)) return 'local build (run from a dist folder)'
  if (existsSync(configurationFile(resources))) return undefined
  return 'no app-update.yml in this build (a local --dir build)'
}

/** macOS runs an application from a read-only volume until it is moved out of its disk image or the downloads. */
function isOnReadOnlyVolume(executable: string, access: typeof accessSync): boolean {
  try {
    access(executable, constants.W_OK)
    return false
  } catch (error) {
    return errorCode(error) === 'EROFS'
  }
}

/** Whether this build may download and install updates by itself. */
export function autoInstallAllowed(
  system: SystemName,
  { executable, resources }: { executable: string; resources: string },
  access = accessSync,
): boolean {
  return system === 'win32' ? windowsUpdatesVerified(resources) : !isOnReadOnlyVolume(executable, access)
}
