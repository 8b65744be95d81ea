import { chmodSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { ledgerIn } from '../processes/processes.testing.ts'
import { createProcessSets } from '../processes/task-processes.ts'
import { createAgentTerminals } from './agent-terminals.ts'

/** Ends when its terminal does not say where the cursor is. Then it repeats its prompt and each line typed. */
const AGENT = `#!${process.execPath}
const read = () => new Promise((done) => process.stdin.once('data', (data) => done(String(data))))
process.stdin.setRawMode(true)
process.stdout.write('at \\x1b[6n')
read().then(async (answer) => {
  if (!/^\\x1b\\[1;4R/.test(answer)) process.exit(9)
  const size = () => process.stdout.columns + ' columns'
  process.stdout.write('\\r\\n' + JSON.stringify(process.argv.slice(2)) + ' in ' + process.cwd() + '\\r\\n')
  process.on('SIGWINCH', () => process.stdout.write(size() + '\\r\\n'))
  for (;;) {
    const typed = await read()
    if (typed.startsWith('exit')) process.exit(Number(typed.slice(4)))
    process.stdout.write('\\x1b[31myou typed ' + typed + '\\x1b[0m\\r\\n')
  }
})
`

function startAgent(goal: string, provider: 'claude' | 'codex' = 'claude') {
  const home = tempFolder()
  const [bin, project] = [join(home, '.local/bin'), join(home, 'shop')]
  mkdirSync(bin, { recursive: true })
  mkdirSync(project)
  writeFileSync(join(bin, 'claude'), AGENT)
  chmodSync(join(bin, 'claude'), 0o755)
  const os = { name: 'darwin', homeFolder: home } as const
  const toolchain = {
    primeLoginPath: async () => {},
    toolchainPathEntries: () => [],
    backgroundEnvironment: () => ({}),
    resolveExecutable: (name: string) => name,
  }
  const terminals = createAgentTerminals({
    os,
    env: { PATH: 'relative/bin', DEPLOY_TOKEN: 'hunter22', JARN_MODEL_KEY: 'k' },
    toolchain,
    createProcesses: createProcessSets({
      os: os as never,
      toolchain,
      policy: { classifyCommand: () => ({ verdict: 'refuse', reason: 'never asked', command: '' }) },
      ledger: ledgerIn(home),
      sshDestination: () => undefined,
    }),
    folder: join(home, 'tasks'),
    redact: (text) => text,
  })
  const task = {
    id: 'task-1',
    kind: 'agent-task',
    provider,
    projectPath: project,
    goal,
    status: 'running',
    steps: [],
  } as unknown as BackgroundTask
  const durable: string[] = []
  terminals.startCliTask(task, {
    changed: (isDurable) => void (isDurable && durable.push(task.status)),
    cancel: () => void terminals.close(task.id),
  })
  const control = (action: string, input: object = {}) =>
    terminals.controlCliTask(task, action, { resourceId: task.resources?.[0]?.id, ...input })
  return { task, terminals, control, durable, project }
}

it('lets the user work with an agent in its terminal, and takes its exit code as the result', async () => {
  const { task, control, durable, project } = startAgent('--help me ')
  await soon(() => task.resources?.[0]?.output).toContain(`["--","--help me "] in ${project}`)
  const first = (await control('process-read')) as { output: string; offset: number }
  expect(first).toMatchObject({ status: 'running', exitCode: null, truncated: false })
  await control('process-resize', { cols: 44, rows: 20 })
  await soon(() => task.resources?.[0]?.output).toContain('44 columns')
  await control('process-input', { text: 'hello' })
  await soon(
    async () => ((await control('process-read', { offset: first.offset })) as typeof first).output,
  ).toContain('\x1b[31myou typed hello')
  await expect(control('pause')).rejects.toThrow('This CLI works directly in the project.')
  await expect(control('process-read', { resourceId: 'other' })).rejects.toThrow('does not belong')

  await control('process-input', { text: 'exit2' })
  await soon(() => task.status).toBe('failed')
  expect(durable).toEqual(['failed'])
  expect(task).toMatchObject({
    summary: 'Claude Code exited with code 2. Review its terminal output.',
    steps: [{ label: 'Claude Code terminal', status: 'failed', exitCode: 2 }],
  })
  expect(await control('process-read')).toMatchObject({ status: 'stopped', exitCode: 2 })
  await expect(control('process-input', { text: 'x' })).rejects.toThrow('This terminal has ended.')
})

it('starts an agent without a request, takes a long paste, and ends it when the task is canceled', async () => {
  const { task, terminals, control } = startAgent('')
  await soon(() => task.resources?.[0]?.output).toContain('[] in ')
  await control('process-input', { text: 'x'.repeat(20_000) })
  await control('stop-resource')
  expect(terminals.close(task.id)).toMatchObject([
    { status: 'stopped', output: expect.stringContaining('[] in ') },
  ])
  expect(await control('process-read')).toMatchObject({ status: 'stopped' })
})

it('says how to install a missing agent, and reads the stored output after a restart', async () => {
  const { task, terminals, durable } = startAgent('Add a page', 'codex')
  await soon(() => durable).toEqual(['failed'])
  expect(task.error).toMatch(
    /^Codex is not installed where Jarn can find it\. .+ Then start this task again\.$/,
  )
  terminals.forget(task.id)
  task.resources = [
    { id: 'old', kind: 'process', title: '', status: 'stopped', output: 'one\ntwo', exitCode: 1 },
  ]
  const read = (offset: number) =>
    terminals.controlCliTask(task, 'process-read', { resourceId: 'old', offset })
  expect(await read(0)).toMatchObject({ output: 'one\r\ntwo', exitCode: 1, ended: true })
  expect(await read(7)).toMatchObject({ output: '', offset: 7 })
  expect(await terminals.controlCliTask(task, 'process-input', { text: 'x' })).toMatchObject({
    message: 'This terminal ended when Jarn stopped. Start a new terminal to continue.',
  })
})
