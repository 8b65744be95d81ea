/*
 * Plays the life of the service against a fake platform, where a process is an event emitter that
 * records its environment. setUp takes the answers in the order in which processes will ask for
 * them, and returns the recorded processes, the mocks and functions that start and quit. The tests
 * then emit further messages or exits by hand and move the fake clock to let the restart delays
 * pass.
 */
import { EventEmitter } from 'node:events'
import { posix } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startOwnService } from './own-service.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Each process answers with the next of these messages, or ends at once for `undefined`. */
function setUp(...answers: (object | undefined)[]) {
  const processes: (EventEmitter & { environment: Record<string, string | undefined> })[] = []
  const cleanUps: (() => unknown)[] = []
  const showMessage = vi.fn(async () => 1)
  const openAddress = vi.fn(async (_address: string) => {})
  const platform = {
    os: {
      path: posix,
      openPath: vi.fn(async () => {}),
      openAddress,
      // Keeps the environment on the process, so that a test can compare the port and the key
      // across restarts.
      startScript(_name: string, environment: Record<string, string | undefined>) {
        const service = Object.assign(new EventEmitter(), {
          environment,
          stdout: null,
          stderr: null,
          postMessage() {},
          // Ends at once, with the null code of a process that was killed and did not exit by
          // itself.
          kill: () => service.emit('exit', null),
        })
        processes.push(service)
        const answer = answers.shift()
        // The answer waits for a microtask, because the listeners are attached only after
        // startScript has returned. Once the answers run out, shift gives undefined, so a further
        // process ends with code 1.
        queueMicrotask(() => (answer ? service.emit('message', answer) : service.emit('exit', 1)))
        return service
      },
    },
    dialogs: { showMessage },
  }
  const lifecycle = {
    keep: () => '/data/service',
    onCleanUp: (_phase: string, _area: string, cleanUp: () => unknown) => cleanUps.push(cleanUp),
  }
  return {
    processes,
    showMessage,
    openAddress,
    quit: () => cleanUps[0]!(),
    start: () => startOwnService({ platform, lifecycle }),
  }
}

it('restarts a service that has ended on the same port with the same key, until Jarn quits', async () => {
  // The first process reports 4000 and is ended by hand. The second starts after 1000 ms and
  // fails, which doubles the delay, so the third starts after 2000 ms more, well within the 10
  // seconds.
  const { processes, quit, start } = setUp({ port: 4000 }, undefined, { port: 4000 })
  const { url, publicKey } = await start()
  expect(url).toBe('http://127.0.0.1:4000')
  processes[0]!.emit('exit', 1)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(
    processes.map(({ environment }) => [environment.JARN_SERVICE_PORT, environment.JARN_SERVICE_KEY]),
  ).toEqual([
    ['0', publicKey],
    ['4000', publicKey],
    ['4000', publicKey],
  ])
  quit()
  // Longer than the longest delay of 60 seconds, so a restart after quitting would show up as a
  // fourth process.
  await vi.advanceTimersByTimeAsync(100_000)
  expect(processes).toHaveLength(3)
})

it.each([
  [
    'names a wrong setting',
    { failure: 'JARN_MODEL_URL must be an address.' },
    'JARN_MODEL_URL must be an address.',
  ],
  ['ends', undefined, 'The service ended with code 1.'],
])('tells the user why Jarn can’t start when the service %s', async (_, answer, reason) => {
  const { processes, showMessage, start } = setUp(answer)
  await expect(start()).rejects.toThrow(reason)
  expect(showMessage).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ detail: `${reason}\n\nIts settings are in /data/service/settings.txt.` }),
  )
  // The restart loop begins only after a first successful start, so no second process may follow.
  await vi.advanceTimersByTimeAsync(100_000)
  expect(processes).toHaveLength(1)
})

it('starts, and says that the account has to be created again, when the service has lost it', async () => {
  const { showMessage, start } = setUp({ port: 4000, hasLostAccounts: true })
  // A message that stays open must not hold up the start.
  showMessage.mockReturnValue(new Promise(() => {}))
  expect((await start()).url).toBe('http://127.0.0.1:4000')
  expect(showMessage).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ detail: expect.stringContaining('create the account again') }),
  )
})

it('opens the page that the service names, and never logs its address', async () => {
  const { processes, openAddress, start } = setUp({ port: 4000 })
  await start()
  const openPage = 'http://127.0.0.1:4000/reset-password?token=secret'
  // Only the first opening fails; the second shows that the service can still ask for pages, and
  // adds no warning.
  openAddress.mockRejectedValueOnce(new Error(`Failed to open ${openPage}`))
  for (let time = 0; time < 2; time++) processes[0]!.emit('message', { openPage })
  await vi.advanceTimersByTimeAsync(0)
  expect(openAddress.mock.calls).toEqual([[openPage], [openPage]])
  expect(console.warn).toHaveBeenCalledExactlyOnceWith(expect.not.stringContaining('secret'))
})
