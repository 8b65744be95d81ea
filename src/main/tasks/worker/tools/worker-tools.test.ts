/*
 * Exercises the worker's tools together, through the same run call that a worker makes. Each test
 * calls setUp for a fresh temporary project and gets the tools, a spy around the command runner,
 * and use, which calls a tool by name. By default the spy applies the real command policy and
 * starts real programs; a test that needs a certain failure or output overrides it for one call.
 * The tests therefore share no state and can run in any order.
 */
import { chmodSync, existsSync, mkdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { runTool } from '../../../../platform/run-tool.ts'
import { boundOutput } from '../../../desktop/toolchain/output/bound-output.ts'
import { bundledToolDirectories } from '../../../projects/files/search/ripgrep.ts'
import { blockedCommandError, CommandPolicyHold } from '../../../safety/commands/approval.ts'
import { createCommandPolicy } from '../../../safety/commands/policy.ts'
import { createApprovals } from '../../contract/approvals.ts'
import type { WorkerSetting } from '../../contract/worker-setting.ts'
import type { ToolCall } from '../../contract/worker-tool.ts'
import { remoteCommands } from '../../machines/remote-commands.ts'
import { withProjectManager } from './project-manager.ts'
import { createWorkerTools } from './worker-tools.ts'

/**
 * The bug is in the numbers: price(100) gives 100 * 1.2 = 120, while the test wants 119. The other
 * entries are there to be refused or explained: an engines range that the probed node can't meet,
 * an environment file with secrets, a protected name and a blocked folder.
 */
const PROJECT = {
  'src/price.js': 'export const price = (net) => net * 1.2\n',
  'src/price.test.js': `import { price } from './price.js'\nif (price(100) !== 119) throw new Error('price is ' + price(100))\n`,
  'package.json': '{"type":"module","scripts":{"test":"node src/price.test.js"},"engines":{"node":">=99"}}',
  '.env': 'PORT=3000\nDATABASE_URL=postgres://shop:hunter2hunter2@db/shop\nSIGNING=abcdefgh12345\n',
  'secrets.json': '{"price":1}',
  'Private/price.txt': 'price',
}

/** Tools that run real programs under the real command policy, as a task's processes do. */
function setUp(files: Record<string, string | Buffer> = PROJECT) {
  const root = tempFolder()
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  const os = { name: 'linux', homeFolder: tempFolder(), temporaryRoots: [] } as const
  // Nothing is created at this path. It only plays the user's folder that root mirrors, so that
  // paths given in its terms can be mapped to root.
  const sourcePath = '/home/ada/shop'
  const folder = tempFolder()
  const policy = createCommandPolicy({ os, env: {}, blockedFolders: () => [] })
  const context = { workspace: root }
  // Approved runs skip the policy, as the search with ripgrep needs. The others throw one error
  // when blocked and another when the policy would have to ask the user. A non-zero exit becomes
  // "Exit 1: …" with both streams, the form that the search and the failure notes look for. A
  // spy's once-only result replaces all of this for a single call.
  const run = vi.fn<WorkerSetting['run']>(async (command, args, { approved }) => {
    const decision = policy.classifyCommand(command, args, context)
    if (!approved && decision.blocked) throw blockedCommandError(decision)
    if (!approved && decision.verdict !== 'allow') throw new CommandPolicyHold(decision, 'key')
    const { code, stdout, stderr } = await runTool(command, args, { cwd: root })
    if (code !== 0) throw new Error(`Exit ${code}: ${stdout}${stderr}`)
    return stdout
  })
  const tools = createWorkerTools({
    os,
    env: {},
    policy,
    toolchain: {
      childPath: () => process.env.PATH ?? '',
      probeToolchain: async () => ({
        platform: 'linux',
        path: [],
        loginShell: true,
        tools: { node: { path: '/n', version: '20.1.0' } },
      }),
    },
    listAgentSessions: async () => '',
    bundledTools: bundledToolDirectories({ resources: '', application: '' }),
    blockedFolders: {
      within: () => ['Private'],
      // Knows the blocked folder only under sourcePath. A path in root is therefore refused only
      // because the tools also check its counterpart there.
      assertNotBlocked(path) {
        if (path.startsWith(`${sourcePath}/Private`)) throw new Error('That folder is blocked for Jarn.')
      },
    },
  })({
    taskId: 't',
    goal: '',
    root,
    sourcePath,
    folder,
    policy: context,
    run,
    machines: { note: '', ...remoteCommands([]) },
  })
  const beforeChange = vi.fn(async () => {})
  // The signal is never aborted, so errors take the normal way through the tools and get their
  // notes.
  const call: ToolCall = {
    signal: new AbortController().signal,
    approvals: createApprovals(),
    beforeChange,
    markRecorded() {},
    describeRun() {},
  }
  const use = (name: string, input: Record<string, unknown>) => tools[name]!.run(input, call)
  return { root, folder, sourcePath, tools, run, use, beforeChange }
}

it('finds a bug, mends it and sees the test pass', async () => {
  const { use, sourcePath, beforeChange } = setUp()
  await expect(use('run_command', { command: 'npm', args: ['test'] })).rejects.toThrow('price is 120')
  expect(await use('search', { pattern: '1.2', fixed: true })).toBe(
    'src/price.js:1:export const price = (net) => net * 1.2',
  )
  // Names the file by the user's own folder, which doesn't exist here. The read succeeds because
  // the path is mapped to the copy in root.
  expect(await use('read_file', { path: `${sourcePath}/src/price.js` })).toContain('net * 1.2')
  const edits = [{ old: 'net * 1.2', new: 'net * 1.19' }]
  expect(await use('write_file', { path: 'src/price.js', edits })).toBe('Changed src/price.js: 1 edit.')
  expect(beforeChange).toHaveBeenCalledOnce()
  // Sends the whole line as command, unlike the first call. With the edit, 100 * 1.19 is 119 and
  // the script exits with 0.
  expect(await use('run_command', { command: 'npm test' })).toContain('node src/price.test.js')
})

it('fails when a check in front of a pipe fails', async () => {
  const { use } = setUp()
  // A shell reports the status of the last program in a pipe, so tail would turn the failed test
  // into a success. The rejection shows that the status of npm counts.
  const piped = use('run_command', { command: 'sh', args: ['-c', 'npm test 2>&1 | tail -50'] })
  await expect(piped).rejects.toThrow(/^Exit 1: .*price is 120/s)
})

// The rows fail at different steps. An empty path and a foreign absolute one are refused at once,
// "a/../../x" only after it resolves to a place above root, and protected names by their parts.
// "linked/hosts" passes all of these and is stopped when its first part turns out to be a link.
it.each([
  ['', 'Use a relative project path.'],
  ['/etc/passwd', 'Use a relative project path.'],
  ['a/../../x', 'Path is outside the allowed project files.'],
  ['secrets.json', 'Path is outside the allowed project files.'],
  ['.git/config', 'Path is outside the allowed project files.'],
  ['Private/price.txt', 'That folder is blocked for Jarn.'],
  ['linked/hosts', 'Symbolic links are not available to background workers.'],
])('lets no tool reach "%s"', async (path, message) => {
  const { use, root } = setUp()
  symlinkSync('/etc', join(root, 'linked'))
  await expect(use('read_file', { path })).rejects.toThrow(message)
  await expect(use('write_file', { path, content: '' })).rejects.toThrow(message)
  // The empty path is left out here, because for a search it doesn't stand for a named file to
  // refuse.
  if (path) await expect(use('search', { pattern: 'x', path })).rejects.toThrow(message)
  // The command rg is answered by the built-in search, so it meets the same path check and the
  // same messages as the search tool.
  if (path) await expect(use('run_command', { command: 'rg', args: ['x', path] })).rejects.toThrow(message)
})

it('shows the harmless variables of an environment file, and lets no tool search or change it', async () => {
  const { use, tools } = setUp()
  const shown = await use('read_file', { path: '.env' })
  expect(shown).toMatch(
    /PORT=3000\nDATABASE_URL=postgres:\/\/\[hidden\]@db\/shop\nSIGNING=\(set, value hidden\)$/,
  )
  expect(tools.read_file!.masksSecrets?.({})).toBe(true)
  await expect(use('search', { pattern: 'PORT', path: '.env' })).rejects.toThrow('outside the allowed')
  await expect(use('write_file', { path: '.env', content: '' })).rejects.toThrow('outside the allowed')
  // Both secrets.json and Private/price.txt contain the word, so they would show up if the search
  // didn't leave them out.
  expect(await use('search', { pattern: 'price' })).not.toMatch(/secrets|Private/)
})

it('searches without ripgrep when it cannot run', async () => {
  const { use, run } = setUp()
  // Three failures of ripgrep lead to three results. One that can't start hands over to the other
  // search, which finds the match. Exit 1 with no text means no match and must not start that
  // second search. A bad pattern is reported to the worker.
  run.mockRejectedValueOnce(new Error('rg could not start: EACCES'))
  expect(await use('search', { pattern: 'engines' })).toMatch(/^package\.json:1:/)
  run.mockRejectedValueOnce(new Error('Exit 1: '))
  expect(await use('search', { pattern: 'engines' })).toBe('No matches.')
  run.mockRejectedValueOnce(new Error('Exit 2: regex parse error'))
  await expect(use('search', { pattern: 'engines' })).rejects.toThrow('regex parse error')
})

it('keeps the line ends and the mode of a file, and writes nothing for an edit that fits twice', async () => {
  const { use, root } = setUp({ 'run.sh': 'echo a\r\necho b\r\necho b\r\n' })
  const path = join(root, 'run.sh')
  chmodSync(path, 0o755)
  // The edit is written with "\n" while the file has "\r\n". It must still match, and the new line
  // must get the file's own ending.
  await use('write_file', { path: 'run.sh', edits: [{ old: 'echo a\necho b\n', new: 'echo c\n' }] })
  expect(readFileSync(path, 'utf8')).toBe('echo c\r\necho b\r\n')
  expect(statSync(path).mode & 0o777).toBe(0o755)
  // After the first edit the file holds "echo c" and "echo b", so "echo" fits twice and the tool
  // can't tell which one is meant.
  const twice = use('write_file', { path: 'run.sh', edits: [{ old: 'echo', new: 'x' }] })
  await expect(twice).rejects.toThrow('The old text occurs more than once in run.sh')
  await expect(use('write_file', { path: 'run.sh' })).rejects.toThrow('either content or edits')
  expect(await use('write_file', { path: 'new/a.txt', content: 'a\nb\n' })).toBe(
    'Created new/a.txt (2 lines).',
  )
  expect(existsSync(join(root, 'new/a.txt'))).toBe(true)
})

it('writes tables as workbooks, refuses other Office files, and keeps the encoding of a text', async () => {
  const { use, root } = setUp({ 'old.xlsx': 'PK\x03\x04', 'menu.txt': Buffer.from('K\xe4se', 'latin1') })
  const table = { path: 'prices.xlsx', content: 'Shop,Price\nA,3.10\nB,2.90\nSum,=SUM(B2:B3)\n' }
  // The result of the formula is reported back: B2 and B3 hold 3.10 and 2.90, which add up to 6.00
  // in the fourth row.
  expect(await use('write_file', table)).toBe('Created prices.xlsx (4 lines).\nB4 is 6.00.')
  expect(readFileSync(join(root, 'prices.xlsx'), 'latin1')).toMatch(/^PK/)
  expect(await use('write_file', table)).toContain('Replaced prices.xlsx')
  // The existing old.xlsx is refused although prices.xlsx could be replaced above. The other two
  // don't exist yet, so their names alone must be enough for the refusal.
  for (const path of ['old.xlsx', 'letter.docx', 'letter.pdf'])
    await expect(use('write_file', { path, content: 'a,b' })).rejects.toThrow(/binary|text files only/)
  // In latin1 the "ä" is the single byte E4, which is not valid UTF-8 in this place. Saving the
  // file as UTF-8 would make it two bytes and fail the comparison below.
  await use('write_file', { path: 'menu.txt', edits: [{ old: 'K\xe4se', new: 'K\xe4se, \xd6l' }] })
  expect(readFileSync(join(root, 'menu.txt'), 'latin1')).toBe('K\xe4se, \xd6l')
})

it('explains a failure that lies outside the project', async () => {
  const { use, run } = setUp()
  // The faked npm warning triggers the explanation. Its numbers come from the fixtures: ">=99"
  // from package.json and 20.1.0 from the probe in setUp.
  run.mockRejectedValueOnce(new Error('Exit 1: npm warn EBADENGINE'))
  await expect(use('run_command', { command: 'npm', args: ['run', 'build'] })).rejects.toThrow(
    /^Exit 1: npm warn EBADENGINE\nThis project's package\.json engines field needs node >=99 \(this Mac has node 20\.1\.0\)/,
  )
  run.mockRejectedValueOnce(new Error('Exit 255: connect to host box: Operation timed out'))
  await expect(use('run_command', { command: 'ssh', args: ['box', 'uptime'] })).rejects.toThrow(
    'box did not answer within 10 seconds',
  )
  // The defaults stand before the destination, yet the hint above still names "box", since the
  // values after "-o" are skipped.
  expect(run).toHaveBeenLastCalledWith(
    'ssh',
    ['-o', 'BatchMode=yes', '-o', 'ConnectTimeout=10', 'box', 'uptime'],
    expect.anything(),
  )
})

it('says when another machine prints nothing, and why one does not let it in', async () => {
  const { use, run } = setUp()
  const log = { path: '/var/log/app.log', host: 'box' }
  run.mockResolvedValueOnce('')
  // An empty answer would look like a tool that did nothing, so the host is named instead.
  expect(await use('read_file', log)).toBe('(nothing printed by box)')
  run.mockRejectedValueOnce(new Error('Exit 255: Host key verification failed.'))
  await expect(use('read_file', log)).rejects.toThrow(
    /verification failed\.\nThis .* has not connected to box before/,
  )
})

// A plain install becomes the install of pnpm and loses its npm flag. A script keeps its arguments
// but not the "--", which only npm needs. A command already meant for pnpm, or one that changes no
// dependencies such as view, stays as it is. Adding a package can't be translated, so that row
// expects an error.
it.each([
  ['npm', 'ci --no-audit', 'pnpm install --frozen-lockfile'],
  ['npm', 'test -- src/a.test.ts', 'pnpm run test src/a.test.ts'],
  ['yarn', 'run build', 'pnpm run build'],
  ['pnpm', 'add left-pad', 'pnpm add left-pad'],
  ['npm', 'view left-pad', 'npm view left-pad'],
  ['npm', 'install left-pad', "This project's package manager is pnpm (pnpm-lock.yaml)"],
])('runs %s %s in a project of pnpm as "%s"', (command, line, planned) => {
  // The worker's folder is "web", one level below the lockfile. The .git entry marks the
  // repository root, so that the manager is still found from the subfolder.
  const { root } = setUp({ 'pnpm-lock.yaml': '', 'package.json': '{}', '.git/HEAD': '', 'web/a': '' })
  const plan = (isInstalled: boolean) =>
    withProjectManager(join(root, 'web'), command, line.split(' '), () => isInstalled)
  const run = () => [plan(true).command, ...plan(true).args].join(' ')
  if (planned.startsWith('This')) expect(run).toThrow(planned)
  else expect(run()).toBe(planned)
  // Without pnpm on the machine the command stays as asked, even in the row that throws otherwise.
  expect(plan(false)).toEqual({ command, args: line.split(' ') })
})

it.each([
  ['git', ['status', '--short'], true],
  ['git', ['grep', '--open-files-in=evil', 'x'], false],
  ['git', ['push'], false],
  ['rg', ['price'], true],
  ['npm', ['install'], false],
])('knows whether %s %j only reads: %s', (command, args, reads) => {
  // Only the classification is asked for, and nothing runs. The grep row must be false because
  // that option makes git start the program it names, although grep itself just reads.
  expect(setUp().tools.run_command!.isReadOnly({ command, args })).toBe(reads)
})

it('lists every entry of a JSON output whose middle was cut out', async () => {
  const { use, run, folder } = setUp()
  const path = join(folder, 'logs', '1.txt')
  mkdirSync(dirname(path))
  // The 900 entries of about 110 characters make roughly 100,000 in all, enough for boundOutput to
  // cut the middle and name the file with the complete text.
  const text = JSON.stringify(Array.from({ length: 900 }, (_, id) => ({ id, notes: 'x'.repeat(90) })))
  writeFileSync(path, text)
  const list = { command: 'gh', args: ['pr', 'list'] }
  run.mockResolvedValueOnce(boundOutput(text, text, text.length, path))
  expect(await use('run_command', list)).toMatch(/^\[JSON output with 900 items/)
  // The same cut output, but its line names a file outside the logs folder. A program could print
  // such a line itself, so the file is not opened and the output comes back unchanged.
  const elsewhere = boundOutput(text, text, text.length, join(folder, 'state.json'))
  run.mockResolvedValueOnce(elsewhere)
  expect(await use('run_command', list)).toBe(elsewhere)
})

it('shows no protected file of an earlier revision', async () => {
  const { use, run } = setUp()
  const show = use('run_command', { command: 'git', args: ['show', 'HEAD~2:config/.env'] })
  await expect(show).rejects.toThrow('git show cannot read config/.env: it is a protected file.')
  // The refusal has to come before the start of git, since the output would already hold the
  // file's content.
  expect(run).not.toHaveBeenCalled()
})

it('tells a model that sends a shell line how to run programs', async () => {
  const { use, run } = setUp()
  // The "&&" keeps the line from being split into words, so it arrives whole and is refused before
  // the runner is called.
  await expect(use('run_command', { command: 'echo a && echo b' })).rejects.toThrow('without a shell')
  expect(run).not.toHaveBeenCalled()
})
