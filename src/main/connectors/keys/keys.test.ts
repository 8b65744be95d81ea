import { beforeEach, expect, it, vi } from 'vitest'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import { ConnectorAuthError, ReauthRequired } from '../contract/errors.ts'
import type { ConnectorSession, ToolResult } from '../contract/session.ts'
import { errorReason } from './error-reason.ts'
import { keyMask } from './key-mask.ts'
import { keySafeSession } from './key-safe-session.ts'
import { createPastedKeys } from './pasted-keys.ts'

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))

const KEY = 'correct-horse-battery'
const LINE = 'MIGTAgEAMBMGByqGSM49AgEG'
const PEM_SECRET = JSON.stringify({
  keyId: 'ABC1234567',
  privateKey: `-----BEGIN PRIVATE KEY-----\n${LINE}\n-----END PRIVATE KEY-----`,
})

function sessionThat(answers: () => ToolResult, readSecret: () => string | null) {
  const inner = { callTool: async () => answers() } as unknown as ConnectorSession
  return keySafeSession(inner, readSecret)
}
const textResult = (text: string): ToolResult => ({ content: [{ type: 'text', text }] })

it.each([
  ['the key', KEY, `You sent ${KEY}.`, 'You sent [key-redacted].'],
  ['one line of a stored private key', PEM_SECRET, `key: ${LINE}`, 'key: [key-redacted]'],
  ['a short key as a whole', 'hunter', 'hunter', '[key-redacted]'],
  ['the key of another service', KEY, `ghp_${'a1'.repeat(18)}`, '[key-redacted]'],
])('keeps %s out of a result', async (_name, secret, text, clean) => {
  const session = sessionThat(
    () => textResult(text),
    () => secret,
  )
  expect(await session.callTool('read', {})).toEqual(textResult(clean))
})

it('returns ids, hashes and cursors as they came', async () => {
  const result = textResult(
    '{"sha":"3f2a9bd01c7a4e55f0d1c2b3a4958675ffeedd01","next_page_token":"Y3Vyc29yOnYyOpHOAA"}',
  )
  const session = sessionThat(
    () => result,
    () => KEY,
  )
  expect(await session.callTool('read', {})).toBe(result)
})

it('scrubs the key that was stored before a call and the one after it, also when one is unreadable', async () => {
  const secrets = ['first-key-0001', 'second-key-0002']
  const replaced = sessionThat(
    () => textResult('first-key-0001 second-key-0002'),
    () => secrets.shift()!,
  )
  expect(await replaced.callTool('read', {})).toEqual(textResult('[key-redacted] [key-redacted]'))

  let reads = 0
  const locked = sessionThat(
    () => textResult(KEY),
    () => {
      if (reads++ > 0) throw new Error('locked')
      return KEY
    },
  )
  expect(await locked.callTool('read', {})).toEqual(textResult('[key-redacted]'))
})

it('scrubs an error and keeps its class', async () => {
  const session = sessionThat(
    () => {
      throw new ReauthRequired(`The key ${KEY} was refused.`)
    },
    () => KEY,
  )
  const error = await session.callTool('read', {}).catch((thrown) => thrown)
  expect(error).toBeInstanceOf(ReauthRequired)
  expect(error.message).toBe('The key [key-redacted] was refused.')
  expect(error.stack).not.toContain(KEY)
})

it.each([
  ['0123456789', '•••• 6789'],
  ['012345678', '••••'],
  [PEM_SECRET, '•••• 4567'],
])('masks %s as %s', (pasted, mask) => {
  expect(keyMask(pasted)).toBe(mask)
})

it.each<[unknown, string]>([
  [
    new ConnectorAuthError('The server returned 401 for ann@example.com', 'denied'),
    'ConnectorAuthError denied http=401',
  ],
  [Object.assign(new TypeError('fetch failed'), { code: 'has a blank' }), 'TypeError'],
  [Object.assign(new Error('x'), { status: 503 }), 'Error http=503'],
  ['a text', 'error'],
])('names the reason of %s without its message', (error, reason) => {
  expect(errorReason(error)).toBe(reason)
})

