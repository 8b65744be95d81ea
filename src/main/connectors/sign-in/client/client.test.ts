/*
 * Covers the three steps that settle as whom and for what Jarn signs in: the choice of scopes, the
 * check of the metadata document, and the choice of a client. Time and network are replaced, so no
 * request leaves the test.
 */
import { expect, it, vi } from 'vitest'
import { CIMD_MISS_TTL_MS, createClientMetadataCheck } from './client-metadata.ts'
import { resolveClient } from './resolve-client.ts'
import { requestScopes } from './scopes.ts'

// Wanted scopes go before those of the challenge, and these before the listed ones. With
// `readOnly`, a wanted scope that isn't listed is dropped, but missed and challenged ones stay.
it.each([
  [{ wanted: ['a b', 'a'], challenge: 'c', listed: ['d'] }, ['a', 'b']],
  [{ challenge: 'c', listed: ['d'] }, ['c']],
  [{ listed: ['d'], supported: ['offline_access'] }, ['d', 'offline_access']],
  [{ wanted: ['read', 'odd'], listed: ['read', 'write'], readOnly: true }, ['read']],
  [{ wanted: ['odd'], listed: ['read', 'write'], readOnly: true }, ['read', 'write']],
  [{ missed: ['read', 'admin'], wanted: ['read'], listed: ['read'], readOnly: true }, ['read', 'admin']],
  [{ challenge: 'admin', listed: ['read'], readOnly: true }, ['admin']],
])('asks for the scopes of %j', (sources, scopes) => {
  expect(requestScopes({ readOnly: false, ...sources })).toEqual(scopes)
})

const DOCUMENT = 'https://jarn.example/client.json'

it('trusts its metadata document only when it answers as itself, and remembers the answer', async () => {
  let [time, id] = [0, 'https://other.example']
  const send = vi.fn<typeof fetch>(async () => Response.json({ client_id: id }))
  const isLive = createClientMetadataCheck(() => time)
  expect(await isLive(send, DOCUMENT)).toBe(false)
  id = DOCUMENT
  // The document would pass now, but the earlier miss is still remembered.
  expect(await isLive(send, DOCUMENT)).toBe(false)
  // The miss was stored at time 0, so it ends exactly here and the document is read again. The
  // call after that is answered from memory, which makes two requests in all.
  time = CIMD_MISS_TTL_MS
  expect(await isLive(send, DOCUMENT)).toBe(true)
  await isLive(send, DOCUMENT)
  expect(send).toHaveBeenCalledTimes(2)
  // Refused for its scheme, before anything is sent.
  expect(await isLive(send, 'http://jarn.example/client.json')).toBe(false)
})

const resolve = (isLive: boolean, registration: object, changes: object = {}) =>
  resolveClient({
    // Only a registration gets here, as the check of the document is replaced below.
    send: async () => Response.json(registration),
    server: {
      ...{
        issuer: 'https://a.com',
        authorization_endpoint: 'https://a.com/a',
        token_endpoint: 'https://a.com/t',
      },
      code_challenge_methods_supported: ['S256'],
      client_id_metadata_document_supported: true,
      registration_endpoint: 'https://a.com/register',
    },
    entry: { name: 'Notes', authModes: ['registered', 'cimd', 'dcr'] },
    clientMetadataUrl: DOCUMENT,
    clientMetadataLive: async () => isLive,
    siteUrl: 'https://jarn.example',
    redirectUri: async () => 'http://127.0.0.1:1/callback',
    ...changes,
  })

it('takes the first way in which the service knows Jarn', async () => {
  const registered = { name: 'Notes', authModes: ['registered', 'dcr'], registeredClientId: ' jarn ' }
  expect(await resolve(true, {}, { entry: registered })).toEqual({ mode: 'registered', clientId: 'jarn' })
  // The entry has no registered client, so its first mode gives nothing and the second is taken.
  expect(await resolve(true, {})).toEqual({ mode: 'cimd', clientId: DOCUMENT })
  const reply = { client_id: 'c', client_secret: 's' }
  expect(await resolve(false, reply)).toEqual({ mode: 'dcr', clientId: 'c', clientSecret: 's' })
  // A reply without `client_id` is no registration, and no mode is left.
  await expect(resolve(false, {})).rejects.toThrow('Notes does not accept Jarn as a sign-in client yet.')
})
