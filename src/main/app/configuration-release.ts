import { readFileSync } from 'node:fs'
import type { Application } from '../../platform/application.ts'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import { plistString } from '../desktop/apps/info-plist.ts'

export interface Build {
  application: { packaged: boolean; paths: Pick<Application['paths'], 'executable' | 'resources'> }
  os: Pick<OperatingSystem, 'name' | 'path'>
  readFile?: (path: string) => string
}

const SAFE_ID = /^[A-Za-z0-9][A-Za-z0-9.-]{0,127}$/
/** Only an identifier that says so makes a packaged build one for development. */
const DEVELOPMENT_ID = /\.(dev|test)$/

/** The identifier that this build was packaged with. */
export function readBundleId({
  application: { paths },
  os,
  readFile = (path) => readFileSync(path, 'utf8'),
}: Build): string | undefined {
  try {
    if (os.name === 'darwin' && paths.executable) {
      const contents = os.path.dirname(os.path.dirname(paths.executable))
      const list = readFile(os.path.join(contents, 'Info.plist'))
      return plistString(list, 'CFBundleIdentifier') || undefined
    }
    if (os.name === 'win32' && paths.executable) {
      const manifest = JSON.parse(readFile(os.path.join(paths.resources, 'app.asar', 'package.json')))
      const id = typeof manifest.jarnAppId === 'string' ? manifest.jarnAppId.trim() : ''
      return SAFE_ID.test(id) ? id : undefined
    }
  } catch {
    // An identifier that can't be read marks nothing.
  }
  return undefined
}

/** Whether this build is a release. It can't change while the process lives, so ask once at start-up. */
export function isReleaseLocked(build: Build): boolean {
  return build.application.packaged && !DEVELOPMENT_ID.test(readBundleId(build) ?? '')
}
