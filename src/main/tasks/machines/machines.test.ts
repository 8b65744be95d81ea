/*
 * Covers the way from finding machines in text to the note, the shaped commands, the stored grants
 * and the folder gate. Most tests share MACHINES and the commands built from it. No test opens an
 * ssh connection: the arguments are either judged by the command policy, or their last item, the
 * remote script, is run by the local /bin/sh on temporary folders.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import path, { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { LocalNetworkFacts } from '../../desktop/terminals/machines.ts'
import { createCommandPolicy } from '../../safety/commands/policy.ts'
import { discoverRemoteHosts } from './discover-hosts.ts'
import { createFolderGate } from './folder-gate.ts'
import { createHostGrants } from './host-grants.ts'
import { remoteHostsNote } from './hosts-note.ts'
import { remoteCommands } from './remote-commands.ts'
import { mentionedHosts } from './remote-host.ts'

/**
 * build-box is in both sources, so the alias and the peer must merge into one host that has its
 * user from ssh and its system from Tailscale. office-pc has an empty dnsName, so its name must
 * come from hostName.
 */
const MACHINES: LocalNetworkFacts = {
  machine: { hostName: 'ada-mac', ips: [] },
  missing: [],
  ssh: { hosts: [{ alias: 'build-box', user: 'deploy' }, { alias: 'shop-server' }], defaultIdentity: false },
  tailscale: {
    running: true,
    peers: [
      { hostName: 'Build Box', dnsName: 'build-box.tail.ts.net', online: true, os: 'linux' },
      { hostName: 'Office PC', dnsName: '', online: false, os: 'windows' },
    ],
  },
}

// The last row has "ssh" without a destination: neither an ordinary word nor a bare number may
// pass for a machine.
it.each([
  ['run ssh -p 2222 me@build-box uptime', ['me@build-box']],
  ['ssh into nas-2 and look', ['nas-2']],
  ['ssh infra and ssh to web1', ['infra', 'web1']],
  ['copy it with scp notes.txt ada@pi.local:/tmp', ['ada@pi.local']],
  ['my ssh key is not accepted, and ssh 1234 neither', []],
])('finds the machines of the commands in %j', (text, destinations) => {
  expect(mentionedHosts(text).map(({ destination }) => destination)).toEqual(destinations)
})

// "build" is also a project word and counts only because "machine" follows it. "office" is not
// one, so "my office" is enough. The third goal holds the full name, which is tried before its
// single words.
it.each([
  ['Read the log on the build machine', 'build-box', 'the build machine'],
  ['Is my office pc on?', 'office-pc', 'my office'],
  ['Why is shop-server slow?', 'shop-server', 'shop-server'],
])('puts the machine that "%s" means first', (goal, name, mentionedAs) => {
  expect(discoverRemoteHosts(MACHINES, goal, [])[0]).toMatchObject({ name, mentionedAs })
})

// "the shop" must not mean shop-server, because "shop" is a project word and the goal has no cue
// for a machine. nas leads the list since hosts from text are merged first.
it('takes the words for a project for no machine, and tells the worker how each one works', () => {
  const hosts = discoverRemoteHosts(MACHINES, 'Add a page to the shop', ['The NAS is at ssh ada@nas'])
  expect(hosts.some(({ mentionedAs }) => mentionedAs)).toBe(false)
  const note = remoteHostsNote(hosts)
  expect(note).toContain(
    ': nas (ada@nas), build-box (deploy@build-box, Linux), shop-server, office-pc (Windows).',
  )
  expect(note).toContain('office-pc is offline in Tailscale right now')
})

/**
 * These hosts carry "the build machine" as mentionedAs, through which the first case below reaches
 * build-box as "Build machine".
 */
const hosts = discoverRemoteHosts(MACHINES, 'the build machine', [])
const { remoteRead: read, remoteSearch: search, codexSessions } = remoteCommands(hosts)
const policy = createCommandPolicy({
  os: { name: 'darwin', path, homeFolder: '/Users/ada', temporaryRoots: ['/tmp'] } as never,
  env: {},
  blockedFolders: () => [],
})

// Quotes, parentheses and a pipe in a path or pattern must not make a read look like another
// command. The grant names the machine without its user, so ada@build-box falls under the same yes
// as build-box.
it.each([
  ['the last lines', read({ host: 'Build machine', path: '~/logs/app 1.log' }), 'build-box'],
  ['a range', read({ host: 'ada@build-box', path: '/var/log/app.log', offset: 10 }), 'build-box'],
  [
    'a search',
    search({ host: 'build-box', path: '/srv', pattern: `can't (open|read) "x"`, ignoreCase: true }),
    'build-box',
  ],
  ['a search of the home folder', search({ host: 'build-box', path: '~', pattern: 'error' }), 'build-box'],
  ['a file on Windows', read({ host: 'office-pc', path: "C:\\logs\\ada's app.log" }), 'office-pc'],
  ['a search on Windows', search({ host: 'office-pc', path: 'C:\\logs', pattern: 'error' }), 'office-pc'],
  ['the Codex sessions', codexSessions({ host: 'build-box' }), 'build-box'],
  ['the Codex sessions on Windows', codexSessions({ host: 'office-pc' }), 'office-pc'],
])('reads %s in a way that one yes for the machine covers', (_what, args, host) => {
  expect(policy.classifyCommand('ssh', args!, { workspace: '/tmp/task' })).toMatchObject({
    verdict: 'ask',
    grant: `remote-read:${host}`,
  })
})

