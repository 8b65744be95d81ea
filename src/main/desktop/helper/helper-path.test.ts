import { posix, win32 } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SystemName } from '../../../platform/operating-system.ts'
import { createHelperPath, MISS_TTL_MS } from './helper-path.ts'

let warn: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

const archive = '/Jarn.app/Resources/app.asar'

function setUp(
  files: string[],
  { system = 'darwin' as SystemName, packaged = true, application = archive } = {},
) {
  const reportError = vi.fn()
  const clock = { now: 1_000_000 }
  const exists = vi.fn((path: string) => files.includes(path))
  const windows = system === 'win32'
  const helper = createHelperPath({
    os: { name: system, path: windows ? win32 : posix },
    application: {
      packaged,
      paths: windows
        ? { application: 'C:\\Jarn\\resources\\app.asar', resources: 'C:\\Jarn\\resources' }
        : { application, resources: '/Jarn.app/Resources' },
    },
    developmentPath: '/built/jarn-ax',
    reportError,
    workingFolder: () => '/code',
    exists,
    now: () => clock.now,
  })
  return { ...helper, files, exists, clock, reportError }
}

const inArchive = `${archive}/resources/jarn-ax`
const unpacked = `${archive}.unpacked/resources/jarn-ax`
const beside = '/Jarn.app/Resources/jarn-ax'

test.each([
  ['beside the archive', [beside, unpacked], {}, unpacked],
  ['never in the archive', [inArchive], { application: `${archive}/out` }, null],
  ['among the resources', [beside], {}, beside],
  [
    'as a Windows program',
    ['C:\\Jarn\\resources\\app.asar.unpacked\\resources\\jarn-ax-win.exe'],
    { system: 'win32' as const },
    'C:\\Jarn\\resources\\app.asar.unpacked\\resources\\jarn-ax-win.exe',
  ],
  [
    'where a developer built it',
    [beside, '/built/jarn-ax', '/code/resources/jarn-ax'],
    { packaged: false },
    '/built/jarn-ax',
  ],
  ['in the working folder', ['/code/resources/jarn-ax'], { packaged: false }, '/code/resources/jarn-ax'],
  ['nowhere but in the application once packaged', ['/built/jarn-ax', '/code/resources/jarn-ax'], {}, null],
])('the helper is found %s', (_case, files, options, path) => {
  const { axBinaryPath, exists } = setUp(files, options)
  expect(axBinaryPath()).toBe(path)
  const looks = exists.mock.calls.length
  expect(axBinaryPath()).toBe(path)
  expect(exists).toHaveBeenCalledTimes(looks)
})

test('rate-limits the search for a missing helper, and reports it once', () => {
  const { axBinaryPath, resetAxBinaryCache, files, exists, clock, reportError } = setUp([])
  expect([axBinaryPath(), axBinaryPath()]).toEqual([null, null])
  const looks = exists.mock.calls.length
  clock.now += MISS_TTL_MS
  expect(axBinaryPath()).toBeNull()
  expect(exists).toHaveBeenCalledTimes(2 * looks)
  files.push(beside)
  expect(axBinaryPath()).toBeNull()
  resetAxBinaryCache()
  expect(axBinaryPath()).toBe(beside)
  expect(warn).toHaveBeenCalledOnce()
  expect(warn.mock.calls[0]?.[0]).toContain(`Tried:\n    ${unpacked}\n    `)
  expect(reportError.mock.calls).toEqual([
    [
      'jarn-ax helper not found at any candidate path',
      { where: 'ax.binary_missing', data: { candidates: 5, packaged: true, arch: process.arch } },
    ],
  ])
})

test('expects no helper on other systems', () => {
  const { axBinaryPath, exists, reportError } = setUp([beside], { system: 'linux' })
  expect(axBinaryPath()).toBeNull()
  expect([exists, reportError, warn].map(({ mock }) => mock.calls.length)).toEqual([0, 0, 0])
})
