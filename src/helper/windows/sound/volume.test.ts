/*
 * Runs the volume commands against fake COM objects that keep the level and the mute in `state`.
 * The enumerator gives the device and the device gives the volume object, as the commands expect.
 */
import koffi from 'koffi'
import { afterAll, expect, test } from 'vitest'
import type { Asked } from '../../program/commands/command.ts'
import { createComObjects } from '../system/com-object.testing.ts'
import { createVolumeCommands } from './volume.ts'

const objects = createComObjects()
afterAll(objects.free)

test('reads and changes the volume of the output, and releases the device', async () => {
  const state = { volume: 0.5, muted: 0 }
  const volume = objects.create({
    7: [['float', 'void *'], (level) => (state.volume = level)],
    9: [['void *'], (level) => koffi.encode(level, 'float', state.volume)],
    14: [['int', 'void *'], (muted) => (state.muted = muted)],
    15: [['void *'], (muted) => koffi.encode(muted, 'int', state.muted)],
  })
  // Only the last argument matters here: the pointer that receives the object.
  const device = objects.create({
    3: [['void *', 'uint32_t', 'void *', 'void *'], (...[, , , found]) => objects.give(volume, found)],
  })
  const devices = objects.create({
    4: [['int', 'int', 'void *'], (...[, , found]) => objects.give(device, found)],
  })
  const commands = createVolumeCommands({ create: () => objects.taken(devices) })
  const ask = (word: keyof typeof commands, ...args: string[]) => commands[word]({ args } as unknown as Asked)

  expect(ask('audiovol')).toEqual({ ok: true, volume: 0.5 })
  // 1.4 is limited to 1 before it is set, and the reply is what the fake device then holds.
  expect(ask('audiovol', '1.4')).toEqual({ ok: true, volume: 1 })
  expect(ask('audiomute', '1')).toEqual({ ok: true, muted: true })
  // By now three commands have each opened the objects anew.
  expect(objects.unbalanced()).toBe(0)
})

test('is unavailable without an output', () => {
  const commands = createVolumeCommands({ create: () => undefined })
  // The command throws directly instead of returning a promise, so the call is wrapped in a
  // function.
  expect(() => commands.audiovol({ args: [] } as unknown as Asked)).toThrow('unavailable')
})
