import { plistString } from '../../platform/info-plist.ts'
import { type Build, readInfoPlist } from './release.ts'

const RELEASE_ID = 'com.jarn.desktop'
const DEVELOPMENT_ID = `${RELEASE_ID}.dev`
const DEVELOPMENT_NAMES = ['Jarn Dev', 'Jarn Test']

interface PackagedBuild extends Build {
  application: Build['application'] & { name: string }
}

/** Whether a packaged build was made for developers. */
export function isPackagedDevBuild(build: PackagedBuild): boolean {
  const list = readInfoPlist(build)
  const id = plistString(list, 'CFBundleIdentifier')
  const shownAs = plistString(list, 'CFBundleDisplayName') ?? ''
  if (id === DEVELOPMENT_ID || DEVELOPMENT_NAMES.includes(shownAs)) return true
  return id !== RELEASE_ID && DEVELOPMENT_NAMES.includes(build.application.name.trim())
}

/** Whether this build is for developers, as a start from the sources always is. */
export function isDevBuild(build: PackagedBuild): boolean {
  return !build.application.packaged || isPackagedDevBuild(build)
}
