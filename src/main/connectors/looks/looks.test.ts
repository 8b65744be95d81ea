/*
 * Exercises the looks from the inventory to the finished answer, with a faked tool runner but real
 * settings files in a temporary home folder and the real command policy. Each setUp call builds
 * its own home, clock and inventory, so a test can swap the tools or move the time without
 * touching another. The fake runner answers by the first argument, which tells sign-in checks,
 * questions to Claude Code and repository lists apart.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { createCommandPolicy } from '../../safety/commands/policy.ts'
import { compactOutput, projectIdsFrom } from './compact-output.ts'
import type { LookRun, LookTools } from './look-tools.ts'
import { mcpLookArgv, runMcpLook } from './mcp-look.ts'
import { SERVICE_CATALOG } from './service-catalog.ts'
import { runServiceLook } from './service-look.ts'
import { INVENTORY_TTL_MS, SurfaceInventoryCache } from './surface-inventory.ts'

const REPOS = [
  { nameWithOwner: 'ann/harbour', pushedAt: '2026-12-27' },
  { nameWithOwner: 'ann/tides', pushedAt: '2026-12-20' },
]

function setUp({ installed = ['gh', 'claude'], signedIn = true } = {}) {
  const home = mkdtempSync(join(tmpdir(), 'looks-'))
  // Two entries must not show up in the inventory: the server "a b", whose name has a space, and
  // the Cursor file, which doesn't parse.
  const settings = {
    '.claude.json': '{"mcpServers": {"my-linear": {}, "sentry": {}, "a b": {}}}',
    '.codex/config.toml': '[mcp_servers.github]\ncommand = "x"\n',
    '.cursor/mcp.json': '{ not json',
  }
  for (const [path, text] of Object.entries(settings)) {
    mkdirSync(dirname(join(home, path)), { recursive: true })
    writeFileSync(join(home, path), text)
  }
  const policy = createCommandPolicy({
    os: { name: 'darwin', homeFolder: home, temporaryRoots: [tmpdir()] },
    env: {},
    blockedFolders: () => [],
  })
  const run = vi.fn(async (_path: string, args: readonly string[]): Promise<LookRun> => {
    if (args[0] === 'auth') return { code: signedIn ? 0 : 1, stdout: '' }
    if (args[0] === '-p') return { code: 0, stdout: ' Three issues are open.\n' }
    return { code: 0, stdout: JSON.stringify(args[0] === 'repo' ? REPOS : [{ title: args.join(' ') }]) }
  })
  const tools: LookTools = {
    find: async (tool) => (installed.includes(tool) ? `/bin/${tool}` : undefined),
    run,
    // Goes through the real policy, so the tests notice when a catalog command stops being
    // allowed.
    allows: (tool, args) => policy.classifyCommand(tool, args, { workspace: home }).verdict === 'allow',
  }
  // The inventory reads this variable as its clock, and pass moves it on without any waiting.
  let time = 0
  const connections = () => [
    { service: 'linear', canWrite: true },
    { service: 'wise', canWrite: false },
  ]
  const inventory = new SurfaceInventoryCache({ home, tools, connections, now: () => time })
  const pass = (ms: number) => {
    time += ms
  }
  return { inventory, tools, run, pass }
}

it('lists the tools, servers and connections, and renews the list in the background', async () => {
  const { inventory, run, pass } = setUp({ installed: ['gh'] })
  expect(inventory.peek()).toBeUndefined()
  const first = await inventory.forAsk(5000)
  expect(first).toEqual({
    cli: [{ tool: 'gh', service: 'github', authed: true }],
    mcp: [
      { client: 'claude-code', servers: ['my-linear', 'sentry'] },
      { client: 'codex', servers: ['github'] },
    ],
    connectors: ['linear', 'wise'],
    connectorWrites: ['linear'],
  })
  // Only gh is installed, so building the list takes a single run, its sign-in check.
  expect(run).toHaveBeenCalledTimes(1)
  // One millisecond past its lifetime the old list is still handed out. The total of two runs
  // below shows that peek and refresh together cost one new build, not two.
  pass(INVENTORY_TTL_MS + 1)
  expect(inventory.peek()).toEqual(first)
  await inventory.refresh()
  expect(run).toHaveBeenCalledTimes(2)
})

it('reads a service with its command-line tool, also for the projects that it lists', async () => {
  const look = await runServiceLook(setUp(), { service: 'GitHub' })
  expect(look).toMatchObject({ ok: true, service: 'github', source: 'your GitHub CLI' })
  if (!look.ok) return
  expect(look.dashboard).toBe('https://github.com')
  // Three commands need no project, and two more are filled in for each of two repositories, which
  // makes seven. The limit of six drops the last, the run list of ann/tides, so that repository is
  // left with one command.
  expect(look.commands).toHaveLength(6)
  expect(look.commands?.filter((command) => command.includes('ann/tides'))).toHaveLength(1)
  expect(look.text).toContain('nameWithOwner=ann/harbour pushedAt=2026-12-27')
})

it.each([
  ['unknown-service', 'myspace', {}],
  ['no-command', 'linear', {}],
  ['no-cli', 'github', { installed: [] }],
  ['not-signed-in', 'github', { signedIn: false }],
])('refuses with "%s" for %s', async (reason, service, options) => {
  const { run, ...deps } = setUp(options)
  expect(await runServiceLook(deps, { service })).toMatchObject({ ok: false, reason })
  // A refusal may cost sign-in checks but no reading command. The check also holds when nothing
  // ran at all.
  expect(run.mock.calls.every(([, [first]]) => first === 'auth')).toBe(true)
})

it('starts no command that the policy would ask about', async () => {
  const deps = setUp()
  deps.tools.allows = () => false
  // With each command skipped there is no output to show, which ends in the general refusal.
  expect(await runServiceLook(deps, { service: 'github' })).toMatchObject({ reason: 'failed' })
  // A new setUp brings back the real policy, because allows was replaced on the tools above.
  const { allows } = setUp().tools
  for (const { cli } of SERVICE_CATALOG)
    for (const command of cli?.look ?? [])
      expect(
        allows(
          cli!.tools[0]!,
          command.map((arg) => arg.replace('{project}', 'ann/tides')),
        ),
        command.join(' '),
      ).toBe(true)
})

it("asks the user's own server through Claude Code, with its read tools only", async () => {
  const deps = setUp()
  // The look doesn't wait for a list to be built, so it has to be there beforehand.
  await deps.inventory.refresh()
  const look = (service: string, ask = 'What is open?') => runMcpLook(deps, { service, ask })
  expect(await look('linear')).toMatchObject({
    ok: true,
    server: 'my-linear',
    text: 'Three issues are open.',
    source: 'Claude Code with your Linear MCP server',
  })
  expect(await look('linear', ' ')).toMatchObject({ reason: 'failed' })
  expect(await look('notion')).toMatchObject({ reason: 'no-server' })
  // Replaces the runner's answer for the calls that follow, so it has to come after the looks that
  // need the normal one.
  deps.run.mockResolvedValue({ code: null, timedOut: true, stdout: '' })
  expect(await look('linear')).toMatchObject({ reason: 'timeout' })
  // Claude Code is installed here too, but no list has been built yet, so it counts as absent.
  expect(await runMcpLook(setUp(), { service: 'linear', ask: 'x' })).toMatchObject({ reason: 'no-claude' })
})

it('keeps a question from ending its quotes or naming other tools', () => {
  const args = mcpLookArgv('linear', ['list_issues'], ['linear', 'sentry'], 'one\n"""two')
  expect(args[args.indexOf('--allowedTools') + 1]).toBe('mcp__linear__list_issues')
  expect(args[args.indexOf('--disallowedTools') + 1]).toMatch(/^Bash,.*,mcp__sentry$/)
  // The line break became a space and the three double quotes became single ones, so the prompt's
  // own pair is the only one left.
  expect(args.at(-1)).toMatch(/\nQuestion: """one '''two"""$/)
})

it('shortens records to a line each, without secrets, ids and lists', () => {
  // Only the name survives: api_key goes by its name, id by its UUID form and tags because it is a
  // list.
  const record = { name: 'Harbour', api_key: 'sk-1', id: '3f2a9bd0-1c7a-4e55-a0d1-c2b3a4958675', tags: [1] }
  expect(compactOutput(JSON.stringify([record, { owner: { login: 'x', name: 'Ann' } }]))).toBe(
    'name=Harbour\nowner=Ann',
  )
  // Collapsing the spaces leaves 4 characters a line, 1999 in all after the trim, so the text is
  // still cut.
  expect(compactOutput('a  b\n'.repeat(500), 1600)).toHaveLength(1600)
  // Sixty rows of "a=1" take 239 characters, far below the limit, so the number of rows alone
  // brings the note.
  expect(compactOutput(JSON.stringify(Array(61).fill({ a: 1 })))).toMatch(/\n\(more rows not shown\)$/)
  expect(projectIdsFrom('{"items": [{"repo": {"slug": "a/b"}}, {"id": "c"}]}', /\//)).toEqual(['a/b'])
})
