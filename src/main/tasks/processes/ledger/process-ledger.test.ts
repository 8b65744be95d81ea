/*
 * Tests the ledger on real processes, and the judgement of orphans on a fixed listing. The process
 * tests start servers that print their process ids as JSON, end them through `reapOrphans` or
 * `killAll`, and poll until those ids are gone. They then read the ledger's file back, which must
 * hold no entries. The table test hands parsed rows straight to `findOrphans`, so it signals
 * nothing.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { runTool } from '../../../../platform/run-tool.ts'
import { ledgerIn, SERVER } from '../processes.testing.ts'
import { findOrphans } from './find-orphans.ts'
import { commandHash } from './ledger-file.ts'
import { listProcesses, parseProcessRows } from './process-list.ts'
import { endWindowsTree } from './windows-tree.ts'

const scratchFolder = () => mkdtempSync(join(tmpdir(), 'jarn-processes-'))

/** Without those that have ended and whose parent has not read their exit code. */
async function running(pids: readonly number[]): Promise<number[]> {
  const rows = await listProcesses({ run: runTool })
  return rows
    .filter(({ pid, command }) => pids.includes(pid) && !command.endsWith('<defunct>'))
    .map(({ pid }) => pid)
}

async function firstLine(child: ReturnType<typeof spawn>): Promise<string> {
  let text = ''
  // Output may arrive in pieces, and callers parse the line as JSON or a number, so it must be
  // complete.
  while (!text.includes('\n')) text += (await once(child.stdout!, 'data'))[0]
  return text
}

function startServer(cwd: string) {
  const child = spawn(process.execPath, ['-e', SERVER], { cwd, detached: true })
  onTestFinished(() => void child.kill('SIGKILL'))
  return child
}

test('ends what a killed run left behind, and no program of an open terminal', async () => {
  const folder = scratchFolder()
  const killed = spawn(process.execPath, [join(import.meta.dirname, 'crashing-run.testing.ts'), folder])
  const server: number[] = JSON.parse(await firstLine(killed))
  // `-m` turns on job control, which puts `sleep` in a process group of its own. Its leader's
  // parent, bash, is still running, and that is what spares it although it works inside the root.
  const terminal = spawn('bash', ['-mc', 'sleep 1000 & echo $!; wait'], { cwd: folder, detached: true })
  onTestFinished(() => void process.kill(-terminal.pid!, 'SIGKILL'))
  const editor = Number(await firstLine(terminal))
  onTestFinished(() => void process.kill(editor, 'SIGKILL'))
  // SIGKILL leaves the run no chance to stop its server or to update the ledger, as in a crash.
  killed.kill('SIGKILL')
  await once(killed, 'exit')
  expect(await running(server)).toHaveLength(server.length)

  const ledger = ledgerIn(folder)
  ledger.load()
  const reaped = await ledger.reapOrphans({ roots: [folder], graceMs: 50 })
  expect(reaped.map(({ why }) => why)).toContain('record')
  await soon(() => running(server)).toEqual([])
  expect(await running([editor, terminal.pid!])).toHaveLength(2)
  expect(JSON.parse(readFileSync(join(folder, 'ledger.json'), 'utf8')).entries).toEqual([])
})

test('kills every recorded process with all that it started when the application ends, and later ones at once', async () => {
  const folder = scratchFolder()
  const ledger = ledgerIn(folder)
  ledger.load()
  const first = startServer(folder)
  const pids: number[] = JSON.parse(await firstLine(first))
  const entry = { cwd: folder, label: 'server', retained: true }
  ledger.record({ pid: first.pid!, ...entry })
  // The first call releases what it has reached, so the second finds nothing and returns 0.
  expect([ledger.killAll('before-quit'), ledger.killAll('will-quit')]).toEqual([1, 0])
  await soon(() => running(pids)).toEqual([])

  const late = startServer(folder)
  // After `killAll` the ledger is shut down: `record` kills the group at once and doesn't store
  // the entry, so the file stays empty.
  ledger.record({ pid: late.pid!, ...entry })
  await once(late, 'exit')
  expect(JSON.parse(readFileSync(join(folder, 'ledger.json'), 'utf8')).entries).toEqual([])
})

