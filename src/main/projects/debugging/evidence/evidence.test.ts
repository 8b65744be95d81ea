/*
 * Exercises the collectors of evidence about a broken project, from the command runner up to the
 * plan that combines them. Local commands are real shell scripts in a temporary folder, run
 * through the real runner, so that exit codes, output and child processes are genuine. Deploy
 * cases swap in functions with fixed answers, and site cases ask a local HTTP server while a stub
 * supplies the rendered page. Each case makes its own folders and fakes, so their order does not
 * matter.
 */
import { spawn } from 'node:child_process'
import { chmodSync, utimesSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { delimiter, join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { writeFiles } from '../../../desktop/toolchain/git/git.testing.ts'
import type { RunGh } from '../../../desktop/toolchain/github/run-gh.ts'
import { createBuilds } from './build.ts'
import { collectDeploy } from './deploy.ts'
import { collectEnv } from './env-files.ts'
import { collectDebugEvidence, type DebugSubject } from './evidence.ts'
import { createRunCommand, type RunCommand } from './run-command.ts'
import { collectSite } from './site.ts'

/** Runs the scripts of a folder in place of the user's tools. */
function openTools(scripts: Record<string, string>) {
  const bin = tempFolder()
  writeFiles(
    bin,
    Object.fromEntries(Object.entries(scripts).map(([name, text]) => [name, `#!/bin/sh\n${text}\n`])),
  )
  // The scripts are started by their path, which needs the execute bit.
  for (const name of Object.keys(scripts)) chmodSync(join(bin, name), 0o755)
  return createRunCommand({
    os: { name: 'darwin', spawn: (tool, args, options) => spawn(tool, args, options ?? {}) },
    toolchain: {
      primeLoginPath: async () => {},
      // A name without a script still yields a path, but to a file that does not exist. The case
      // of the absent vercel tool relies on this.
      resolveExecutable: (name) => join(bin, name),
      // The folder comes first in PATH, so a script wins over an installed tool of the same name,
      // while sleep and the like are still found behind it.
      backgroundEnvironment: () => ({ PATH: [bin, process.env.PATH].join(delimiter) }),
    },
  })
}

/**
 * The default package.json has a build script and no dependencies, so collect gets past its check
 * for node_modules. A package.json among the given files replaces it, as the spread comes last.
 */
const project = (files: Record<string, string>) => {
  const folder = tempFolder()
  writeFiles(folder, { 'package.json': '{"scripts":{"build":"vite build"}}', ...files })
  return folder
}

it('runs a program with all that it starts, and tells when it prints', async () => {
  const run = openTools({ node: 'echo "$CI"', npm: 'sleep 60 & sleep 60' })
  const onOutput = vi.fn()
  // Nothing here sets CI, so the 1 comes from the runner itself.
  expect(await run('node', [], { timeoutMs: 20_000, onOutput })).toEqual({ ok: true, out: '1\n', code: 0 })
  expect(onOutput).toHaveBeenCalled()
  // Without its children the program would end only after a minute.
  const stopped = await run('npm', [], { timeoutMs: 1000 })
  // An undefined code is how callers tell a program stopped by the time limit from one that exited
  // with a failure.
  expect([stopped.ok, stopped.code]).toEqual([false, undefined])
  expect(await run('vercel', [], { timeoutMs: 20_000 })).toMatchObject({
    ok: false,
    out: expect.stringMatching(/not found/),
  })
})

it('builds as the terminal does, where warnings are no errors', async () => {
  const run = openTools({
    npm: 'echo "Treating warnings as errors because process.env.CI = $CI"; [ "$CI" = false ]',
  })
  // The script succeeds only if CI is exactly false, so ok proves that the environment of a build
  // wins over the runner's default.
  expect(await createBuilds(run).collect(project({}))).toMatchObject({ ok: true })
})

it('runs one build for two requests, and names the file that breaks it', async () => {
  // The script prints an absolute path through $PWD, yet the expected error names src/main.ts in
  // both file and message, so this also covers the shortening to a path inside the project.
  const run = vi.fn(
    openTools({ pnpm: 'echo "Could not resolve \\"./cart\\" from \\"$PWD/src/main.ts\\""; exit 1' }),
  )
  const folder = project({ 'pnpm-lock.yaml': '' })
  const builds = createBuilds(run)
  // Both calls get to the build before the script has ended, so the second one finds the promise
  // of the first and waits for it.
  const [first] = await Promise.all([builds.collect(folder), builds.collect(folder)])
  expect(first).toMatchObject({
    ok: false,
    command: 'pnpm run build',
    firstError: { file: 'src/main.ts', message: 'src/main.ts imports ./cart, but that file does not exist' },
  })
  expect(run).toHaveBeenCalledTimes(1)
  // A repair has changed files since the build began.
  await Promise.all([
    builds.collect(folder),
    soon(() => run.mock.calls.length)
      .toBe(2)
      .then(() => builds.runBuild(folder)),
  ])
  // One call is the shared build, the second comes from the later collect, and the third from
  // runBuild, which waits for the second to end instead of joining it because that build may have
  // read older files.
  expect(run).toHaveBeenCalledTimes(3)
})

it.each([
  [
    'says that packages are missing',
    { 'package.json': '{"dependencies":{"vite":"8"}}' },
    /^Dependencies are not installed. Run npm/,
  ],
  ['says that there is no build', { 'package.json': '{}' }, /^No build or typecheck script/],
  [
    'mentions an old log that still holds',
    { 'build.log': 'Could not resolve "./cart" from "main.ts"', 'main.ts': '' },
    /^The build passes now, but build.log/,
  ],
  [
    'ignores an old log whose file exists now',
    { 'build.log': 'Could not resolve "./cart" from "main.ts"', 'main.ts': '', 'cart.tsx': '' },
    undefined,
  ],
  [
    'ignores an old log whose file was changed since',
    { 'build.log': 'main.ts(1,2): error TS2322: Wrong', 'main.ts': '' },
    undefined,
  ],
])('%s', async (_, files, note) => {
  const folder = project(files)
  // Only the cases that expect no note get here. A log dated one second after the epoch is older
  // than main.ts by far more than the allowed slack, so its error no longer holds.
  if (note === undefined) utimesSync(join(folder, 'build.log'), 1, 1)
  // The script would pass, yet the first two cases never run it: missing packages and a missing
  // script both end collect earlier.
  const { note: said } = await createBuilds(openTools({ npm: 'exit 0' })).collect(folder)
  if (note) expect(said).toMatch(note)
  else expect(said).toBeUndefined()
})

it('lists the variables that the example expects and no file assigns', async () => {
  // The file .env.production.example is itself an example, so its DATABASE_URL must not count as
  // assigned. Of the two names in the sample, .env.local settles API_KEY, which leaves one.
  const folder = project({
    '.env.sample': '# keys\nexport DATABASE_URL=\nAPI_KEY=x\n',
    '.env.local': 'API_KEY=secret',
    '.env.production.example': 'DATABASE_URL=',
  })
  expect(await collectEnv(folder)).toEqual({
    hasExample: true,
    missingKeys: ['DATABASE_URL'],
    note: 'Your .env is missing 1 key that .env.example expects.',
  })
})

const noNetwork = async () => {
  throw new Error('offline')
}
/**
 * The Vercel cases have to supply this, but the path they take never calls it.
 */
const noGitHub: RunGh = async () => ({ out: '', failure: 'missing' })

it.each([
  [2, true],
  [0, false],
])('asks GitHub whether a project without a folder has workflows: %i', async (total_count, hasActions) => {
  const fetchPublic = vi.fn(async (_address: unknown) => Response.json({ total_count }))
  // This output sends the Vercel reader down its path for an unreadable log, which is where it
  // asks about workflows.
  const run = async () => ({ ok: false, out: 'vercel: command not found', code: 127 })
  const subject = { host: 'vercel', repoUrl: 'https://github.com/ada/shop' }
  expect(await collectDeploy(subject, { run, runGh: noGitHub, fetchPublic })).toMatchObject({ hasActions })
  expect(fetchPublic.mock.calls[0]?.[0]).toMatch(/\/repos\/ada\/shop\/actions\/workflows\?per_page=1$/)
})

// A count of zero must not read as a failure: both zero counts are cut from the first log before
// the search, while "10 errors" stays whole because no word boundary lies between its 1 and 0. The
// empty log matches no state and ends with a note.
it.each([
  ['0 errors, 0 failed\nstatus Ready', { state: 'ready' }],
  ['10 errors in cart.ts', { state: 'error', firstError: '10 errors in cart.ts' }],
  ['Building…', { state: 'building' }],
  ['', { note: expect.stringContaining('could not find') }],
])('reads the deploy log %j', async (log, evidence) => {
  const run = async () => ({ ok: true, out: log, code: 0 })
  // No host is given, so the vercel.app address alone has to lead to Vercel.
  const found = await collectDeploy(
    { liveUrl: 'https://shop.vercel.app' },
    { run, runGh: noGitHub, fetchPublic: noNetwork },
  )
  expect(found).toEqual({ provider: 'vercel', url: 'https://shop.vercel.app', ...evidence })
})

// The first output holds "token" and "login" but none of the phrases of a missing login, so it
// counts as a failed deployment. In the last one the undefined code stands for a command that ran
// out of time.
it.each([
  ['Error: Unexpected token in src/login.tsx', 1, 'error', undefined],
  ['Error: No existing credentials found. Please run `vercel login`', 1, undefined, /not logged in/],
  ['Fetching deployment', undefined, undefined, /did not answer/],
])('tells a failed deployment from one that could not be read: %j', async (out, code, state, note) => {
  const run = async () => ({ ok: false, out, code })
  const found = await collectDeploy(
    { host: 'vercel', name: 'shop' },
    { run, runGh: noGitHub, fetchPublic: noNetwork },
  )
  expect(found.state).toBe(state)
  if (note) expect(found.note).toMatch(note)
})

// The first two subjects expect no command at all, since a name or address that starts with a dash
// would be taken for an option. The last has no repository, so there is no log to ask for.
it.each<[DebugSubject, string[][]]>([
  [{ host: 'vercel', name: '--token=x' }, []],
  [{ host: 'vercel', liveUrl: '--cwd=/' }, []],
  [{ host: 'vercel', name: 'shop' }, [['vercel', 'ls', 'shop']]],
  [
    { repoUrl: 'https://github.com/ada/shop' },
    [
      ['gh', 'run', 'list', '--limit', '5', '--json', 'databaseId,conclusion,name', '--repo', 'ada/shop'],
      ['gh', 'run', 'view', '7', '--log-failed', '--repo', 'ada/shop'],
    ],
  ],
  [{ host: 'netlify' }, []],
])('asks the tool of the host about %j', async (subject, commands) => {
  const calls: string[][] = []
  const run: RunCommand = async (program, args) => {
    calls.push([program, ...args])
    // One answer serves every command: read as a list of runs it holds a failed run with the id 7,
    // which the view command must then ask for.
    return { ok: true, out: '[{"databaseId":7,"conclusion":"failure"}]' }
  }
  const runGh: RunGh = async (args) => run('gh', args, { timeoutMs: 1 })
  await collectDeploy(subject, { run, runGh, fetchPublic: noNetwork })
  expect(calls).toEqual(commands)
})

it('tells a failing server, an empty page and a page that only a browser can show apart', async () => {
  // The script of /empty holds only data and can draw nothing, so that page is blank even without
  // a browser. The one of /app could still fill its root, so without a rendering the result stays
  // inconclusive.
  const pages: Record<string, [number, string]> = {
    '/down': [503, ''],
    '/gone': [404, ''],
    '/empty': [200, '<body><script type="application/json">{}</script></body>'],
    '/text': [200, `<p>${'Things for the home. '.repeat(20)}</p><script src=/a.js></script>`],
    '/app': [200, '<div id=root></div><script src=/a.js></script>'],
  }
  const server = createServer(
    ({ url }, response) => void response.writeHead(pages[url!]![0]).end(pages[url!]![1]),
  )
  // Port 0 lets the system pick a free port, which is read back from the server's address.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const shown = { text: '', media: 0, consoleErrors: ['Uncaught cart is undefined'] }
  // Null stands for a page that no browser could render.
  const look = (path: string, rendered: typeof shown | null = null) =>
    collectSite(site + path, { fetchPublic: fetch, renderPage: async () => rendered })

  expect(await look('/down')).toMatchObject({ backendDown: true })
  // The exact comparison makes sure that a missing page is not also reported as a backend that is
  // down.
  expect(await look('/gone')).toEqual({
    url: `${site}/gone`,
    httpStatus: 404,
    reachable: false,
    blank: false,
  })
  expect(await look('/empty')).toMatchObject({ blank: true, note: 'The page loads but has nothing on it.' })
  expect(await look('/text')).toMatchObject({ blank: false })
  expect(await look('/app')).toMatchObject({ rendered: 'unavailable', inconclusive: true, blank: false })
  expect(await look('/app', shown)).toMatchObject({
    blank: true,
    note: expect.stringMatching(/reported: Uncaught cart is undefined$/),
  })
  // A single media element counts as content, even with no text and an error in the console.
  expect(await look('/app', { ...shown, media: 1 })).toMatchObject({ blank: false, rendered: 'content' })
})

it('gathers what fits the symptom, and goes on when a part fails', async () => {
  const builds = createBuilds(openTools({ npm: 'exit 0' }))
  const deps = {
    run: async () => ({ ok: false, out: '' }),
    runGh: async () => ({ out: '' }),
    builds,
    fetchPublic: fetch,
    renderPage: async () => null,
    readChanges: async () => Promise.reject(new Error('git is missing')),
  }
  const folder = project({})
  // The rejected readChanges becomes an error under its own key, while build and env keep their
  // results.
  expect(await collectDebugEvidence('build-fail', { folder }, deps)).toEqual({
    build: { ok: true, command: 'npm run build' },
    env: { hasExample: false, missingKeys: [] },
    whatChanged: { error: 'git is missing' },
  })
  // This symptom has no hosted plan, so a subject without a folder falls back to the deploy log
  // alone.
  expect(Object.keys(await collectDebugEvidence('build-fail', {}, deps))).toEqual(['deploy'])
})
