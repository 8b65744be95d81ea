/*
 * Checks the functions that recognise a typed line and those that word the output of the fixed
 * reads. Most tests are tables that pair a line with the expected key, reference or label, where
 * undefined means that the recogniser leaves the line alone. No real program is started: fixedRead
 * gets a fake execOut, and the other functions work on plain values.
 */
import { expect, it } from 'vitest'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import type { RunDeps } from './deps.ts'
import { dockerProbeFor } from './docker-probe.ts'
import { fixedRead } from './fixed-reads.ts'
import { inferGitRepoFromContext } from './infer-repo.ts'
import { netReadFor, netReadText } from './net-reads.ts'
import { prChecksFor, prChecksText } from './pr-checks.ts'
import { systemProbeFor } from './system-probes.ts'

// The first line shows that case, path and double spaces do not matter. A semicolon or a line
// break refuses the line, and so does a pipe that the pattern for ps does not list. The "||"
// leaves an empty segment between its bars, which is no select, sort or format.
it.each([
  ['/usr/sbin/LSOF  -i :3000', 'ports'],
  ['lsof -nP -iTCP -sTCP:LISTEN', 'ports'],
  ['lsof -i :3000; rm x', undefined],
  ['ps\nrm x', undefined],
  ['ps aux | grep node', undefined],
  ['Get-NetTCPConnection -State Listen | Select-Object LocalPort, OwningProcess', 'ports'],
  ['Get-NetTCPConnection -State Listen || Format-Table', undefined],
  ['Get-NetTCPConnection | Stop-Process', undefined],
])('takes %j for the probe %s', (line, key) => expect(systemProbeFor(line)).toBe(key))

/**
 * Only process 7 may remain for port 3000: process 8 has an established connection, and port 30001
 * merely begins with the same digits.
 */
const NETSTAT =
  '  Proto  Local Address\r\n  TCP 0.0.0.0:3000 LISTENING 7\r\n  TCP 1.2.3.4:3000 ESTABLISHED 8\r\n  TCP 0.0.0.0:30001 LISTENING 9'

// Exit code 1 from lsof with no output means that nothing was found, but with a text it is a
// failure. For vm_stat the three numbers are the pressure level, the free percentage and the
// bytes: 2 ** 34 / 2 ** 30 gives 16 GB. The "-First 20" in the last case must not be read as a
// port.
it.each([
  [
    'darwin',
    'lsof -i :3000',
    [{ code: 1, out: '' }],
    { ok: true, out: 'nothing is listening on TCP port 3000' },
  ],
  ['darwin', 'lsof -i :3000', [{ code: 1, out: '(stopped after 10s)' }], { ok: false }],
  [
    'darwin',
    'vm_stat',
    [{ code: 0, out: `2\n37\n${2 ** 34}\n` }],
    { out: 'memory pressure: warning; memory free: 37%; installed RAM: 16 GB' },
  ],
  [
    'win32',
    'netstat -ano | findstr :3000',
    [null, { code: 0, out: NETSTAT }],
    { out: 'listening on TCP port 3000:\n  TCP 0.0.0.0:3000 LISTENING 7' },
  ],
  [
    'win32',
    'Get-NetTCPConnection -State Listen | Select-Object -First 20',
    [{ code: 0, out: 'node 7 0.0.0.0:3000' }],
    { out: 'node 7 0.0.0.0:3000' },
  ],
])('on %s answers %j from %j', async (name, line, results, receipt) => {
  // Each call takes the next result, so the leading null in the netstat case makes the first
  // alternative fail and the second one answer.
  const deps = { os: { name }, execOut: async () => results.shift() } as unknown as RunDeps
  expect(await fixedRead(deps, line, {} as ToolRunContext)).toMatchObject(receipt)
})