/**
 * The columns are pid, parent, group, start and command. Group 500 was adopted by pid 1, while 800
 * and 801 hang below 77, which counts as an adopter only when a recorded process shows it. Group
 * 600 is spared as a keeper of sessions, and 700 because its parent 699 is no adopter.
 */
const LISTING = `
    1     0     1 Mon Dec 28 08:00:00 2026 /sbin/launchd
  500     1   500 Mon Dec 28 09:00:00 2026 node server.js
  501   500   500 Mon Dec 28 09:00:01 2026 esbuild --service
  600     1   600 Mon Dec 28 09:00:00 2026 /opt/homebrew/bin/tmux new
  700   699   700 Mon Dec 28 09:00:00 2026 -zsh
  800    77   800 Mon Dec 28 09:00:00 2026 node server.js
  801    77   801 Mon Dec 28 09:00:00 2026 python3 -m http.server
`
/**
 * Recorded 900 ms after the listed start, which is within the 2000 ms that `isSameStart` allows.
 */
const entry = {
  pid: 500,
  cwd: '/copies/one',
  startedAt: Date.UTC(2026, 11, 28, 9, 0, 0, 900),
  commandHash: commandHash('node server.js'),
  label: 'server',
  retained: false,
  ownerPid: 400,
}
// Each row gives the recorded entry, the roots, the expected groups in the order found, and how
// many listed entries were left alone. Pid 9 is not in the listing, so it counts as neither found
// nor left alone. The root `/copies/on` matches nothing because a separator is added before
// comparing, and `/copies/one/` doesn't start with `/copies/on/`.
test.each([
  ['the same process', entry, [], [500], 0],
  [
    'a process of the same folder that has renamed itself',
    { ...entry, commandHash: undefined },
    [],
    [500],
    0,
  ],
  ['a later process with its id', { ...entry, startedAt: entry.startedAt - 60_000 }, [], [], 1],
  ['another command in another folder', { ...entry, commandHash: undefined, cwd: '/other' }, [], [], 1],
  ['a process whose parent still runs', { ...entry, ownerPid: 1 }, [], [], 1],
  ['a process that no entry names, in a copy', { ...entry, pid: 9 }, ['/copies'], [500], 0],
  [
    'everything in a copy that the same process has adopted',
    { ...entry, pid: 800 },
    ['/copies'],
    [800, 500, 801],
    0,
  ],
  ['a process outside the copies', { ...entry, pid: 9 }, ['/copies/on'], [], 0],
])('judges %s', async (_case, recorded, roots, groups, leftAlone) => {
  const found = await findOrphans(parseProcessRows(LISTING), {
    entries: [recorded],
    ownGroups: new Set([1]),
    roots,
    // Puts every process in the same folder, so that only the entry and the roots decide a case.
    foldersOf: async (pids) => new Map(pids.map((pid) => [pid, '/copies/one'])),
  })
  expect([found.targets.map(({ group }) => group), found.leftAlone]).toEqual([groups, leftAlone])
})

test('ends a process tree on Windows with PowerShell when taskkill fails', async () => {
  const calls: string[][] = []
  const os = {
    spawn: (tool: string, args: readonly string[] = []) => {
      calls.push([tool, ...args])
      // `false` exits with code 1 and so acts as a failing taskkill, while `true` lets the
      // PowerShell call succeed. This runs without Windows.
      return spawn(tool === 'taskkill.exe' ? 'false' : 'true')
    },
  }
  await endWindowsTree(os, 4_000_000)
  expect(calls).toEqual([
    ['taskkill.exe', '/PID', '4000000', '/T', '/F'],
    ['powershell.exe', '-NoProfile', '-NonInteractive', '-Command', expect.stringContaining('-eq 4000000')],
  ])
})
