/*
 * Checks when input counts as typing or clicking after an ask, and how the time of the last press
 * is read from the helper.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { SystemName } from '../../../platform/operating-system.ts'
import type { UserIdleReading } from '../../../shared/ipc/registry.ts'
import { createPressIdle, isPressingSince } from './press-idle.ts'

afterEach(() => void vi.useRealTimers())

/**
 * Input of this very moment, from a source that also counts pointer moves, so the last press has
 * to decide.
 */
const MOVED: UserIdleReading = { source: 'os', idleMs: 0 }

// A press 1300 ms ago, with the ask 2000 ms ago, came 700 ms after the ask. That is within the
// 1000 ms that still belong to Jarn, so it doesn't count.
it.each<[string, UserIdleReading, number | undefined, number, boolean]>([
  ['moves the pointer', MOVED, 8000, 10_000, false],
  ['types, and then moves the pointer', MOVED, 1500, 10_000, true],
  ['has typed on right after the ask, and moves the pointer', MOVED, 1300, 2000, false],
  ['moves the pointer or types, which nothing tells apart', MOVED, undefined, 10_000, true],
  ['types, as the input tap tells', { source: 'tap', idleMs: 300 }, 8000, 10_000, true],
  ['does nothing', { source: 'os', idleMs: 5000 }, 100, 10_000, false],
])(
  'returns whether the user is typing or clicking: the user %s',
  async (_does, idle, pressed, askedAgo, is) => {
    vi.useFakeTimers({ now: 5_000_000 })
    expect(await isPressingSince(Date.now() - askedAgo, idle, async () => pressed)).toBe(is)
  },
)

it.each<[SystemName, string, number | undefined]>([
  ['darwin', '{"ok":true,"idleMs":420}', 420],
  ['darwin', '{"ok":false,"error":"unknown-command"}', undefined],
  ['darwin', '', undefined],
  ['win32', '{"ok":true,"idleMs":420}', undefined],
])('reads the time since the last press on %s from "%s"', async (name, stdout, expected) => {
  expect(await createPressIdle({ name }, async () => ({ stdout, stderr: '' }))()).toBe(expected)
})
