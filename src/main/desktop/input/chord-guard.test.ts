/*
 * Tests the guard with the key tables of both systems and with a deliberately wrong one. Console
 * output is captured because the self-check's log line and the refusals are part of what is
 * expected.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { normalizeCombo } from '../../../shared/desktop/keys.ts'
import { createChordGuard } from './chord-guard.ts'

const log = vi.spyOn(console, 'log').mockImplementation(() => {})
const error = vi.spyOn(console, 'error').mockImplementation(() => {})
beforeEach(() => void vi.clearAllMocks())

const BLOCKED = { ok: false, error: 'combo-blocked' }
const chord = (combo: string) => normalizeCombo(combo)!

test('allows chords after checking once what they resolve to', () => {
  const onMac = createChordGuard('darwin')
  // Two chords but one log line below, as the self-check runs on the first call and its verdict is
  // kept.
  expect([onMac(chord('cmd+l')), onMac(chord('escape'))]).toEqual([undefined, undefined])
  expect(log.mock.calls).toEqual([
    [
      '[jarn-desktop] chord safety (darwin): cmd+l→command+l cmd+t→command+t cmd+w→command+w cmd+q→command+q cmd+shift+t→command+shift+t',
    ],
  ])
})

test('never allows the Windows key', () => {
  const onWindows = createChordGuard('win32')
  // Passes because cmd stands for control on Windows.
  expect(onWindows(chord('cmd+l'))).toBeUndefined()
  expect(onWindows(chord('shift+win'))).toEqual(BLOCKED)
  expect(error.mock.calls).toEqual([
    [expect.stringContaining('REFUSED a chord that resolved to the Windows key (win)')],
  ])
  expect(createChordGuard('darwin')(chord('cmd+d'))).toBeUndefined()
})

test('presses nothing at all once a modifier turns out to be the Windows key', () => {
  const wrong = { cmd: 'command', ctrl: 'control', alt: 'alt', shift: 'shift' }
  const guard = createChordGuard('win32', wrong)
  // Escape has no modifier, yet it is blocked, since the failed self-check disables every chord.
  // The message names cmd+shift+t, the last failing sample, and appears once for two calls.
  expect([guard(chord('escape')), guard(chord('escape'))]).toEqual([BLOCKED, BLOCKED])
  expect(error.mock.calls).toEqual([
    [
      expect.stringMatching(
        /CHORD SAFETY FAILURE: "cmd\+shift\+t" resolves .* Resolutions: cmd\+l→command\+l /,
      ),
    ],
  ])
})
