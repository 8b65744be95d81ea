/*
 * Runs the login item through series of launches against a fake system registration, to check who
 * wins when the user's preference and the system disagree. Each call of `launch` stands for one
 * start of the app with its own registration, while the settings store is shared within a test, so
 * a choice made in one launch carries over to the next. What a launch wrote to the system and what
 * it reported as an error are the main evidence.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { LoginItemSettings } from '../../platform/login-item.ts'
import type { SystemName } from '../../platform/operating-system.ts'
import { reportError } from '../logging/error-reports.ts'
import { createKeyValueStores, type KeyValueStore } from '../storage/key-value-store.ts'
import { createLoginItem } from './login-item.ts'

vi.mock('../logging/error-reports.ts', () => ({ reportError: vi.fn() }))

let settings: KeyValueStore
beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  settings = createKeyValueStores(mkdtempSync(join(tmpdir(), 'jarn-login-'))).open('jarn-desktop')
})
afterEach(() => {
  vi.restoreAllMocks()
  // The module mock of `reportError` outlives each test, so its calls are cleared or they would
  // count in the next one.
  vi.clearAllMocks()
})

const INSTALLED = '/Applications/Jarn.app/Contents/MacOS/Jarn'

interface Given {
  system?: SystemName
  packaged?: boolean
  executable?: string
  /** The system's registration; undefined when it does not answer. */
  registered?: boolean
  previous?: string
  status?: string
  /**
   * Replaces the system's reaction to a write; it may throw, do nothing or change the
   * registration.
   */
  write?: (on: boolean, registration: LoginItemSettings) => void
}

function launch(given: Given = {}) {
  const { system = 'darwin', packaged = true, executable = INSTALLED, previous = '1.4.0' } = given
  const registration: LoginItemSettings = {
    openAtLogin: given.registered ?? false,
    wasOpenedAtLogin: false,
    ...(given.status && { status: given.status }),
  }
  const write = vi.fn((on: boolean) => {
    if (given.write) given.write(on, registration)
    else registration.openAtLogin = on
  })
  const read = vi.fn(() => {
    // An explicit `registered: undefined` makes the read throw, whereas leaving the key out means
    // "not registered".
    if ('registered' in given && given.registered === undefined) throw new Error('no answer')
    return { ...registration }
  })
  const item = createLoginItem({
    settings,
    platform: {
      application: { packaged, version: '1.4.0', paths: { executable } } as never,
      loginItem: { read, write },
      os: { name: system } as never,
    },
    lastRunVersion: () => previous,
  })
  item.initLoginItem()
  return { item, write, read, registration }
}

it('registers Jarn at its first launch, and then follows whoever changed it last', () => {
  // Nothing is stored yet, so the default of true is applied and marked as adopted. The launches
  // below start from that.
  const first = launch({ previous: '' })
  expect(first.write.mock.calls).toEqual([[true]])

  // The user switched it off in the system's settings, and on again.
  expect(launch({ registered: false }).write).not.toHaveBeenCalled()
  expect(launch({ registered: false }).item.getOpenAtLogin()).toBe(false)
  expect(launch({ registered: true }).item.getOpenAtLogin()).toBe(true)

  // The last version was 1.3.9 and 1.4.0 runs now, so a missing registration is put down to the
  // update and written again. With equal versions, the same mismatch counts as the user's
  // decision.
  const updated = launch({ registered: false, previous: '1.3.9' })
  expect(updated.write.mock.calls).toEqual([[true]])
  // A system that does not answer must not be taken for one that says "off": the preference stays
  // true and nothing is written.
  const silent = launch({ registered: undefined, previous: '1.3.9' })
  expect([silent.item.getOpenAtLogin(), silent.write.mock.calls]).toEqual([true, []])
  expect(reportError).not.toHaveBeenCalled()
})

it('stays disabled across an update', () => {
  launch()
  const [, row] = launch({ registered: true }).item.loginItemRow(() => {})
  if (row?.kind !== 'checkbox') throw new Error('no switch')
  row.click(false)
  // The stored wish is false and the system agrees, so the version change has nothing to restore.
  expect(launch({ registered: false, previous: '1.3.9' }).write).not.toHaveBeenCalled()
})

it.each([
  ['a start from the sources', { packaged: false }],
  ['a copy on a disk image', { executable: '/Volumes/Jarn/Jarn.app/Contents/MacOS/Jarn' }],
])('does not register in %s, and keeps the user’s choice for the installed Jarn', (_, copy) => {
  // Such a copy returns before it reads the system and before it marks the default as adopted.
  const { item, read, write } = launch(copy)
  expect(item.getOpenAtLogin()).toBe(true)
  expect(read).not.toHaveBeenCalled()
  item.setOpenAtLogin(false)
  expect(write).not.toHaveBeenCalled()
  // Because the default was not adopted yet, this launch applies the stored false instead of true.
  const installed = launch({ previous: '' })
  expect([installed.item.getOpenAtLogin(), installed.write.mock.calls]).toEqual([false, [[false]]])
})

it.each([
  [
    'refuses',
    () => {
      throw new Error('refused')
    },
    { where: 'login_item.apply' },
  ],
  ['forgets', () => {}, { where: 'login_item.apply' }],
  [
    'waits for the user',
    (_on: boolean, registration: LoginItemSettings) => {
      registration.status = 'requires-approval'
    },
    { where: 'login_item.requires_approval', level: 'warning' },
  ],
])('reports a registration that the system %s', (_, write, report) => {
  // The preference stays true even when the registration fails, and exactly one report is sent for
  // each cause.
  expect(launch({ write }).item.getOpenAtLogin()).toBe(true)
  expect(vi.mocked(reportError).mock.calls).toEqual([[expect.anything(), expect.objectContaining(report)]])
})

it('has a switch only in a build that can be started at login', () => {
  const isOffered = ({ item }: ReturnType<typeof launch>) => [
    item.available(),
    item.loginItemRow(() => {}).length > 0,
  ]
  expect(isOffered(launch({}))).toEqual([true, true])
  expect(isOffered(launch({ packaged: false }))).toEqual([false, false])
})

it('has no switch where there is no login item', () => {
  const { item, read } = launch({ system: 'linux' })
  expect([item.getOpenAtLogin(), item.loginItemRow(() => {})]).toEqual([false, []])
  expect(item.describeLoginItem()).toBe('login item n/a (linux)')
  expect(read).not.toHaveBeenCalled()
  // Without login items, start-up returns before it stores any preference.
  expect(settings.has('openAtLogin')).toBe(false)
})
