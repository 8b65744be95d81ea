/*
 * Runs the microphone check against fake COM objects, whose methods sit at the table positions
 * that the code under test calls. Each case describes microphones by the process ids and states of
 * their sessions, and the object tree is built from that: device list, device, session manager,
 * session list, session. Besides the answer, the test expects no unbalanced references at the end.
 */
import koffi from 'koffi'
import { afterAll, expect, test } from 'vitest'
import { createComObjects } from '../system/com-object.testing.ts'
import { createMicrophoneUse } from './microphone-use.ts'

const HELPER = 'C:\\Program Files\\Jarn\\resources\\jarn-ax.exe'
const [IDLE, ACTIVE, EXPIRED] = [0, 1, 2]
const DEVICES = ['bcde0395-e52f-467c-8e3d-c4579291692e', 'a95664d2-9614-4f35-a746-de8db63617e6']
const SESSION_MANAGER = '77aa99a0-1bd6-484f-8bc7-2c654c9a9b6f'
const OWNED_SESSION = 'bfb7ff88-7239-4fc9-8fa2-07c950be9c6d'
/**
 * As signed 32-bit numbers, COM results that mean failure are negative.
 */
const NO_INTERFACE = -2147467262
const GONE = -2004287484

const objects = createComObjects()
afterAll(objects.free)

/**
 * Position 3 writes the length and position 4 hands out an item. The type differs because the list
 * of devices counts in uint32_t and the list of sessions in int.
 */
const listOf = (parts: bigint[], type: string) =>
  objects.create({
    3: [['void *'], (length) => koffi.encode(length, type, parts.length)],
    4: [[type, 'void *'], (at, found) => objects.give(parts[at]!, found)],
  })

/** Gives the object only for the id of this interface. */
const giveAs = (id: string, object: bigint) => (wanted: bigint, found: bigint) => {
  // The first three groups of an interface id lie in memory with their lowest byte first, so
  // 77aa99a0 is stored as a0 99 aa 77. They are reversed before the comparison; the last two
  // groups are stored as they are written.
  const bytes = Buffer.from(koffi.decode(wanted, 'uint8_t', 16) as number[])
  const parts = [
    bytes.subarray(0, 4).reverse(),
    bytes.subarray(4, 6).reverse(),
    bytes.subarray(6, 8).reverse(),
  ]
  const text = [...parts, bytes.subarray(8, 10), bytes.subarray(10)].map((part) => part.toString('hex'))
  if (text.join('-') !== id) return NO_INTERFACE
  return objects.give(object, found)
}

/** A microphone with the sessions of these processes. One that was unplugged has none. */
function microphone(sessions: [pid: number, state: number][] | 'unplugged'): bigint {
  // The device is still in the list, but activating it fails.
  if (sessions === 'unplugged')
    return objects.create({ 3: [['void *', 'uint32_t', 'void *', 'void *'], () => GONE] })
  const list = listOf(
    sessions.map(([pid, state]) => {
      // The process id is on an object of its own, which the session gives out only when asked for
      // the right interface.
      const owned = objects.create({ 14: [['void *'], (to) => koffi.encode(to, 'uint32_t', pid)] })
      return objects.create({
        0: [['void *', 'void *'], giveAs(OWNED_SESSION, owned)],
        3: [['void *'], (to) => koffi.encode(to, 'int', state)],
      })
    }),
    'int',
  )
  const manager = objects.create({ 5: [['void *'], (found) => objects.give(list, found)] })
  const give = giveAs(SESSION_MANAGER, manager)
  return objects.create({
    3: [['void *', 'uint32_t', 'void *', 'void *'], (id, _context, _options, found) => give(id, found)],
  })
}

// The columns are the name, the microphones, whether a microphone is in use, and the processes
// expected as recorders. Process 71 runs the helper, so it counts for the use but not as a
// recorder.
test.each<[string, Parameters<typeof microphone>[0][], boolean, number[]]>([
  [
    'nobody',
    [
      [
        [80, EXPIRED],
        [81, IDLE],
      ],
      [],
    ],
    false,
    [],
  ],
  ['only Jarn', [[[71, ACTIVE]]], true, []],
  ['another program, after a microphone was unplugged', ['unplugged', [[80, ACTIVE]]], true, [80]],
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
  // Process 90 is active on the speakers, so it would turn up among the recorders if the code
  // asked for the wrong devices.
  const speakers = listOf([microphone([[90, ACTIVE]])], 'uint32_t')
  const devices = objects.create({
    // The speakers have sessions too.
    3: [
      ['int', 'uint32_t', 'void *'],
      (flow, states, found) => objects.give(flow === 1 && states === 1 ? list : speakers, found),
    ],
  })
  const com = {
    // Other ids get no enumerator, and the answer would then be that no device is in use.
    create: (...ids: string[]) => (ids.join() === DEVICES.join() ? objects.taken(devices) : undefined),
  }
  const use = await createMicrophoneUse(com, (pid) => (pid === 71 ? HELPER : 'C:\\calls.exe'), HELPER)()
  expect(use).toEqual({ device, recorders: others.map((pid) => ({ pid, ancestors: [] })) })
  expect(objects.unbalanced()).toBe(0)
})
