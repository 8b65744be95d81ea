/*
 * Checks what the running Jarn does when it is opened again: the notice it gives, how it finds its
 * own place on the disk, and which windows it shows. The notice and the place are tested as plain
 * functions over tables of cases. The handlers run with a fake character window and mocks, while
 * their notices are read back through the real island notices.
 */
import { posix, win32 } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeWindow } from '../lifecycle/application.testing.ts'
import { startIslandNotices } from '../surfaces/island-notices.ts'
import {
  createReopenHandler,
  createSecondLaunchHandler,
  instanceIdentity,
  secondLaunchNotice,
} from './second-launch.ts'

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

/**
 * Each system brings its own path rules, so the Windows cases also work on a Mac and the other way
 * round.
 */
const mac = { name: 'darwin', path: posix } as const
const windows = { name: 'win32', path: win32 } as const
const self = { bundle: '/Applications/Jarn.app', version: '1.4.0' }
/**
 * The version comes with its leading words, as in " version 1.3.9", and is empty when both copies
 * have the same one.
 */
const another = (version: string) =>
  `Another copy of Jarn${version} in the Downloads folder tried to open. This one, version 1.4.0 in the Applications folder, keeps running. Quit it to use the other.`

// A string has to match the whole notice, a pattern only a part. Capital letters and a slash at
// the end don't make a copy a different one, and a copy that doesn't give its place is treated as
// the same.
it.each([
  ['the same copy', self, mac, 'Jarn is already running (version 1.4.0).'],
  ['the same copy in other letters', { ...self, bundle: '/applications/jarn.app/' }, mac, /already running/],
  ['a copy that says nothing', undefined, mac, /already running/],
  ['a copy without a place', { bundle: '', version: '2' }, mac, /already running/],
  ['a copy elsewhere', { bundle: '/Users/ada/Downloads/Jarn.app', version: '1.4.0' }, mac, another('')],
  [
    'an older copy',
    { bundle: '/Users/ada/Downloads/Jarn.app', version: '1.3.9' },
    mac,
    another(' version 1.3.9'),
  ],
  [
    'a copy that was never moved',
    { bundle: '/Volumes/Jarn/Jarn.app', version: '2' },
    mac,
    /in another disk tried/,
  ],
  ['the same copy on Windows', self, windows, ''],
])('returns the notice for %s', (_, other, system, expected) => {
  const line = secondLaunchNotice(self, other, system)
  if (typeof expected === 'string') expect(line).toBe(expected)
  else expect(line).toMatch(expected)
})

// On a Mac the place is the .app folder around the executable; without one, and on Windows, it is
// the folder that holds the executable.
it.each([
  ['/Applications/Jarn.app/Contents/MacOS/Jarn', mac, '/Applications/Jarn.app'],
  ['/opt/node/bin/node', mac, '/opt/node/bin'],
  ['C:\\Programs\\Jarn\\Jarn.exe', windows, 'C:\\Programs\\Jarn'],
])('finds its install location by %s', (executable, system, bundle) => {
  expect(instanceIdentity('1', executable, system).bundle).toBe(bundle)
})

function setUp() {
  const notices = startIslandNotices(() => null)
  // Takes what may be waiting already, so that a test sees only the notices that it causes.
  notices.take(0)
  const character = fakeWindow()
  const deps = {
    os: mac,
    self,
    showIsland: vi.fn(() => {
      // Fails on purpose: the character and the setup still have to appear when the island can't.
      throw new Error('no island')
    }),
    liveCharacter: () => character.window,
    resumeOnboarding: vi.fn(async () => {}),
    handleDeeplink: vi.fn(),
  }
  return { ...deps, notices, character, launch: createSecondLaunchHandler(deps) }
}

it('shows the available windows on a second launch, even without an island', () => {
  const { launch, notices, character, resumeOnboarding, handleDeeplink } = setUp()
  launch(['/Applications/Jarn.app/Contents/MacOS/Jarn'], self)
  expect(notices.take(0)).toEqual(['Jarn is already running (version 1.4.0).'])
  expect(character.window.isVisible()).toBe(true)
  expect(character.window.focus).toHaveBeenCalled()
  expect(resumeOnboarding).toHaveBeenCalledOnce()
  expect(handleDeeplink).not.toHaveBeenCalled()
})

it('only follows the link when a second launch carries one', () => {
  const { launch, notices, character, showIsland, resumeOnboarding, handleDeeplink } = setUp()
  // The link stands after other arguments, so the handler has to look for it and can't rely on its
  // position.
  launch(['Jarn.exe', '--flag', 'jarn://oauth/callback?code=1'], self)
  expect(handleDeeplink.mock.calls).toEqual([['jarn://oauth/callback?code=1']])
  expect(notices.take(0)).toEqual([])
  expect(character.window.isVisible()).toBe(false)
  for (const call of [showIsland, resumeOnboarding]) expect(call).not.toHaveBeenCalled()
})

it('shows the windows, and no notice, when the user opens the running application again', () => {
  const { notices, character, resumeOnboarding, ...deps } = setUp()
  // Called without arguments, since no second copy is involved that a notice could describe.
  createReopenHandler({ ...deps, resumeOnboarding })()
  expect(character.window.isVisible()).toBe(true)
  expect(resumeOnboarding).toHaveBeenCalledOnce()
  expect(notices.take(0)).toEqual([])
})
