/*
 * Checks which identifier is read from a build and whether the build counts as a release. Files
 * live in a record, and paths follow the rules of the given system, so the cases for both systems
 * run anywhere. A packaged build without a usable identifier counts as a release.
 */
import { posix, win32 } from 'node:path'
import { expect, it } from 'vitest'
import { isReleaseLocked, readBundleId } from './release.ts'

/**
 * The white space around the identifier and between the tags must not reach the result.
 */
const plist = (id: string) =>
  `<dict><key>CFBundleName</key><string>Jarn</string>\n<key>CFBundleIdentifier</key>\n\t<string> ${id} </string></dict>`

function build(name: 'darwin' | 'win32' | 'linux', files: Record<string, string>, packaged = true) {
  const mac = name !== 'win32'
  return {
    application: {
      packaged,
      paths: mac
        ? { executable: '/Apps/Jarn.app/Contents/MacOS/Jarn', resources: '/Apps/Jarn.app/Contents/Resources' }
        : { executable: 'C:\\Jarn\\Jarn.exe', resources: 'C:\\Jarn\\resources' },
    },
    os: { name, path: mac ? posix : win32 },
    readFile(path: string) {
      const text = files[path]
      if (text === undefined) throw new Error(`no ${path}`)
      return text
    },
  }
}
/**
 * Two steps up from `Contents/MacOS/Jarn` lead to `Contents`, where the list lies.
 */
const MAC = '/Apps/Jarn.app/Contents/Info.plist'
const WINDOWS = 'C:\\Jarn\\resources\\app.asar\\package.json'

// 'a b.dev' ends like a development identifier, but its space makes it invalid, so that build
// stays locked.
it.each([
  ['a Mac release', build('darwin', { [MAC]: plist('com.jarn.desktop') }), 'com.jarn.desktop', true],
  [
    'a Mac test build',
    build('darwin', { [MAC]: plist('com.jarn.desktop.dev') }),
    'com.jarn.desktop.dev',
    false,
  ],
  ['an unreadable Mac build', build('darwin', {}), undefined, true],
  [
    'a Windows release',
    build('win32', { [WINDOWS]: '{"jarnAppId":"com.jarn.desktop"}' }),
    'com.jarn.desktop',
    true,
  ],
  ['an odd Windows identifier', build('win32', { [WINDOWS]: '{"jarnAppId":"a b.dev"}' }), undefined, true],
  ['a start from the sources', build('darwin', {}, false), undefined, false],
])('classifies %s', (_, given, id, locked) => {
  expect(readBundleId(given)).toBe(id)
  expect(isReleaseLocked(given)).toBe(locked)
})
