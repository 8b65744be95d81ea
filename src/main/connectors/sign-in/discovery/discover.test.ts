/*
 * Checks discovery end to end against an in-memory `fetch` that answers by exact address, so no
 * request leaves the test. The first test and the first table cover the searches that must end in
 * a usable sign-in server, the second table the ones that must stop with a given message. The
 * cases start from one complete set of documents and replace or add single entries, or leave
 * documents out to force a later step of the search. The last test reads a challenge header on its
 * own.
 */
import { expect, it } from 'vitest'
import { parseWwwAuthenticate } from './challenge.ts'
import { discover } from './discover.ts'

const ENDPOINT = 'https://mcp.notes.com/v1/mcp'
const ISSUER = 'https://auth.notes.com/main'
const AT = 'https://mcp.notes.com/.well-known/oauth-protected-resource'

const server = (changes: object = {}, issuer = ISSUER) => ({
  issuer,
  authorization_endpoint: 'https://auth.notes.com/authorize',
  token_endpoint: 'https://auth.notes.com/token',
  code_challenge_methods_supported: ['S256'],
  ...changes,
})
/**
 * The plain http server comes first on purpose: discovery has to skip it and take the first https
 * one.
 */
const resource = (changes: object = {}) => ({
  resource: ENDPOINT,
  authorization_servers: ['http://auth.notes.com', ISSUER],
  ...changes,
})
/**
 * The well-known part goes between host and path, so the issuer's `/main` ends up last.
 */
const METADATA = 'https://auth.notes.com/.well-known/oauth-authorization-server/main'
const WHOLE = { [`${AT}/v1/mcp`]: resource(), [METADATA]: server() }

/** Serves the documents, and refuses a call without a token with this challenge. */
const serving =
  (documents: Record<string, unknown>, challenge = 'Bearer scope="read write"'): typeof fetch =>
  async (address) =>
    String(address) === ENDPOINT
      ? new Response('', { status: 401, headers: { 'www-authenticate': challenge } })
      : String(address) in documents
        ? Response.json(documents[String(address)])
        : new Response('', { status: 404 })

it('finds the secure sign-in server that the resource names', async () => {
  expect(await discover(serving(WHOLE), ENDPOINT)).toMatchObject({
    resource: { resource: ENDPOINT },
    server: { issuer: ISSUER, token_endpoint: 'https://auth.notes.com/token' },
    challengeScope: 'read write',
  })
})

/**
 * This names a document on another origin than the endpoint, so discovery must fall back to the
 * well-known addresses. The next challenge names one on the endpoint's own origin, which is read
 * first.
 */
const elsewhere = 'Bearer resource_metadata="https://evil.com/resource"'
const named = `Bearer resource_metadata="https://mcp.notes.com/resource"`
const ORIGIN = 'https://mcp.notes.com'
const ORIGIN_METADATA = `${ORIGIN}/.well-known/oauth-authorization-server`

it.each([
  [
    'ignores a document on another host',
    { ...WHOLE, 'https://evil.com/resource': resource({ authorization_servers: ['https://evil.com'] }) },
    elsewhere,
  ],
  [
    'takes the document that the challenge names',
    { ...WHOLE, 'https://mcp.notes.com/resource': resource() },
    named,
  ],
  [
    'takes a resource that covers the endpoint',
    { ...WHOLE, [`${AT}/v1/mcp`]: resource({ resource: `${ORIGIN}/v1/` }) },
  ],
  [
    "passes over the host's document about another issuer",
    {
      [AT]: resource(),
      'https://auth.notes.com/.well-known/oauth-authorization-server': server({}, 'https://auth.notes.com'),
      [`${ISSUER}/.well-known/openid-configuration`]: server(),
    },
  ],
  ['forgives a closing slash', { ...WHOLE, [METADATA]: server({ issuer: `${ISSUER}/` }) }],
  ['takes the endpoint for its own sign-in server', { [ORIGIN_METADATA]: server({}, ORIGIN) }],
])('%s', async (_name, documents, challenge = undefined as string | undefined) => {
  const { server: found, resource: covered } = await discover(serving(documents, challenge), ENDPOINT)
  // The servers in these rows share one token endpoint, so it tells that a server was found,
  // whichever address it came from.
  expect(found.token_endpoint).toBe('https://auth.notes.com/token')
  expect(ENDPOINT).toContain(covered.resource)
})

// A wrong resource at the first address ends the search, although the host-wide document would
// fit. When the challenge names a document that can't be read, the endpoint's own origin is not
// tried as a sign-in server, even though it publishes metadata here.
it.each([
  [
    'a different resource',
    { ...WHOLE, [`${AT}/v1/mcp`]: resource({ resource: 'https://mcp.notes.com/v2' }), [AT]: resource() },
  ],
  ['did not publish its sign-in details', {}],
  ['did not publish its sign-in details', { [ORIGIN_METADATA]: server({}, ORIGIN) }, named],
  [
    'named no secure sign-in server',
    { [AT]: resource({ authorization_servers: ['http://auth.notes.com'] }) },
  ],
  ['identified itself as a different issuer', { ...WHOLE, [METADATA]: server({ issuer: `${ISSUER}2` }) }],
  [
    'does not support PKCE',
    { ...WHOLE, [METADATA]: server({ code_challenge_methods_supported: ['plain'] }) },
  ],
  [
    'did not publish its sign-in server details',
    { ...WHOLE, [METADATA]: server({ token_endpoint: 'http://auth.notes.com' }) },
  ],
])('stops when the service %s', async (message, documents, challenge = undefined as string | undefined) => {
  await expect(discover(serving(documents, challenge), ENDPOINT)).rejects.toThrow(message)
})

it('reads the parameters of a challenge', () => {
  // The comma and `c=d` stand inside the quotes, so they must stay part of `realm` and not become
  // a parameter. `Error` shows that names are put in lower case.
  const header = 'Bearer realm="a \\"b\\", c=d", Error=insufficient_scope, scope="x y"'
  expect([...parseWwwAuthenticate(header)!.params]).toEqual([
    ['realm', 'a "b", c=d'],
    ['error', 'insufficient_scope'],
    ['scope', 'x y'],
  ])
  // A header that starts with a quote has no scheme, so there is no challenge at all.
  expect(parseWwwAuthenticate('"Bearer"')).toBeUndefined()
})
