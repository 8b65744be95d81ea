/*
 * Starts real programs such as bash, sleep and ssh through the process set of one task, and checks
 * what a caller gets back from it. setUp gives a test its own folder and set, and registers the
 * cleanup. Programs print and end in their own time, so results that depend on them are awaited
 * with soon or with a read that waits. The capture limit is tested on createProcessOutput alone,
 * because there it can be set to a small number.
 */
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { createProcessOutput } from './process-output.ts'
import { processesIn } from './processes.testing.ts'

function setUp() {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-processes-'))
  const processes = processesIn(folder)
  // Runs after a failed test too. The processes end first, since they work in the folder that is
  // then removed.
  onTestFinished(async () => {
    await processes.close()
    rmSync(folder, { recursive: true })
  })
  return { folder, processes }
}

const isAlive = (pid: number) => {
  // Signal 0 is not delivered; the call only checks that the pid exists, and throws when it does
  // not.
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

test('keeps the start and the end of 50 MB of output, and all of it in a file', async () => {
  const { processes } = setUp()
  const { id } = await processes.start('bash', [
    '-c',
    'echo first; yes 0123456789 | head -c 52428800; echo last; exit 3',
  ])
  await soon(() => processes.read(id, 1000)).toMatchObject({ status: 'stopped', exitCode: 3 })
  const shown = processes.bounded(id, 2000)
  // Each line of yes has 11 bytes, so 52,428,800 bytes are 4,766,254 whole lines and 6 bytes more.
  // That is why "last" follows directly on "012345".
  expect([shown.slice(0, 17), shown.slice(-16)]).toEqual(['first\n0123456789\n', '6789\n012345last\n'])
  expect(shown.length).toBeLessThanOrEqual(2000)
  const path = /complete output in (.+) \.\.\.\]/.exec(shown)![1]!
  // The output stays below the default capture limit of 64 Mi characters, so the file has every
  // byte, without a notice about the limit.
  expect(statSync(path).size).toBe(52_428_800 + 'first\nlast\n'.length)
})

test('saves only error lines and the end of an output above the capture limit', () => {
  const path = join(mkdtempSync(join(tmpdir(), 'jarn-processes-')), 'logs', 'one.log')
  const output = createProcessOutput(path, 10_000)
  output.append('a'.repeat(9999))
  // These 25 characters raise the total from 9999 to 10,024. A piece that crosses the limit is not
  // split: all of it is treated as coming after the limit, so "plain" is missing from the error
  // lines. With "bye" the last part has 28 characters.
  output.append('\nplain\nTypeError: broken\n')
  output.append('bye')
  output.end()
  expect(readFileSync(path, 'utf8').slice(9999)).toBe(
    '\n[Capture limit reached; from here only error lines are saved, and the last part of the output at the end.]\n' +
      'TypeError: broken\n\n[The last 28 characters of the output:]\n\nplain\nTypeError: broken\nbye',
  )
})

test('runs an interactive terminal: typing, its size, and output from a cursor', async () => {
  const { processes } = setUp()
  const { id } = await processes.start('bash', ['--norc', '-i'], { pty: true })
  processes.resize(id, 100, 40)
  processes.input(id, 'stty size; echo $((6 * 7))')
  expect(processes.sessions.pending(id)).toBe('stty size; echo $((6 * 7))')
  // The terminal echoes what is typed, but the echo holds no 42, so a match proves that the shell
  // ran the line. stty prints the rows before the columns.
  processes.input(id, '\r')
  await soon(() => processes.bounded(id)).toMatch(/40 100\r\n42\r\n/)
  const { offset } = processes.readOutput(id)
  // No await separates the two reads, so no output can arrive between them.
  expect(processes.readOutput(id, offset)).toEqual({ output: '', offset, truncated: false })
  for (const wrong of [-1, 0.5, offset + 1_000_000])
    expect(() => processes.readOutput(id, wrong)).toThrow('Invalid terminal output cursor.')
  for (const [cols, rows] of [
    [1, 30],
    [501, 30],
    [80, 0],
    [80, 301],
  ] as const)
    expect(() => processes.resize(id, cols, rows)).toThrow('Invalid terminal dimensions.')

  // The first 9000 characters stay pending. Another 9000 would make a line of 18,000, above the
  // limit of 16,000, and are refused before they reach the program. Ctrl-U (\x15) discards the
  // pending line, so the same length is accepted again.
  processes.input(id, 'x'.repeat(9000))
  expect(() => processes.input(id, 'x'.repeat(9000))).toThrow('This line is too long')
  processes.input(id, `\x15${'x'.repeat(9000)}`)
  expect(() => processes.input(id, '\0')).toThrow('Input is too large or invalid.')
})