// The repository may come before or after --json. Without one, the result holds only the number,
// since toEqual ignores an undefined repo.
it.each([
  ['gh pr view 42 --json statusCheckRollup -R owner/app', { pr: '42', repo: 'owner/app' }],
  ['https://github.com/owner/app/pull/42/files', { pr: '42', repo: 'owner/app' }],
  ['gh pr checks #7', { pr: '7' }],
  ['gh pr view 42', undefined],
  ['gh pr checks 7 --repo --web', undefined],
])('reads %j as the checks of %j', (line, reference) => expect(prChecksFor(line)).toEqual(reference))

// "test 0" occurs twice, and its later success must replace the earlier failure. That leaves 45
// checks: 1 running, 1 failed and 43 passed.
it('tallies the latest results of all checks and lists the first 40', () => {
  const run = { status: 'COMPLETED', conclusion: 'SUCCESS' }
  const rows = [
    { name: 'build', status: 'IN_PROGRESS' },
    { context: 'lint', state: 'error' },
    { ...run, name: 'test 0', conclusion: 'FAILURE', completedAt: '2026-01-01T00:00:00Z' },
    ...Array.from({ length: 43 }, (_, at) => ({
      ...run,
      name: `test ${at}`,
      completedAt: '2026-01-02T00:00:00Z',
    })),
  ]
  const lines = prChecksText(JSON.stringify({ statusCheckRollup: rows }), '7', 'a/b')!.split('\n')
  expect(lines.slice(0, 3)).toEqual([
    'a/b PR #7 checks: 1 running, 1 failed, 43 passed',
    'build: running',
    'lint: failed',
  ])
  // One heading and 40 checks; the other five appear only in the tally.
  expect(lines).toHaveLength(41)
  expect(prChecksText('HTTP 404', '7', 'a/b')).toBeUndefined()
})

// Case and the long form of an option do not change the label, while an option that the command is
// not known with refuses the line.
it.each([
  ['Docker PS --all', 'docker ps -a'],
  ['docker ps -q', undefined],
  ['docker info -a', undefined],
  ['docker run alpine', undefined],
])('reads %j as %s', (line, label) => expect(dockerProbeFor(line)?.label).toBe(label))

it('tells an empty look-up as none, but not one that failed', () => {
  const recipe = netReadFor('dig example.com mx +short')!
  expect(netReadText(recipe, '\n')).toBe(
    'MX records of example.com: none (the name has no such record right now)',
  )
  // The output is just as empty as above, but the exit code keeps it from being told as a missing
  // record.
  expect(netReadText(recipe, '', 9)).toBe('MX records of example.com (exit 9):\n(no output)')
  expect(netReadFor('dig -f names.txt')).toBeUndefined()
})

// In order: a front session in the home folder is passed over, a project is found in the title
// whatever its case, "shop-admin" is not "shop", a path in the title beats the focus, and the
// focus answers when there are no sessions. In the last case two sessions share the front window
// but not a folder, so neither is chosen.
it.each([
  [[{ cwd: '~', front: true }, { cwd: '/a' }, { cwd: '/a' }], 'Notes', '/a'],
  [[{ cwd: '/a' }, { cwd: '/b', project: 'Shop' }], 'a.ts — shop', '/b'],
  [[{ cwd: '/a' }, { cwd: '/b', project: 'shop' }], 'a.ts — shop-admin', 'garden'],
  [[{ cwd: '/a' }, { cwd: '/b' }], 'Editor | ~/code/blog — a.ts', '~/code/blog'],
  [[], 'Notes', 'garden'],
  [['/a', '/b'].map((cwd) => ({ cwd, window: 'w1' })), 'Notes', 'garden'],
])('with the sessions %j and the title %j, reads the repository %s', (sessions, title, folder) => {
  const situation = { sessions, front: { title, window: 'w1' }, focus: [{ id: 'project: garden' }] }
  expect(inferGitRepoFromContext({ step: {}, situation } as unknown as ToolRunContext)).toBe(folder)
})
