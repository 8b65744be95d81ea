/*
 * Tests the debug server in layers: first the header check on its own, then the token file, then a
 * real server called over HTTP. Each test gets a fresh folder. The server tests read the token
 * from its file, as a caller would, and use fake windows in place of real pages.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { debugRequestRejection } from './request.ts'
import { pageRoutes } from './routes/pages.ts'
import { startDebugServer } from './server.ts'
import { debugTokenMatches, removeDebugServerToken, writeDebugTokenFile } from './token.ts'

let folder: string
const modeOf = (path: string) => statSync(path).mode & 0o777

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-debug-'))
  // Stubbed for each test, so the result doesn't depend on the shell that runs it.
  vi.stubEnv('JARN_DEBUG', '1')
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // Vitest runs a function returned from beforeEach as the cleanup after that test.
  return () => {
    vi.unstubAllEnvs()
    vi.restoreAllMocks()
    rmSync(folder, { recursive: true })
  }
})

// Each row gives the headers that differ from an acceptable request, the method, and the expected
// code and error. An undefined code means that the request is let through. The rows with two
// faults also fix the order of the checks: a foreign host without a token gets 403, not 401.
test.each([
  [{ host: '127.0.0.1:1', origin: 'null' }, 'GET', 403, 'browser requests are not accepted'],
  [{ host: '127.0.0.1:1', referer: '' }, 'GET', 403, 'browser requests are not accepted'],
  [{ host: ' ' }, 'GET', 403, 'host required'],
  [{ host: 'jarn.example:1', token: undefined }, 'GET', 403, 'host not allowed'],
  [{ host: '[::1' }, 'GET', 403, 'host not allowed'],
  [{ host: '[::1]:1', token: undefined }, 'GET', 401, ''],
  [{ token: '' }, 'GET', 401, ''],
  [{ token: 'secreT' }, 'GET', 401, ''],
  [{ host: 'LOCALHOST:1', token: ' secret\n' }, 'GET', undefined, undefined],
  [
    { 'content-length': '5', 'content-type': 'text/plain' },
    'post',
    415,
    'content-type must be application/json',
  ],
  [{ 'transfer-encoding': 'chunked' }, 'PUT', 415, 'content-type must be application/json'],
  [
    { 'content-length': '5', 'content-type': ' Application/JSON; charset=utf-8' },
    'POST',
    undefined,
    undefined,
  ],
  [{ 'content-length': '0' }, 'POST', undefined, undefined],
  [{ 'content-length': 'many' }, 'POST', undefined, undefined],
  [{ 'content-length': '5' }, 'GET', undefined, undefined],
])('a request with %j by %s is answered %s %s', (given, method, code, error) => {
  // A default also applies to an explicit undefined, so the `in` test tells the cases apart: a row
  // with `token: undefined` sends no token, and a row that doesn't mention it sends the right one.
  const { token = 'token' in given ? undefined : 'secret', ...headers } = given as Record<string, string>
  // The row's headers come last, so that they can replace the default host.
  const all = { host: '127.0.0.1', 'x-jarn-debug-token': token, ...headers }
  // For an accepted request `code && …` is undefined, which is what the check must then return.
  expect(debugRequestRejection(all, method, 'secret')).toEqual(code && { code, error })
})

test('refuses an empty token when none is set', () => {
  // The middle case matters because a single space is not empty until it is trimmed.
  expect([debugTokenMatches('', ''), debugTokenMatches(' ', ''), debugTokenMatches(undefined, 'a')]).toEqual([
    false,
    false,
    false,
  ])
})

test('writes the token readable only by this user, and follows no link', () => {
  const secret = join(folder, 'deep', 'er')
  const elsewhere = join(folder, 'elsewhere')
  writeFileSync(elsewhere, 'mine')
  mkdirSync(secret, { recursive: true })
  // Starts with a folder that others can enter, to show that the write tightens an existing one.
  chmodSync(secret, 0o755)
  // The link sits exactly where the token goes. The write must replace the link and leave its
  // target as it was.
  symlinkSync(elsewhere, join(secret, 'debug-token'))
  const path = writeDebugTokenFile(secret, 'one')
  // A second start must replace the earlier token under the same path.
  expect(writeDebugTokenFile(secret, 'two')).toBe(path)
  expect(readFileSync(path, 'utf8')).toBe('two\n')
  expect(readFileSync(elsewhere, 'utf8')).toBe('mine')
  // The listing also proves that no temporary file stays behind.
  expect([modeOf(secret), modeOf(path), readdirSync(secret)]).toEqual([0o700, 0o600, ['debug-token']])

  symlinkSync(secret, join(folder, 'link'))
  expect(() => writeDebugTokenFile(join(folder, 'link'), 'x')).toThrow('debug token dir is a symlink')
  rmSync(path)
  // A folder with something in it can't be replaced by a file, so the write fails. The listing
  // afterwards shows that the temporary file was removed all the same.
  mkdirSync(path)
  writeFileSync(join(path, 'in the way'), '')
  expect(() => writeDebugTokenFile(secret, 'x')).toThrow()
  expect(readdirSync(secret)).toEqual(['debug-token'])
})

/** Starts the server as at start-up, and returns a function that calls it with the token. */
async function startServer(window: Partial<AppWindow> | null = null, port = 0) {
  const getWindow = () => window as AppWindow | null
  const routes = pageRoutes({
    getCharacterWindow: getWindow,
    // Leaves the stage without a window, so one server can show both a working page and a missing
    // one.
    getStageWindow: () => null,
    getIslandWindow: getWindow,
  })
  // Port 0 lets the system pick a free port, so parallel runs don't collide.
  const taken = await startDebugServer({ folder: join(folder, 'debug'), routes, port })
  const token = taken === undefined ? '' : readFileSync(join(folder, 'debug', 'debug-token'), 'utf8').trim()
  // No body means GET. An object is sent as JSON and a string as it stands, which allows malformed
  // bodies. Given headers come last and can replace the right token.
  return async (path: string, body?: object | string, headers: Record<string, string> = {}) => {
    const response = await fetch(`http://127.0.0.1:${taken}${path}`, {
      method: body === undefined ? 'GET' : 'POST',
      headers: { 'x-jarn-debug-token': token, 'content-type': 'application/json', ...headers },
      body: typeof body === 'object' ? JSON.stringify(body) : body,
    })
    return [response.status, await response.json()]
  }
}

