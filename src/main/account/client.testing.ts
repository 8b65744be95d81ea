/*
 * Runs the real SupabaseAuth against a local service, with an in-memory store, mocked surroundings
 * and a clock that stands still until a test moves it. createTestClient joins these pieces.
 * openedPage then picks up the address that a sign-in hands to the mocked openAddress, and
 * submitPage plays the user's browser on that address.
 */
import { expect, vi } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'
import { SealedKeyValueStore } from '../storage/sealed-key-value-store.ts'
import { type AuthClientDeps, SupabaseAuth } from './auth-client.ts'

export const PASSWORD = 'a good secret'

/** A fake keychain that seals by inverting the bits. */
export const keychain = {
  available: () => true,
  // XOR with 0xff undoes itself: 0x4a becomes 0xb5 here, and unseal turns it back into 0x4a.
  seal: (text: string) => Buffer.from(text).map((byte) => byte ^ 0xff),
  unseal: (sealed: Uint8Array) => Buffer.from(sealed.map((byte) => byte ^ 0xff)).toString(),
}

export function createTestStorage(): SealedKeyValueStore {
  const values = new Map<string, unknown>()
  const store: KeyValueStore = {
    // Values are cloned on the way in and out, so changing an object after storing or reading it
    // leaves the stored one as it was.
    get: (key) => structuredClone(values.get(key)),
    has: (key) => values.has(key),
    mayHaveLost: () => false,
    set(key, value) {
      values.set(key, structuredClone(value))
      return { ok: true }
    },
    delete(key) {
      values.delete(key)
      return { ok: true }
    },
  }
  return new SealedKeyValueStore({ store, secrets: keychain })
}

export function configOf(port: number): DesktopConfig {
  return {
    supabaseUrl: `http://127.0.0.1:${port}`,
    supabaseAnonKey: 'jarn-local-public-key',
    oauthClientId: 'jarn-desktop',
    oauthClientSecret: '',
    posthogKey: '',
    posthogHost: '',
    oauthRedirectUri: 'jarn://oauth/callback',
    sentryDsn: '',
    connectorClients: '',
    sttStreamUrl: '',
    realtimeUrl: '',
    sessionScope: '',
  }
}

/** The application's auth client, with a clock and timers that the test moves. */
export function createTestClient(port: number, changes: Partial<AuthClientDeps> = {}) {
  const clock = { now: Date.now() }
  const timers: { run(): void; ms: number }[] = []
  const deps = {
    config: configOf(port),
    storage: createTestStorage(),
    os: { name: 'darwin' as const, openAddress: vi.fn(async (_address: string) => {}) },
    application: { version: '1.2.3', focus: vi.fn() },
    siteUrl: `http://127.0.0.1:${port}`,
    // With the scheme handled, a browser sign-in keeps the configured redirect address and opens
    // no loopback port.
    handlesScheme: () => true,
    recordDesktopAuth: vi.fn(async () => {}),
    rememberDesktopSignupCandidate: vi.fn(async () => {}),
    onSignedIn: vi.fn(),
    onSignedOut: vi.fn(),
    onLeaveAccount: vi.fn(),
    onUnlocked: vi.fn(),
    resetAnalytics: vi.fn(),
    notice: vi.fn(),
    frontPageAddress: vi.fn(async () => ''),
    pressKeyComboOpen: vi.fn(async () => {}),
    now: () => clock.now,
    random: () => 0,
    timers: {
      setTimeout(run: () => void, ms: number) {
        const timer = { run, ms }
        timers.push(timer)
        return timer
      },
      clearTimeout(timer: unknown) {
        // An unknown or undefined handle gives -1, which splice would take as the last timer, so
        // it has to be skipped. Running a timer doesn't take it off the list.
        const index = timers.indexOf(timer as (typeof timers)[number])
        if (index >= 0) timers.splice(index, 1)
      },
    },
  }
  // An entry in `changes` wins inside the client, but the returned deps still hold the default
  // mock, which then sees no calls.
  return { auth: new SupabaseAuth({ ...deps, ...changes }), deps, clock, timers }
}

/** Waits for the page that a sign-in opens, and returns its address. */
export async function openedPage(
  { deps }: ReturnType<typeof createTestClient>,
  signIn: Promise<unknown>,
): Promise<string> {
  // Keeps a sign-in that fails early from counting as an unhandled rejection; the caller's own
  // promise still rejects.
  signIn.catch(() => {})
  const { mock } = deps.os.openAddress
  // Call this right after starting the sign-in: a page opened before this count is taken would not
  // be noticed.
  const before = mock.calls.length
  await soon.passes(() => expect(mock.calls).toHaveLength(before + 1))
  return mock.lastCall![0]
}

/** Submits the sign-in page and returns the address that it redirects to. */
export async function submitPage(address: string, fields: Record<string, string>): Promise<string> {
  const page = await fetch(address)
  const request = /name="request" value="([^"]+)"/.exec(await page.text())?.[1] ?? ''
  // page.url is the address after any redirects, and the manual mode leaves the next redirect
  // unfollowed so that its location can be read.
  const reply = await fetch(page.url, {
    method: 'POST',
    body: new URLSearchParams({ request, ...fields }),
    redirect: 'manual',
  })
  return reply.headers.get('location') ?? ''
}
