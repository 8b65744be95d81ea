import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { SystemName } from '../../platform/operating-system.ts'
import { createIpcClient } from '../../preload/client.ts'
import { createJarn } from '../../preload/jarn.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { reportError } from '../logging/error-reports.ts'
import { registerMicrophoneFailures } from './microphone-failures.ts'

vi.mock('../logging/error-reports.ts', () => ({ reportError: vi.fn() }))

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.clearAllMocks()
})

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
    const { messages, connectPage } = createMessageLink()
    const jarn = createJarn(createIpcClient(connectPage().endpoint), 'darwin')
    registerMicrophoneFailures({
      platform: { application: { packaged: true }, messages, os: { name: system } } as never,
      permissions: {
        micStatusToken: () => osStatus as never,
        surfaceMicPermissionCard: () => osStatus !== 'granted',
        surfaceMicStaleGrantCard: () => osStatus === 'granted',
      },
    })
    expect(await jarn.reportMicFailure(code as string)).toEqual({ ok: true, surfaced })
    expect(vi.mocked(reportError).mock.calls).toEqual([
      [expect.any(String), { where, data: { osStatus, errName, packaged: true } }],
    ])
  },
)
