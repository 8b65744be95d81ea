/*
 * Checks how dev servers are found and named: addresses read from text, a port probed, one report
 * for each address, project names in the registry, and the listing of listening sockets. Only the
 * probe test opens real sockets. The others pass in their own probe, sleep or run functions, so
 * they need neither a running server nor lsof.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { sampleSession } from '../../../shared/coding/session.testing.ts'
import { createDevServerDetector } from './detector.ts'
import { createLiveDevServers } from './listening.ts'
import { isServing } from './probe.ts'
import { createDevServerRegistry, devServerPromptLine } from './registry.ts'
import { extractDevServerUrl } from './server-url.ts'

it.each([
  ['  VITE v7  ready in 300 ms\n\n  ➜  Local:   http://localhost:5173/\n', 'http://localhost:5173/'],
  ['\x1b[1mready\x1b[0m - started server on http://localhost:\x1b[32m3000\x1b[0m.', 'http://localhost:3000/'],
  ['Local: http://localhost:3000\n Local: http://localhost:3001', 'http://localhost:3001/'],
  ['Serving on http://0.0.0.0:8000/ (Press CTRL+C to quit)', 'http://localhost:8000/'],
  ['{"text":"The dev server is ready at http://127.0.0.1:4000\\nOpen it"}', 'http://127.0.0.1:4000/'],
  [JSON.stringify('Server listening at:\nhttp://localhost:3000\n'), 'http://localhost:3000/'],
  ['The server is ready, see http://localhost:3000/cart', undefined],
  ['fetch failed: http://localhost:3000', undefined],
  ['server at https://example.com:3000/', undefined],
])('finds the dev server in %j', (text, url) => {
  expect(extractDevServerUrl(text)?.url).toBe(url)
})

it('tells whether a port answers', async () => {
  // Port 0 lets the system choose a free port. The server listens on IPv4 only, so the refused try
  // at ::1 must not outweigh the answer from 127.0.0.1.
  const server = createServer().listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const url = `http://localhost:${(server.address() as AddressInfo).port}/`
  expect([await isServing(url), await isServing(url.replace('localhost', 'example.com'))]).toEqual([
    true,
    false,
  ])
  // Wait for the close, or the port could still accept the next probe.
  await new Promise((resolve) => server.close(resolve))
  expect(await isServing(url)).toBe(false)
})

it('reports each announced server once, with the folder of the row that names it', async () => {
  const onReady = vi.fn()
  // The first probe fails, so the detector has to go round its waiting loop once before it
  // reports.
  const probe = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true)
  const ingest = createDevServerDetector({ isTaskActive: () => true, onReady, probe, sleep: async () => {} })
  const text = [
    '{"cwd":"/code/blog","text":"Hello"}',
    JSON.stringify({ cwd: '/code/shop', text: 'ready: Local http://localhost:\x1b[1m3000\x1b[22m/' }),
  ].join('\n')
  await ingest(text, 'a.jsonl')
  await ingest(text, 'a.jsonl')
  const server = {
    url: 'http://localhost:3000/',
    port: 3000,
    transcriptFile: 'a.jsonl',
    projectPath: '/code/shop',
  }
  expect(onReady.mock.calls).toEqual([[server, true]])
})

it('names a server after its session, or after the other project that serves there now', async () => {
  // 3002 never answers, so it is noted but missing from both lists of names.
  const registry = createDevServerRegistry({ probe: async (url) => !url.includes('3002') })
  registry.noteDevServerReady({ url: 'http://localhost:3000/', port: 3000, sessionId: 'session-1' })
  registry.noteDevServerReady({
    url: 'http://localhost:3001/',
    port: 3001,
    sessionId: 'session-1',
    projectPath: '/code/api',
  })
  registry.noteDevServerReady({ url: 'http://localhost:3002/', port: 3002 })
  registry.attributeDevServers([sampleSession()])
  const names = async () => (await registry.listLiveDevServers()).map(({ projectName }) => projectName)
  expect(await names()).toEqual(['shop', 'api'])
  expect(devServerPromptLine(await registry.listLiveDevServers())).toMatch(
    /: shop at http:\/\/localhost:3000\/, api at .*3001\/\. They/,
  )
  // /code/blog is unrelated to the project noted for 3000 and replaces it. /code/api/server lies
  // within /code/api, so that server keeps the name api.
  registry.attributeDevServers(
    [sampleSession()],
    [
      { url: 'http://localhost:3000/', cwd: '/code/blog' },
      { url: 'http://localhost:3001/', cwd: '/code/api/server' },
    ],
  )
  expect(await names()).toEqual(['blog', 'api'])
})

it('lists the dev servers that listen on this Mac as places', async () => {
  // Only port 3000 should remain, once, although it has two sockets. The commands postgres and
  // Google Chrome He are not those of dev servers, and port 80 is below 1024.
  const sockets =
    'p7\ncnode\nf20\nn*:3000\nf21\nn[::1]:3000\np8\ncpostgres\nn127.0.0.1:4000\np5\ncGoogle Chrome He\nn*:4100\np9\ncnode\nn*:80\n'
  const run = vi.fn(async (_tool: string, args: readonly string[]) => ({
    code: 0,
    stderr: '',
    stdout: args.includes('cwd') ? 'p7\nfcwd\nn/code/shop\n' : sockets,
  }))
  const { latest, fresh } = createLiveDevServers({ name: 'darwin', run })
  expect(latest()).toEqual([])
  await soon(async () => latest()).toEqual([
    {
      name: 'shop (running dev server)',
      url: 'http://localhost:3000/',
      from: 'site',
      cwd: '/code/shop',
      command: 'node',
    },
  ])
  // A failed reading must reject for its caller, yet not block the next call, which reads anew.
  run.mockRejectedValueOnce(new Error('timeout'))
  await expect(fresh()).rejects.toThrow('timeout')
  expect(await fresh()).toHaveLength(1)
})
