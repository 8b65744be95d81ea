/*
 * Checks how settings are chosen from the environment, the build's defaults, the local service and
 * a service that comes with the package. The same inputs are run as a release and as a development
 * build, because a release drops the overrides. Further tests cover what is derived from the
 * backend's address: its kind, its project reference and the scope that separates sign-ins.
 * Warnings are caught by a spy, so they can be counted and don't reach the output.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  describeConfig,
  type Environment,
  lacksBackend,
  loadConfig,
  sessionScopeOf,
  supabaseEnvOf,
  supabaseRefOf,
} from './configuration.ts'

const publicDefaults = {
  supabaseUrl: 'https://prodref.supabase.co',
  supabaseAnonKey: 'public-anon',
  oauthClientId: 'public-client',
  posthogKey: 'public-posthog',
  posthogHost: 'https://analytics.example',
  sentryDsn: 'https://public@errors.example/1',
  connectorClients: 'mail=public-mail',
}
/**
 * Passes both sources explicitly, so neither the machine's variables nor the build's can change a
 * result.
 */
const load = (environment: Environment, locked = false) => loadConfig({ locked, environment, publicDefaults })

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
// Also clears the recorded warnings, which the test for exactly one warning relies on.
afterEach(() => vi.restoreAllMocks())

// Only the fields named in a row are compared. The rows show two kinds of fallback: an empty key
// gives way to the default, while an empty client id is kept and even beats `OAUTH_CLIENT_ID`. A
// key of blanks isn't empty, so it wins and is then trimmed to nothing.
it.each<[string, Environment, boolean, Partial<ReturnType<typeof load>>]>([
  [
    'a development build',
    {},
    false,
    { supabaseUrl: 'http://127.0.0.1:47810', oauthClientId: 'public-client' },
  ],
  [
    'another local service',
    { JARN_SERVICE_URL: 'http://127.0.0.1:9/' },
    false,
    { supabaseUrl: 'http://127.0.0.1:9' },
  ],
  ['the users’ backend', { JARN_USE_PROD: '1' }, false, publicDefaults],
  ['one trailing slash', { JARN_SUPABASE_URL: ' https://x.y// ' }, false, { supabaseUrl: 'https://x.y/' }],
  [
    'a client id set to nothing',
    { JARN_OAUTH_CLIENT_ID: '', OAUTH_CLIENT_ID: 'x' },
    false,
    { oauthClientId: '' },
  ],
  ['a key set to nothing', { JARN_POSTHOG_KEY: '' }, false, { posthogKey: 'public-posthog' }],
  ['a key of blanks', { JARN_POSTHOG_KEY: '  ' }, false, { posthogKey: '' }],
  [
    'a release, whatever the environment says',
    {
      JARN_SUPABASE_URL: 'https://evil.example',
      JARN_SERVICE_URL: 'https://evil.example',
      JARN_CONNECTOR_CLIENTS: 'mail=evil',
      OAUTH_CLIENT_ID: 'evil',
      JARN_OAUTH_REDIRECT_URI: 'https://evil.example',
      JARN_SENTRY_DSN: 'https://evil.example',
    },
    true,
    { ...publicDefaults, oauthRedirectUri: 'jarn://oauth/callback' },
  ],
])('loads %s', (_, environment, locked, expected) => {
  expect(load(environment, locked)).toMatchObject(expected)
})

// The first two rows differ only in the lock: the same service address counts in a development
// build and is ignored in a release.
it.each([
  ['a release without a backend', {}, { JARN_SERVICE_URL: 'http://127.0.0.1:9' }, true, true],
  [
    'a development build whose environment names one',
    {},
    { JARN_SERVICE_URL: 'http://127.0.0.1:9' },
    false,
    false,
  ],
  ['a release with a backend', { supabaseUrl: 'https://prodref.supabase.co' }, {}, true, false],
])('tells whether %s lacks one', (_, named, environment, locked, lacks) => {
  // The address is emptied first, so a row has a built-in backend only if it names one.
  const defaults = { ...publicDefaults, supabaseUrl: '', ...named }
  expect(lacksBackend({ locked, environment, publicDefaults: defaults })).toBe(lacks)
})

it('keeps a sign-in to the service of the package when its port changes', () => {
  const loadWith = (port: number) => {
    const ownService = {
      url: `http://127.0.0.1:${port}`,
      publicKey: 'key',
      settingsFile: '/data/settings.txt',
    }
    return loadConfig({
      locked: true,
      environment: {},
      publicDefaults: { ...publicDefaults, supabaseUrl: '' },
      ownService,
    })
  }
  expect(loadWith(1)).toMatchObject({ supabaseUrl: 'http://127.0.0.1:1', supabaseAnonKey: 'key' })
  expect(loadWith(1).sessionScope).toBe(loadWith(2).sessionScope)
})

it('lists the missing settings in one warning', () => {
  // The two values go missing in different ways: the empty id is taken as it is, and the blank key
  // is trimmed to nothing. The warning lists them in the order of the checks, not in the order
  // given here.
  load({ JARN_OAUTH_CLIENT_ID: '', JARN_SUPABASE_ANON_KEY: ' ' })
  expect(console.warn).toHaveBeenCalledExactlyOnceWith(
    '[jarn-desktop] missing config: JARN_SUPABASE_ANON_KEY, JARN_OAUTH_CLIENT_ID',
  )
})

it('describes the configuration without any key', () => {
  const environment = { JARN_SUPABASE_URL: 'https://devref.supabase.co', OAUTH_CLIENT_ID: 'client' }
  // The 21 characters are those of the local service's key, since a development build starts from
  // that service even when the address is overridden. The secret shows up only as its length, 4.
  expect(describeConfig(load({ ...environment, JARN_OAUTH_CLIENT_SECRET: 'hush' }), environment)).toEqual([
    'supabase env=custom ref=devref url=https://devref.supabase.co (from env), anonKey=set (21 chars) (built-in default)',
    'oauth clientId=set (6 chars) (from env), clientSecret=set (4 chars), redirect=jarn://oauth/callback',
    'posthog key=set (14 chars) host=set (25 chars)',
    'sentry ON — dsn=set (31 chars) (built-in default)',
  ])
})

// Each row gives the address, its kind, its project reference and its scope. The reference needs
// `.supabase.co` at the very end of the host name, so the fourth address has none and its whole
// host becomes the scope. Local scopes keep the port, and an address that can't be parsed falls
// back to `custom`.
it.each([
  ['https://prodref.supabase.co', 'production', 'prodref', ''],
  ['https://devref.supabase.co', 'custom', 'devref', 'devref'],
  ['http://127.0.0.1:47810', 'local', '', '127.0.0.1:47810'],
  ['https://supabase.co.evil.example', 'custom', '', 'supabase.co.evil.example'],
  ['', 'custom', '', 'custom'],
])('identifies the backend at %s', (url, kind, ref, scope) => {
  expect(supabaseEnvOf(url, publicDefaults.supabaseUrl)).toBe(kind)
  expect(supabaseRefOf(url)).toBe(ref)
  expect(sessionScopeOf(url, publicDefaults.supabaseUrl)).toBe(scope)
})
