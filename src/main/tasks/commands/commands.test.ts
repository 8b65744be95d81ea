/*
 * Checks the step runner with real processes, and the install task with a mocked step. `setUp`
 * joins a task record, the present abort controller and stub dependencies into one runner, and the
 * tests read the outcome from the promise and from the steps on the record. The commands need a
 * POSIX shell, since the stubs claim Linux and pass file and arguments on unchanged.
 */
import { spawn } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { taskRecord } from '../records/task.testing.ts'
import { createRedact } from '../redact.ts'
import { scratchFolder } from '../runtime/runtime.testing.ts'
import { asCommandTask, createCommandTasks } from './command-tasks.ts'
import { createStepRunner, type StepRunnerDeps } from './run-step.ts'

const redact = createRedact({})
let controller = new AbortController()
afterEach(() => {
  // An aborted signal stays aborted, so with the old controller a test after the cancel test would
  // reject at once.
  controller = new AbortController()
})

function setUp(more: Partial<StepRunnerDeps> = {}) {
  const task = taskRecord('t', { status: 'running', projectPath: scratchFolder() })
  const changes: boolean[] = []
  const run = createStepRunner({
    os: { name: 'linux', spawn: (file, args, options) => spawn(file, args, options ?? {}) },
    env: { ...process.env, GH_TOKEN: 'gh-secret' },
    childPath: (path) => path ?? '',
    resolveExecutable: (command) => command,
    resolveSpawn: (file, args) => ({ file, args }),
    killTree() {},
    task,
    signal: controller.signal,
    redact,
    // An omitted flag counts as durable, so only an explicit `false` is recorded as false.
    changed: (_task, durable) => void changes.push(durable !== false),
    ...more,
  })
  const shell = (script: string, timeoutMs?: number) => run('Check', 'sh', ['-c', script], timeoutMs)
  return { task, run, shell, changes }
}

it('runs a command as a step in the project, without the application’s own variables', async () => {
  const { task, shell } = setUp()
  // The result is stdout alone: the folder, then "1" from `CI` followed by nothing, as `sh` gets
  // no `GH_TOKEN`. The stderr line shows up only in the step's output.
  expect(await shell('pwd; echo "$CI$GH_TOKEN"; echo PASSWORD=hunter2 >&2')).toBe(`${task.projectPath}\n1\n`)
  expect(task).toMatchObject({ summary: 'Check', steps: [{ status: 'completed', exitCode: 0 }] })
  expect(task.steps[0]!.command).toMatch(/^sh -c "pwd; echo/)
  expect(task.steps[0]!.output).toContain('PASSWORD=[redacted]')
})

// A null exit code means that a signal ended the shell. The limit of 100 ms prints as 0 seconds
// because the message rounds down.
it.each([
  ['echo bad; exit 3', undefined, /^Check failed \(exit 3\): bad\n$/, 3],
  ['exit 1', undefined, /^Check failed \(exit 1\): $/, 1],
  ['kill -9 $$', undefined, /^Check failed \(signal SIGKILL\): /, null],
  ['sleep 60 & wait', 100, /^Check timed out after 0 seconds\.$/, null],
  ['yes 0123456789012345678901234567890123456789', undefined, /^Check exceeded the output limit\.$/, null],
])('says how "%s" failed', async (script, timeoutMs, message, exitCode) => {
  const { task, shell } = setUp()
  await expect(shell(script, timeoutMs)).rejects.toThrow(message)
  expect(task.steps[0]).toMatchObject({ status: 'failed', exitCode })
})

it('ends a canceled command, and starts no other', async () => {
  const { task, shell } = setUp()
  const running = shell('sleep 60 & wait')
  // `runStep` runs up to its first `await` within the call, so the abort listener is already in
  // place here.
  controller.abort()
  await expect(running).rejects.toThrow('Canceled')
  expect(task.steps[0]!.status).toBe('canceled')
  // This rejects before a step is pushed, so the record keeps its single one.
  await expect(shell('true')).rejects.toThrow('Canceled')
  expect(task.steps).toHaveLength(1)
})

it('says which program is missing and how to get it', async () => {
  const { run } = setUp()
  await expect(run('Check', 'no-such-program-here', [])).rejects.toThrow(/"missing":"no-such-program-here"/)
})

it.each([
  ['install the dependencies of shop', true],
  ['Install all packages', true],
  ['install the packages of the bakery project', true],
  ['install the dependencies and run the tests', false],
  ['install Docker', false],
  ['install the dependencies without running their scripts', false],
])('needs no model to "%s": %s', (goal, isCommand) => {
  const projectPath = scratchFolder()
  // Without a "package.json" even a matching goal stays an agent task.
  const { kind } = asCommandTask({ kind: 'agent-task', goal, projectPath })
  expect(kind).toBe('agent-task')
  writeFileSync(join(projectPath, 'package.json'), '{}')
  expect(asCommandTask({ kind: 'agent-task', goal, projectPath }).kind !== 'agent-task').toBe(isCommand)
})

it('installs with the package manager of the project, and nothing in a blocked folder', async () => {
  const projectPath = scratchFolder()
  writeFileSync(join(projectPath, 'pnpm-lock.yaml'), '')
  // The key of the install task isn't exported, so its function is taken by position.
  const [install] = Object.values(
    createCommandTasks((path) => {
      if (path !== projectPath) throw new Error('Blocked.')
    }),
  )
  const runStep = vi.fn(async () => '')
  const task = taskRecord('t', { projectPath, projectName: 'shop' })
  expect(await install!(task, runStep)).toBe('Installed the dependencies of shop with pnpm.')
  expect(runStep).toHaveBeenCalledExactlyOnceWith(
    ...['Installing the dependencies', 'pnpm', ['install'], 20 * 60_000],
  )
  await expect(install!({ ...task, projectPath: '/private' }, runStep)).rejects.toThrow('Blocked.')
})
