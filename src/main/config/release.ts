import { readFileSync } from 'node:fs'
import type { Application } from '../../platform/application.ts'
import { plistString } from '../../platform/info-plist.ts'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import { asObject, parseJson, textOr } from '../../shared/util/json.ts'

export interface Build {
  application: { packaged: boolean; paths: Pick<Application['paths'], 'executable' | 'resources'> }
  os: Pick<OperatingSystem, 'name' | 'path'>
  readFile?: (path: string) => string
}

const SAFE_ID = /^[A-Za-z0-9][A-Za-z0-9.-]{0,127}$/
/** A packaged build is a development build only if its identifier says so. */
const DEVELOPMENT_ID = /\.(dev|test)$/

/** Returns an empty string for an unreadable file. */
function readOwnFile(
  { os, readFile = (path) => readFileSync(path, 'utf8') }: Build,
  ...parts: string[]
): string {
  try {
    return readFile(os.path.join(...parts))
  } catch {
    return ''
  }
}

/** Returns the macOS bundle's Info.plist, or an empty string. */
export function readInfoPlist(build: Build): string {
  return readOwnFile(build, build.application.paths.executable, '..', '..', 'Info.plist')
}

/** The identifier that this build was packaged with. */
export function readBundleId(build: Build): string | undefined {
  const { executable, resources } = build.application.paths
  if (!executable) return undefined
  if (build.os.name === 'darwin') return plistString(readInfoPlist(build), 'CFBundleIdentifier') || undefined
  if (build.os.name !== 'win32') return undefined
  const manifest = asObject(parseJson(readOwnFile(build, resources, 'app.asar', 'package.json')))
  const id = textOr(manifest?.jarnAppId, '').trim()
  return SAFE_ID.test(id) ? id : undefined
}

/** Whether this build is a release. It can't change while the process lives, so ask once at start-up. */
export function isReleaseLocked(build: Build): boolean {
  return build.application.packaged && !DEVELOPMENT_ID.test(readBundleId(build) ?? '')
}
