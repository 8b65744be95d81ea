/*
 * Checks the helpers that turn a package manager's output and surroundings into short text for a
 * worker: causes of a failure, version ranges, install notices, lifecycle scripts, the reach of
 * the registry and the cutting of long output. Cases that depend on a manifest write a real
 * package.json into a temporary folder, because the helpers take a folder and read the file
 * themselves. The registry case opens a real local socket.
 */
import { writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { boundOutput, boundText } from './bound-output.ts'
import { satisfiesRange } from './engines.ts'
import { explainCommandFailure } from './explain-failure.ts'
import { lifecycleScripts, stripInstallNoise } from './install-notices.ts'
import { registryReachable } from './registry-probe.ts'

const projectWith = (manifest: object): string => {
  const root = tempFolder()
  writeFileSync(join(root, 'package.json'), JSON.stringify(manifest))
  return root
}

// In the first row both the disk and the refused-start patterns match, but ENOSPC suppresses the
// second sentence. The pattern is anchored and allows exactly two more sentences after the free
// space, so an added explanation would fail it. The last row expects an empty string, since an
// assertion failure lies within the project.
it.each([
  [
    'npm ERR! code ENOSPC\nOperation not permitted',
    [/^The disk is full: pnpm ran out of space \(ENOSPC\), and 1\.2 GB is free now\.[^.]*\.[^.]*\.$/],
  ],
  ['Error: spawn /usr/bin/git EPERM', [/refused to start pnpm.*managed by an organization/]],
  ['read ECONNRESET\nBad CPU type in executable', [/could not reach the network.*different processor/]],
  ['npm warn EBADENGINE Unsupported engine', [/needs node >=22 \(this Mac has node 20\.11\.1\)\. A build/]],
  ['AssertionError: expected 2 to be 3', [/^$/]],
])('explains "%s"', (text, [pattern]) => {
  // Node.js 20.11.1 misses ">=22" while npm 10.2.0 meets ">=9", so the message must name node
  // alone; a second miss would put " and " where the pattern has its full stop.
  const root = projectWith({ engines: { node: '>=22', npm: '>=9' } })
  const versions = { node: '20.11.1', npm: '10.2.0' }
  expect(
    explainCommandFailure(text, { command: '/usr/local/bin/pnpm', freeBytes: 1.2e9, root, versions }),
  ).toMatch(pattern!)
})

it.each([
  ['20.11.1', '^18 || ^20', true],
  ['20.11.1', '>= 18', true],
  ['18.5.0', '<=18', true],
  ['20.11.1', '18.x', false],
  ['20', '>=18', undefined],
  ['20.1.0', 'lts/*', undefined],
])('finds that %s satisfies "%s": %s', (version, range, satisfies) => {
  expect(satisfiesRange(version, range)).toBe(satisfies)
})

it("leaves out npm's notices and keeps what the install did", () => {
  const output = `added 53 packages, and audited 54 packages in 8s

7 packages are looking for funding
  run \`npm fund\` for details

5 vulnerabilities (1 moderate, 4 high)

To address all issues (including breaking changes), run:
  npm audit fix --force

Run \`npm audit\` for details.
`
  // The 5 comes from the first dropped line that holds a count.
  expect(stripInstallNoise(output)).toMatch(
    /^added 53 packages, and audited 54 packages in 8s\n\[Jarn left out .* notices \(5 reported vulnerabilities in dependencies\)\./,
  )
  expect(stripInstallNoise('Done in 10s using pnpm v10.34.10')).toBe('Done in 10s using pnpm v10.34.10')
})

// The manifest names prepare first, yet postinstall must come out first, as npm runs it. The test
// script is left out, and the 500 characters are cut to 160.
it('lists the scripts that an install runs, in their order', () => {
  const root = projectWith({ scripts: { prepare: ' husky ', postinstall: 'x'.repeat(500), test: 'vitest' } })
  expect(lifecycleScripts(root)).toEqual([`postinstall: ${'x'.repeat(160)}`, 'prepare: husky'])
})

it('finds a registry that answers, and names what fails', async () => {
  // Port 0 lets the system pick a free port. A bare TCP server is enough, since the probe connects
  // without sending a request.
  const server = createServer().listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const { port } = server.address() as { port: number }
  const probe = (env: Record<string, string>) => registryReachable({ env })
  const registry = { npm_config_registry: `http://127.0.0.1:${port}/npm/` }
  expect(await probe(registry)).toEqual({ ok: true })
  await new Promise((resolve) => server.close(resolve))
  const detail = `127.0.0.1:${port} refused the connection (ECONNREFUSED)`
  expect(await probe(registry)).toEqual({ ok: false, detail })
  // The proxy takes the registry's place as the probed address, so the closed port yields the same
  // detail.
  expect(await probe({ HTTPS_PROXY: `http://127.0.0.1:${port}` })).toEqual({ ok: false, detail })
  expect(await probe({ npm_config_registry: 'nonsense' })).toEqual({ ok: true })
})

it('keeps the start and the end of a long output, and says where all of it is', () => {
  const text = Array.from({ length: 2000 }, (_, line) => `line ${line}`).join('\n')
  // Head and tail hold 10,000 of 18,889 characters, so the middle is gone before the limit
  // applies.
  const bounded = boundOutput(text.slice(0, 5000), text.slice(-5000), text.length, '/logs/1.txt', 4000)
  expect(bounded.length).toBeLessThanOrEqual(4000)
  const [, start = '', omitted, end = ''] =
    /^(.*)\n\n\[\.\.\. (\d+) characters truncated; complete output in \/logs\/1\.txt \.\.\.\]\n\n(.*)$/s.exec(
      bounded,
    )!
  expect(text.startsWith(start) && text.endsWith(end)).toBe(true)
  expect(start.length + Number(omitted) + end.length).toBe(text.length)
  // The two pieces share 4 + 4 - 6 = 2 characters, so "cd" must not appear twice.
  expect(boundOutput('abcd', 'cdef', 6)).toBe('abcdef')
  expect(boundText(text, text.length)).toBe(text)
})
