import koffi from 'koffi'
import { afterAll, expect, test } from 'vitest'
import { createComObjects } from '../system/com-object.testing.ts'
import { createMicrophoneUse } from './microphone-use.ts'

const HELPER = 'C:\\Program Files\\Jarn\\resources\\jarn-ax.exe'
const [ACTIVE, EXPIRED] = [1, 2]

const objects = createComObjects()
afterAll(objects.free)

const listOf = (parts: bigint[], type: string) =>
  objects.create({
    3: [['void *'], (length) => koffi.encode(length, type, parts.length)],
    4: [[type, 'void *'], (at, found) => objects.give(parts[at]!, found)],
  })

/** A microphone with the sessions of these processes. */
function microphone(sessions: [pid: number, state: number][]): bigint {
  const list = listOf(
    sessions.map(([pid, state]) => {
      const owned = objects.create({ 14: [['void *'], (to) => koffi.encode(to, 'uint32_t', pid)] })
      return objects.create({
        0: [['void *', 'void *'], (_id, found) => objects.give(owned, found)],
        3: [['void *'], (to) => koffi.encode(to, 'int', state)],
      })
    }),
    'int',
  )
  const manager = objects.create({ 5: [['void *'], (found) => objects.give(list, found)] })
  return objects.create({
    3: [['void *', 'uint32_t', 'void *', 'void *'], (...[, , , found]) => objects.give(manager, found)],
  })
}

test.each<[string, [number, number][][], boolean, number[]]>([
  ['nobody', [[[80, EXPIRED]], []], false, []],
  ['only Jarn', [[[71, ACTIVE]]], true, []],
  [
    'another program, with a second microphone',
    [
      [[71, ACTIVE]],
      [
        [80, ACTIVE],
        [81, EXPIRED],
      ],
    ],
    true,
    [80],
  ],
])('tells when %s records', async (_, microphones, device, others) => {
  const list = listOf(microphones.map(microphone), 'uint32_t')
  const devices = objects.create({
    3: [['int', 'uint32_t', 'void *'], (...[, , found]) => objects.give(list, found)],
  })
  const com = { create: () => objects.taken(devices) }
  const use = await createMicrophoneUse(com, (pid) => (pid === 71 ? HELPER : 'C:\\calls.exe'), HELPER)()
  expect(use).toEqual({ device, recorders: others.map((pid) => ({ pid, ancestors: [] })) })
  expect(objects.unbalanced()).toBe(0)
})
