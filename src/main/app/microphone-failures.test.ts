/*
 * Sends microphone errors from a page's client over a message link to the main-process handler,
 * and checks how each is classified, reported and answered. The fake permission services derive
 * their cards from one status string, so the status and the system together choose the branch.
 * Reports and notices are mocked, and their calls are compared in full.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { SystemName } from '../../platform/operating-system.ts'
import { createIpcClient } from '../../preload/client.ts'
import { createJarn } from '../../preload/jarn.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { reportError } from '../logging/error-reports.ts'
import { postIslandNotice } from '../surfaces/island-notices.ts'
import { registerMicrophoneFailures } from './microphone-failures.ts'

vi.mock('../logging/error-reports.ts', () => ({ reportError: vi.fn() }))
vi.mock('../surfaces/island-notices.ts', () => ({ postIslandNotice: vi.fn() }))

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.clearAllMocks()
})

function connect(system: SystemName, osStatus: string) {
  const { messages, connectPage } = createMessageLink()
  // Returns whether a card was shown, which the handler passes on as `surfaced`. This one applies
  // only when granted, and the permission card in every other status.
  const surfaceMicStaleGrantCard = vi.fn(() => osStatus === 'granted')
  registerMicrophoneFailures({
    platform: { application: { packaged: true }, messages, os: { name: system } } as never,
    permissions: {
      micStatusToken: () => osStatus as never,
      surfaceMicPermissionCard: () => osStatus !== 'granted',
      surfaceMicStaleGrantCard,
    },
  })
  return { jarn: createJarn(createIpcClient(connectPage().endpoint), 'darwin'), surfaceMicStaleGrantCard }
}

// The columns are system, status, the code sent, then the expected report location, error name and
// `surfaced`. A name may have at most 64 letters and nothing else, so "Error 5", 65 letters and an
// object are all reported as "unknown".
it.each<[SystemName, string, unknown, string, string, boolean]>([
  ['win32', 'granted', 'NotReadableError', 'mic.capture_failed_device_win32', 'NotReadableError', false],
  ['darwin', 'granted', 'NotAllowedError', 'mic.capture_failed_despite_grant', 'NotAllowedError', true],
  ['darwin', 'denied', '', 'mic.capture_failed', '', true],
  ['win32', 'denied', 'Error 5', 'mic.capture_failed', 'unknown', true],
  ['darwin', 'denied', 'x'.repeat(65), 'mic.capture_failed', 'unknown', true],
  ['darwin', 'denied', { name: 'Error' }, 'mic.capture_failed', 'unknown', true],
])(
  'on %s with the microphone %s, classifies %s',
  async (system, osStatus, code, where, errName, surfaced) => {
    const { jarn } = connect(system, osStatus)
    // The cast lets a value that is not a string through, since the handler must check what a page
    // sends at run time.
    expect(await jarn.reportMicFailure(code as string)).toEqual({ ok: true, surfaced })
    expect(vi.mocked(reportError).mock.calls).toEqual([
      [expect.any(String), { where, data: { osStatus, errName, packaged: true } }],
    ])
  },
)

it.each(['darwin', 'win32'] as const)(
  'on %s without any microphone, says so once for a press and offers no restart',
  async (system) => {
    const { jarn, surfaceMicStaleGrantCard } = connect(system, 'granted')
    // Both failures are answered as surfaced, but the second comes within 5000 ms of the first and
    // posts no further notice.
    for (const name of ['NotFoundError', 'NotFoundError'])
      expect(await jarn.reportMicFailure(name)).toEqual({ ok: true, surfaced: true })
    expect(surfaceMicStaleGrantCard).not.toHaveBeenCalled()
    expect(vi.mocked(postIslandNotice).mock.calls).toEqual([
      ['No microphone found. Connect one and try again.'],
    ])
  },
)