const entry = (changes: Partial<ConnectorCatalogEntry> = {}): ConnectorCatalogEntry => ({
  id: 'vercel',
  name: 'Host',
  icon: 'mcp',
  group: 'development',
  endpoint: 'https://api.host.com/',
  authModes: ['static'],
  staticKey: { label: 'Key', help: '', verifyUrl: 'https://api.host.com/me' },
  ...changes,
})

function pastedKeys(status: number) {
  const calls: [string, RequestInit | undefined][] = []
  const send = async (address: unknown, init?: RequestInit) => {
    calls.push([String(address), init])
    if (status === 0) throw new Error('offline')
    return new Response(null, { status })
  }
  const checkKey = vi.fn(async () => ({ secret: 'both', endpoint: 'https://eu.host.com' }))
  const keys = createPastedKeys({
    vendors: new Map([['pair', { session: vi.fn(), checkKey }]]),
    fetchFor: () => send as typeof fetch,
    probe: (fetchImpl, endpoint, key) => fetchImpl(endpoint, { headers: { key } }),
    problem: (_name, code) =>
      code === 200 ? undefined : new ConnectorAuthError(`Refused ${code}.`, 'denied'),
  })
  return { keys, calls, checkKey }
}

it('checks a key at the address that the service names, or by opening its MCP server', async () => {
  const { keys, calls } = pastedKeys(200)
  expect(await keys.check(entry(), KEY)).toEqual({ secret: KEY })
  await keys.check(entry({ staticKey: { label: 'Key', help: '', mcp: true } }), KEY)
  await keys.check(entry({ staticKey: { label: 'Key', help: '' } }), KEY)
  expect(calls).toMatchObject([
    ['https://api.host.com/me', { headers: { Authorization: `Bearer ${KEY}` }, redirect: 'error' }],
    ['https://api.host.com/', { headers: { key: KEY } }],
  ])
  for (const pasted of ['two words', 'x'.repeat(513)])
    await expect(keys.check(entry(), pasted)).rejects.toThrow('That key did not work.')
  await expect(pastedKeys(401).keys.check(entry(), KEY)).rejects.toThrow('Refused 401.')
  await expect(pastedKeys(0).keys.check(entry(), KEY)).rejects.toThrow(
    'Could not reach Host to check the key.',
  )
})

it('reads a key of several values, and names the one that is missing', async () => {
  const { keys, checkKey } = pastedKeys(200)
  const fields = [
    { id: 'site', label: 'Site name' },
    { id: 'key', label: 'Key' },
  ]
  const pair = entry({ id: 'pair', staticKey: { label: 'Key', help: '', fields } })
  const check = (values: unknown) => keys.check(pair, JSON.stringify(values))
  expect(await check({ site: ' shop ', key: 'k', other: 1 })).toEqual({
    secret: 'both',
    endpoint: 'https://eu.host.com',
  })
  expect(checkKey).toHaveBeenCalledWith({ site: 'shop', key: 'k' }, expect.anything())
  await expect(check(['shop'])).rejects.toThrow('Fill in every field to connect Host.')
  await expect(check({ site: 'shop', key: ' ' })).rejects.toThrow('Fill in Key to connect Host.')
  await expect(check({ site: 'x'.repeat(4097), key: 'k' })).rejects.toThrow('Site name is too long.')
})

it('revokes a key only where the service lets a key revoke itself', async () => {
  const { keys, calls } = pastedKeys(200)
  const revocable = { staticKey: { label: 'Key', help: '', revoke: 'vendor-api' as const } }
  expect(await keys.revoke(entry(revocable), KEY)).toBe(true)
  expect(calls).toMatchObject([['https://api.host.com/v3/user/tokens/current', { method: 'DELETE' }]])
  expect(await keys.revoke(entry(), KEY)).toBe(false)
  expect(await keys.revoke(entry({ ...revocable, id: 'other' }), KEY)).toBe(false)
  expect(await pastedKeys(0).keys.revoke(entry(revocable), KEY)).toBe(false)
})