test('lets a caller with the token drive the pages, and removes the token at exit', async () => {
  // Echoes the script in place of running it, so a reply shows exactly what would have reached the
  // page. Two scripts are special: one throws, and one returns a BigInt.
  const run = vi.fn(async (js: string) => {
    if (js === 'fail()') throw new Error('fail is not defined')
    return js === '1n' ? 1n : js
  })
  // An object, so that the test can hide the window while the server is running.
  const visible = { now: true }
  const call = await startServer({
    page: { run, isDestroyed: () => false } as never,
    isDestroyed: () => false,
    isVisible: () => visible.now,
  })
  // The token is right here, so the Origin header alone causes the refusal.
  expect(await call('/traces', undefined, { origin: 'http://evil.test' })).toEqual([
    403,
    { ok: false, error: 'browser requests are not accepted' },
  ])
  expect(await call('/traces', undefined, { 'x-jarn-debug-token': 'x' })).toEqual([
    401,
    { ok: false, error: '' },
  ])
  expect(await call('/traces')).toMatchObject([200, { ok: true, traces: [] }])
  expect(await call('/character-eval', { js: '1 + 1' })).toEqual([200, { ok: true, result: '1 + 1' }])
  expect(await call('/character-eval', { js: 'fail()' })).toEqual([
    500,
    { ok: false, error: 'fail is not defined' },
  ])
  // JSON.stringify throws on a BigInt. Because that happens before the headers go out, the caller
  // still gets a proper 500.
  expect(await call('/character-eval', { js: '1n' })).toMatchObject([500, { ok: false }])
  // An unreadable body counts as one without fields, so the route reports the missing script and
  // not a parse error.
  expect(await call('/character-eval', 'no json')).toEqual([400, { ok: false, error: 'no js' }])
  expect(await call('/stage-eval', { js: '1' })).toEqual([503, { ok: false, error: 'no stage window' }])
  visible.now = false
  expect(await call('/island-eval', { js: '1' })).toEqual([409, { ok: false, error: 'island hidden' }])
  // Without a body the call is a GET, and routes are looked up by method and path together.
  expect(await call('/character-eval')).toEqual([404, { ok: false, error: 'no such route' }])

  // The fake page returns the script it was given, so `value` holds the generated code and not a
  // stored value.
  const script = (value: unknown) => call('/storage', { key: 'a.b', value }).then(([, body]) => body.value)
  // The quote in the value must arrive escaped, or it would end the string literal early.
  expect(await script('it"s')).toBe('localStorage.setItem("a.b", "it\\"s"); localStorage.getItem("a.b")')
  expect(await script(42)).toContain('setItem("a.b", "42")')
  expect(await script(null)).toContain('removeItem("a.b")')
  expect(await call('/storage', { key: 'a b' })).toEqual([
    400,
    { ok: false, error: 'key must match [A-Za-z0-9_.:-]{1,64}' },
  ])

  removeDebugServerToken(join(folder, 'debug'))
  expect(existsSync(join(folder, 'debug', 'debug-token'))).toBe(false)
})

test('takes another port when one is in use, and fails when the folder is invalid', async () => {
  const other = createServer().listen(0, '127.0.0.1')
  // The address is null until the server listens, so the port can't be read before this.
  await soon.passes(() => expect(other.listening).toBe(true))
  const call = await startServer(null, (other.address() as { port: number }).port)
  // A reply from this server's own routes shows that it runs on a port other than the occupied
  // one.
  expect(await call('/character-eval', { js: '1' })).toEqual([
    503,
    { ok: false, error: 'no character window' },
  ])
  other.close()

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A plain file where the folder should be makes the token write fail. Start-up must then warn
  // once and return undefined, not throw.
  writeFileSync(join(folder, 'file'), '')
  expect(await startDebugServer({ folder: join(folder, 'file'), routes: {} })).toBeUndefined()
  expect(warn).toHaveBeenCalledTimes(1)
})
