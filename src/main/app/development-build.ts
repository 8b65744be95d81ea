import { readFileSync } from 'node:fs'
import { plistString } from '../desktop/apps/info-plist.ts'
import { type Build, readBundleId } from './configuration-release.ts'

const RELEASE_ID = 'com.jarn.desktop'
const DEVELOPMENT_ID = `${RELEASE_ID}.dev`
const DEVELOPMENT_NAMES = ['Jarn Dev', 'Jarn Test']

interface PackagedBuild extends Build {
  application: Build['application'] & { name: string }
}

/** The name that the Finder shows; undefined where there is none. */
function readDisplayName({
  application: { paths },
  os,
  readFile = (path) => readFileSync(path, 'utf8'),
}: PackagedBuild): string | undefined {
  try {
    const contents = os.path.dirname(os.path.dirname(paths.executable))
    const list = readFile(os.path.join(contents, 'Info.plist'))
    return plistString(list, 'CFBundleDisplayName')
  } catch {
    return undefined
  }
}

/** Whether a packaged build was made for developers. */
export function isPackagedDevBuild(build: PackagedBuild): boolean {
  const id = readBundleId(build)
  if (id === DEVELOPMENT_ID || DEVELOPMENT_NAMES.includes(readDisplayName(build) ?? '')) return true
  return id !== RELEASE_ID && DEVELOPMENT_NAMES.includes(build.application.name.trim())
}

/** Whether this build is for developers, as a start from the sources always is. */
export function isDevBuild(build: PackagedBuild): boolean {
  return !build.application.packaged || isPackagedDevBuild(build)
}
