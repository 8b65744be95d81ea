/*
 * Checks that the privacy gate survives restarts and stays closed in doubt. The gate is state of
 * its module, so `launch` configures it again on the same folder to stand for a restart. The file
 * is read when the settings are first needed, not by the launch itself, which lets a test change
 * it in between.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  axControlAllowed,
  configurePrivacyGate,
  onPrivacyGateChange,
  readPrivacyGate,
  screenCaptureAllowed,
  setPrivacyGate,
} from './privacy-gate.ts'

let folder: string
let path: string
const notices: string[] = []
const launch = () => configurePrivacyGate({ folder, notice: (line) => notices.push(line) })

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-gate-'))
  path = join(folder, 'privacy-gate.json')
  notices.length = 0
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  launch()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

it('is open until the user closes it, and then stays closed', () => {
  expect(readPrivacyGate()).toEqual({ screenCapture: true, axControl: true })
  setPrivacyGate({ screenCapture: false })
  launch()
  expect([screenCaptureAllowed(), axControlAllowed()]).toEqual([false, true])
})

it('reads the second copy when the file is damaged', () => {
  setPrivacyGate({ screenCapture: false })
  // Damages only the main file. The copy still holds the closed setting, so nothing is lost and no
  // notice is due.
  writeFileSync(path, '{"screenCapture":')
  launch()
  expect(readPrivacyGate()).toEqual({ screenCapture: false, axControl: true })
  expect(notices).toEqual([])
})

it('emits a real change once to every listener', () => {
  const heard: unknown[] = []
  const stops = [
    onPrivacyGateChange((settings) => {
      // Neither this change nor the throw may affect what the second listener hears.
      Object.assign(settings, { axControl: true })
      throw new Error('a broken listener')
    }),
    onPrivacyGateChange((settings) => heard.push(settings)),
  ]
  // A value that is no boolean is ignored, and one that is already set is no change.
  setPrivacyGate({ screenCapture: 'off', axControl: null })
  setPrivacyGate({ screenCapture: true })
  expect(heard).toEqual([])
  setPrivacyGate({ axControl: false })
  expect(heard).toEqual([{ screenCapture: true, axControl: false }])
  expect(console.log).toHaveBeenCalledExactlyOnceWith(
    '[jarn-desktop] privacy gate → screenCapture=true axControl=false',
  )
  // The listeners belong to the module and would go on hearing the changes of later tests.
  for (const stop of stops) stop()
})

// One unusable value closes both settings: with axControl 'yes', the stored true for screenCapture
// does not count either.
it.each(['', '{}', '{"screenCapture":true,"axControl":"yes"}', 'null'])(
  'stays closed when what was stored can not be read: %j',
  (text) => {
    writeFileSync(path, text)
    expect(readPrivacyGate()).toEqual({ screenCapture: false, axControl: false })
    expect(screenCaptureAllowed()).toBe(false)
    expect(notices).toHaveLength(1)
    // Carries no usable value, so it must not open the gate for the next launch.
    setPrivacyGate({ screenCapture: undefined })
    launch()
    expect(screenCaptureAllowed()).toBe(false)
    setPrivacyGate({ screenCapture: true, axControl: true })
    launch()
    expect(readPrivacyGate()).toEqual({ screenCapture: true, axControl: true })
  },
)

it('tells the user that a change was not saved, and saves it as soon as it can', () => {
  vi.useFakeTimers()
  // Loads the open settings while there is no file; a first read after the next line would meet a
  // folder in its place.
  readPrivacyGate()
  mkdirSync(join(path, 'in the way'), { recursive: true })
  // The change counts in memory at once, although the folder keeps it from being saved.
  expect(setPrivacyGate({ screenCapture: false })).toEqual({ screenCapture: false, axControl: true })
  setPrivacyGate({ screenCapture: false })
  expect(notices).toHaveLength(1)
  expect(screenCaptureAllowed()).toBe(false)
  rmSync(path, { recursive: true })
  vi.advanceTimersByTime(60_000)
  // Makes the gate read the file again, so the values below prove that a retry wrote it.
  launch()
  expect(readPrivacyGate()).toEqual({ screenCapture: false, axControl: true })
})