it('reads and searches files with any characters in their names and lines', () => {
  const folder = tempFolder()
  const name = `it's a $(log) "1".txt`
  writeFileSync(join(folder, '.env'), 'LINE 22')
  writeFileSync(join(folder, name), Array.from({ length: 30 }, (_, line) => `line ${line + 1}`).join('\n'))
  const run = (args: readonly string[] | undefined) =>
    execFileSync('/bin/sh', ['-c', args!.at(-1)!], { encoding: 'utf8' })
  const file = { host: 'build-box', path: join(folder, name) }
  expect(run(read({ ...file, tail: 1 }))).toBe('line 30')
  expect(run(read({ ...file, offset: 10, limit: 2 }))).toBe('line 10\nline 11\n')
  expect(run(search({ ...file, path: folder, pattern: 'LINE 2(2|3)$', ignoreCase: true }))).toMatch(
    /:22:line 22\n.*:23:line 23\n$/,
  )
  // The shell function stands for a machine without ripgrep: rg fails with 127, and the grep after
  // || runs even where rg is installed.
  const withGrep = (path: string) =>
    run([`rg() { return 127; }; ${search({ ...file, path, pattern: '22', fixed: true })!.at(-1)}`])
  // The pattern is anchored at both ends, so a second match from .env would fail it. The next line
  // names .env itself, and then it is searched.
  expect(withGrep(folder)).toMatch(/^[^\n]*:22:line 22\n$/)
  expect(withGrep(join(folder, '.env'))).toContain('LINE 22')
})

it('lists the Codex sessions of a machine with their names and folders, the newest first', () => {
  const home = tempFolder()
  // The second row has another cwd, which must not be listed: only the first match in each file
  // counts.
  const startIn = (day: string, cwd: string) => {
    const folder = join(home, '.codex/sessions/2026/03', day)
    mkdirSync(folder, { recursive: true })
    const rows = [{ type: 'session_meta', payload: { id: day, cwd } }, { payload: { cwd: '/elsewhere' } }]
    writeFileSync(join(folder, `rollout-${day}.jsonl`), rows.map((row) => JSON.stringify(row)).join('\n'))
  }
  startIn('04', '/code/api')
  startIn('05', '/code/shop')
  writeFileSync(join(home, '.codex/session_index.jsonl'), '{"id":"04","thread_name":"Speed up the search"}\n')
  const script = codexSessions({ host: 'build-box' })!.at(-1)!
  const output = execFileSync('/bin/sh', ['-c', script], {
    encoding: 'utf8',
    env: { ...process.env, HOME: home },
  })
  // The lines of the index come first, then the folders by descending path, so 05 stands before
  // 04.
  expect(output).toMatch(/Speed up the search.*\n.*rollout-05.jsonl:"cwd":"\/code\/shop"\n.*\/code\/api"\n$/)
})

it('works on this computer without a host, and refuses what is none', () => {
  for (const host of [undefined, null, '', 'this Mac']) expect(read({ host, path: 'a' })).toBeUndefined()
  // A name that begins with a dash would reach ssh as an option.
  for (const host of [7, '-oProxyCommand=x', 'a b; rm'])
    expect(() => read({ host, path: 'a' })).toThrow('by name')
  expect(() => search({ host: 'build-box', pattern: 'a\nb' })).toThrow('one line')
})

it('keeps a yes over a restart, until the user takes it back', () => {
  const file = join(tempFolder(), 'grants.json')
  const open = () => createHostGrants(file)
  const grants = open()
  for (const host of ['Build-Box', 'build-box', '.hidden']) grants.rememberHostGrant(host)
  // The array must match in length too, so neither the second spelling of build-box nor ".hidden",
  // which is no valid host name, may have been kept.
  expect(open().list()).toMatchObject([{ host: 'build-box', scope: 'read-only' }])
  expect([grants.forgetHostGrant(' BUILD-BOX '), grants.forgetHostGrant('build-box'), open().list()]).toEqual(
    [true, false, []],
  )
})

it('pauses a task in a folder that macOS guards until the user has allowed it', async () => {
  const home = tempFolder()
  mkdirSync(join(home, 'Documents'))
  // The probe reads this variable at each call, so changing it later plays the user's answer to
  // the prompt. "code/app" passes before that, because it lies in no guarded folder.
  let state: 'unknown' | 'granted' = 'unknown'
  const gate = createFolderGate({ os: { name: 'darwin', path, homeFolder: home }, probe: async () => state })
  await gate(join(home, 'code/app'))
  await expect(gate(join(home, 'documents/app'))).rejects.toThrow(
    'I need access to your Documents folder. Please allow it in the macOS prompt or in Privacy and Security, then ask me again. The task resumes from here once access is allowed.',
  )
  state = 'granted'
  await gate(join(home, 'documents/app'))
})
