/*
 * Checks how a packaged build is recognised as one for developers, by its identifier, its shown
 * name and its own name. The builds are plain objects whose `readFile` throws for other paths, so
 * no real files are needed.
 */
import { posix, win32 } from 'node:path'
import { expect, it } from 'vitest'
import { isPackagedDevBuild } from './development-build.ts'

// The release identifier outweighs the application's own name, as the fourth row shows, but not
// the shown name, as the third does.
it.each([
  ['com.jarn.desktop', 'Jarn', 'Jarn', false],
  ['com.jarn.desktop.dev', 'Jarn', 'Jarn', true],
  ['com.jarn.desktop', 'Jarn Dev', 'Jarn', true],
  ['com.jarn.desktop', 'Jarn', 'Jarn Dev', false],
  ['com.example.other', 'Other', ' Jarn Dev ', true],
  [undefined, undefined, 'Jarn Test', true],
  [undefined, undefined, 'Jarn', false],
])('classifies a build with the id %s, shown as %s and named %s', (id, shown, name, development) => {
  const list = `<key>CFBundleIdentifier</key><string>${id}</string><key>CFBundleDisplayName</key><string>${shown}</string>`
  const build = {
    application: {
      name,
      packaged: true,
      paths: { executable: '/A/Jarn.app/Contents/MacOS/Jarn', resources: '/A/Jarn.app/Contents/Resources' },
    },
    os: { name: 'darwin', path: posix } as const,
    readFile(path: string) {
      // A row without an identifier stands for a bundle whose list can't be read.
      if (!id || path !== '/A/Jarn.app/Contents/Info.plist') throw new Error('missing')
      return list
    },
  }
  expect(isPackagedDevBuild(build)).toBe(development)
})

it.each([
  ['Jarn Dev', true],
  ['Jarn', false],
])('classifies a Windows build by its name, %s', (name, development) => {
  const build = {
    application: {
      name,
      packaged: true,
      paths: { executable: 'C:\\Jarn\\Jarn.exe', resources: 'C:\\Jarn\\resources' },
    },
    os: { name: 'win32', path: win32 } as const,
    readFile(path: string) {
      // The release identifier in this manifest has no effect, because the check reads only
      // Info.plist. Without that, the name decides.
      if (!path.endsWith('package.json')) throw new Error('missing')
      return '{"jarnAppId":"com.jarn.desktop"}'
    },
  }
  expect(isPackagedDevBuild(build)).toBe(development)
})