test.each([
  ['a job of a terminal', ['-ic', 'sleep 1000 & echo "[$!]"; wait'], true],
  ['a server that its shell left behind', ['-c', 'sleep 1000 >/dev/null 2>&1 & echo "[$!]"'], false],
])('ends %s with the task', async (_case, args, pty) => {
  const { processes } = setUp()
  const { id } = await processes.start('bash', ['--norc', ...args], { pty })
  // Three digits or more skip a job number such as [1], which an interactive bash can print
  // itself. Until the pid appears this is NaN, which is not greater than 0.
  const printed = () => Number(/\[(\d{3,})\]/.exec(processes.bounded(id))?.[1])
  await soon(printed).toBeGreaterThan(0)
  // The shell has to be gone first, so that close() meets a stopped row whose server still runs.
  if (!pty) await soon(() => processes.read(id, 1000)).toMatchObject({ status: 'stopped', exitCode: 0 })
  expect(isAlive(printed())).toBe(true)
  await processes.close()
  await soon(() => isAlive(printed())).toBe(false)
  await expect(processes.start('true', [])).rejects.toThrow('This task has ended')
})

test.each([
  [['ssh -p 22 ada@bo', 'x\r'], 'ada@box'],
  [['cd /; TERM=xterm ssh -t box bash\r', 'exit\r'], 'box'],
  [['ssh box uptime\r'], undefined],
  [['ssh box'], undefined],
])('after the typed pieces %j, its shell may be connected to %s', async (pieces, destination) => {
  const { processes } = setUp()
  // sleep reads nothing, so the destination can only come from the typed text, not from a
  // connection.
  const { id } = await processes.start('sleep', ['1000'])
  for (const piece of pieces) processes.input(id, piece)
  expect(processes.sessions.typedRemote?.(id)).toBe(destination)
})

test('stops retained servers only when it is told to, and wakes those that wait for them', async () => {
  const { processes } = setUp()
  const { id } = await processes.start('sleep', ['1000'], { retain: true })
  const other = await processes.start('sleep', ['1000'])
  await processes.finish()
  expect(await processes.read(other.id)).toMatchObject({ status: 'stopped' })
  expect(processes.hasKeptRunning()).toBe(true)
  // Not awaited yet: this read is still waiting when stopAll runs, and must return then instead of
  // after 100 seconds.
  const read = processes.read(id, 100_000)
  // The count is 1 because finish() has already stopped the other one.
  expect(await processes.stopAll()).toBe(1)
  expect(await read).toMatchObject({ status: 'stopped' })
  expect(processes.hasKeptRunning()).toBe(false)
  await expect(processes.read('other')).rejects.toThrow('This process does not belong to this task.')
})

test('lets a command end that the user was asked for, also after its task', async () => {
  const { processes } = setUp()
  const { id } = await processes.start('bash', ['-c', 'sleep 0.3; echo published'], { ordered: true })
  expect(processes.hasKeptRunning()).toBe(true)
  await processes.finish()
  expect(await processes.read(id)).toMatchObject({
    exitCode: 0,
    output: expect.stringContaining('published'),
  })
})

test('keeps no task open for a command that has been silent for 20 minutes', async () => {
  // Silence is measured with performance.now(), so that clock has to move together with the
  // timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const { processes } = setUp()
  await processes.start('sleep', ['1000'], { ordered: true })
  await vi.advanceTimersByTimeAsync(19 * 60_000)
  expect(processes.hasKeptRunning()).toBe(true)
  // Now 21 minutes have passed, more than the 20 allowed. The program still runs; it only stops
  // counting as one that keeps the task open.
  await vi.advanceTimersByTimeAsync(2 * 60_000)
  expect(processes.hasKeptRunning()).toBe(false)
})

test('gives a command without input the end of a file, and says so to those that type', async () => {
  const { processes } = setUp()
  // The sleep keeps this program running after cat has met the end of its input. Otherwise the
  // input below would be refused because the process had stopped.
  const { id } = await processes.start('bash', ['-c', 'cat; sleep 1000'], { hasInput: false })
  await processes
    .start('cat', [], { hasInput: false })
    .then(({ id: reader }) =>
      soon(() => processes.read(reader, 1000)).toMatchObject({ status: 'stopped', exitCode: 0 }),
    )
  expect(() => processes.input(id, 'x')).toThrow('reads no input')
})

test('holds a command for the user until it is approved, and reports one that does not exist', async () => {
  const { processes } = setUp()
  await expect(processes.start('echo', ['publish'])).rejects.toThrow('needs the user')
  const { id } = await processes.start('echo', ['publish'], { approved: true })
  await soon(() => processes.read(id, 1000)).toMatchObject({ output: 'publish\n', exitCode: 0 })
  await expect(processes.start('no-such-program', [])).rejects.toThrow('ENOENT')
})

test('adds the cause to the output of a failed ssh session', async () => {
  const { processes } = setUp()
  // Names under .invalid never resolve, so ssh fails without reaching a machine, and BatchMode
  // keeps it from asking for a password.
  const { id } = await processes.start('ssh', ['-o', 'BatchMode=yes', 'box.invalid'])
  expect(processes.sessions.remote(id)).toBe('box.invalid')
  await soon(() => processes.read(id, 1000)).toMatchObject({
    output: expect.stringContaining('box.invalid did not answer within'),
  })
})
