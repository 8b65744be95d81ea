/*
 * Checks the combined user choices at two depths. The first test runs them through the real
 * preload, IPC and edge code against a practice service, with two accounts; the others replace the
 * bridge with scripted answers, to reach failures, odd replies and timing. Both go through
 * openPage, whose page object stands for the surroundings and can be changed in the middle of a
 * test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { serviceForTests } from '../../../../practice/service/service.testing.ts'
import { configOf, createTestClient, PASSWORD } from '../../../main/account/client.testing.ts'
import { createEdgeAccess } from '../../../main/backend/call-frame.ts'
import { registerEdgeProxyIpc } from '../../../main/backend/page-proxy.ts'
import { createMessageLink } from '../../../main/ipc/message-link.testing.ts'
import { backendMembers } from '../../../preload/backend.ts'
import { createIpcClient } from '../../../preload/client.ts'
import type { EdgeProxyResult } from '../../../shared/ipc/backend.ts'
import { createUserChoices } from './user-choices.ts'
import type { UserSettings } from './user-settings.ts'
import type { VibeRequest } from './vibe-memory.ts'

// Several tests fake the clock; left in place, it would stall the real waits of a later test.
afterEach(() => void vi.useRealTimers())

function openPage(vibeMemory: (request: VibeRequest) => Promise<EdgeProxyResult>) {
  // The callbacks below look these members up at each call, so a test can replace the identity or
  // a mock after the choices were created.
  const page = {
    identity: { model: '' } as { model: string } | undefined,
    authChanged: () => {},
    noteModelTier: vi.fn(),
    setModelTier: vi.fn(async (_tier: string) => {}),
  }
  const choices = createUserChoices({
    vibeMemory,
    resolveIdentity: async () => page.identity,
    onAuthChanged: (callback) => {
      // Captured so that a test can announce an account change itself.
      page.authChanged = callback
    },
    noteModelTier: (tier) => page.noteModelTier(tier),
    setModelTier: (tier) => page.setModelTier(tier),
  })
  return { ...choices, page }
}

/** A page whose calls get these answers. The last one repeats, and undefined is a failed call. */
function openPageWith(...bodies: unknown[]) {
  const sent: unknown[] = []
  const choices = openPage(async ({ route, body }) => {
    // Requests without a body, such as the plain reads, are logged by their route.
    sent.push(body ?? route)
    // Only undefined becomes a 503. A null answer arrives with status 200 and an empty body, which
    // is a different case for the reader.
    const answer = bodies.length > 1 ? bodies.shift() : bodies[0]
    return { ok: answer !== undefined, status: answer === undefined ? 503 : 200, body: answer }
  })
  return { ...choices, sent }
}

/**
 * screenCapture and axControl are left out because they have no default. toEqual treats an
 * undefined property as absent, so the comparison still holds.
 */
const NEVER_CHOSEN: UserSettings = {
  character: null,
  useCase: null,
  voiceStyle: null,
  modelTier: null,
  autopilot: false,
  proactive: true,
  quietHours: false,
}

const service = serviceForTests()

test('keeps what each account chose, and never shows it to another', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const { auth } = createTestClient(service.port)
  const { messages, connectPage } = createMessageLink()
  registerEdgeProxyIpc(messages.handle, {
    ...createEdgeAccess(configOf(service.port), auth),
    getDeviceId: async () => 'device-1',
    languages: () => [],
    voiceSlot: {} as never,
  })
  const { edge } = backendMembers(createIpcClient(connectPage().endpoint))
  const { page, ...choices } = openPage(edge.vibeMemory)
  const signIn = async (email: string) => {
    await service.signUp(email)
    await auth.signInWithPassword(email, PASSWORD)
    // The page is told by hand, since the client's sign-in isn't wired to the captured callback.
    page.authChanged()
  }

  await signIn('ada@example.com')
  const chosen = { useCase: 'work', modelTier: 'best', screenCapture: false } as const
  expect(await choices.saveUserSettings(chosen)).toBe(true)
  expect(await choices.fetchUserSettings()).toEqual({ ...NEVER_CHOSEN, ...chosen })
  // The label is trimmed before it is sent, and the address comes back twice: in the flat list
  // with its project, and grouped under that project.
  expect(await choices.saveUserUrlForTests(' Roadmap ', 'https://a.example/r', 'Site')).toBe(true)
  const { urls, projects } = await choices.fetchUserSavedUrls()
  expect(urls).toEqual([{ label: 'Roadmap', url: 'https://a.example/r', project: 'Site' }])
  expect(projects).toEqual([{ name: 'Site', urls: [{ label: 'Roadmap', url: 'https://a.example/r' }] }])
  expect(await choices.setUserGoalForTests('Ship it', [{ text: 'Test', done: true }])).toBe(true)
  expect(await choices.fetchUserGoalForTests()).toMatchObject({ objective: 'Ship it', done: 1, total: 1 })
  // No tool map has been read yet, so recording leaves the cache empty and the next line shows
  // what the service stored.
  await choices.recordVibeIntent({ intent: 'draw', category: 'design', toolKey: 'figma', ok: true })
  expect(await choices.fetchUserToolPrefs()).toEqual(new Map([['design', 'figma']]))

  await signIn('bob@example.com')
  await service.control.begin({ path: '/functions/v1/*', answer: 500 })
  // Peeked before Bob's first fetch: the empty results show that the account change itself cleared
  // what Ada had cached.
  expect([choices.peekUserSavedUrls(), choices.peekUserGoalForTests()]).toEqual([undefined, null])
  expect(await choices.fetchUserSettings()).toBeUndefined()
  expect(await choices.fetchUserToolPrefs()).toEqual(new Map())
  expect(await choices.saveUserSettings({ screenCapture: true })).toBe(false)
  await service.control.end()
  // Bob gets plain defaults, so neither Ada's choices nor his own failed save reached his account.
  expect(await choices.fetchUserSettings()).toEqual(NEVER_CHOSEN)
})

test('changes nothing when an answer is missing or unreadable', async () => {
  vi.useFakeTimers()
  // The unreadable 'yes' for ax_control_enabled has no earlier value to fall back on, so axControl
  // is undefined and not listed here.
  const known = { ...NEVER_CHOSEN, character: 'fox', autopilot: true, screenCapture: false }
  const choices = openPageWith(
    {
      settings: {
        character: 'fox',
        autopilot: true,
        screen_capture_enabled: false,
        ax_control_enabled: 'yes',
      },
    },
    undefined,
    null,
    { message: 'Try again' },
    {
      settings: {
        character: 'fox',
        autopilot: 1,
        screen_capture_enabled: 'true',
        model_tier: 'huge',
        voice_style: 'loud',
      },
    },
  )
  await choices.fetchUserSettings()
  expect(await choices.fetchUserSettings()).toEqual(known)
  // The second fetch was answered from the cache.
  expect(choices.sent).toHaveLength(1)
  // Each 5-second step makes the cache stale, so the four rounds use up the four remaining
  // answers. In the last one autopilot is 1, which is no boolean, so the earlier true stays; the
  // unknown tier and voice style read as null.
  for (let read = 2; read <= 5; read++) {
    vi.advanceTimersByTime(5000)
    expect(await choices.fetchUserSettings()).toEqual(known)
    expect(choices.sent).toHaveLength(read)
  }
})

// An undefined patch means that nothing valid was left, so no request goes out. An explicit null
// clears a use case, a character key set to undefined is sent as null, and a switch counts as on
// only when it is exactly true.
test.each<[Partial<Record<keyof UserSettings, unknown>>, unknown]>([
  [{ useCase: 'sports', voiceStyle: 'loud', modelTier: 'huge' }, undefined],
  [
    { useCase: null, character: undefined },
    { use_case: null, character: null },
  ],
  [
    { autopilot: 'yes', proactive: true, quietHours: false },
    { autopilot: false, proactive_enabled: true, quiet_hours: false },
  ],
])('saves the fields of %o that the backend knows', async (change, patch) => {
  const choices = openPageWith({ ok: true })
  expect(await choices.saveUserSettings(change as Partial<UserSettings>)).toBe(patch !== undefined)
  expect(choices.sent).toEqual(patch ? [{ op: 'set_settings', patch }] : [])
})

// The last case is a call that succeeds with status 200 while its body refuses the change.
test.each([undefined, null, { ok: false }])('reports when a choice was not saved: %o', async (answer) => {
  expect(await openPageWith(answer).saveUserSettings({ screenCapture: false })).toBe(false)
})

test('passes the chosen model tier to the page and the main process', async () => {
  const { page, ...choices } = openPageWith({ settings: { model_tier: 'fast' } })
  // The rejection must not reach the caller: the save and the fetch below both carry on.
  page.setModelTier.mockRejectedValue(new Error('closed'))
  await choices.saveUserSettings({ modelTier: 'best' })
  await choices.fetchUserSettings()
  // 'best' is applied by the save, 'fast' by the reply to the fetch. The save gets that same
  // settings body, which has no ok field and so isn't a refusal.
  expect(page.noteModelTier.mock.calls).toEqual([['best'], ['fast']])
  expect(page.setModelTier.mock.calls).toEqual([['best'], ['fast']])
})

test('does not restore a tier from the cache', async () => {
  vi.useFakeTimers()
  const { page, fetchUserSettings } = openPageWith({ settings: { model_tier: 'fast' } }, undefined)
  // The first fetch calls the backend, the second uses the cache, and the third fails and falls
  // back to the cached value. Only the first may apply the tier.
  for (const waitMs of [0, 0, 5000]) {
    vi.advanceTimersByTime(waitMs)
    expect(await fetchUserSettings()).toMatchObject({ modelTier: 'fast' })
  }
  expect(page.noteModelTier).toHaveBeenCalledOnce()
})

test('prefers the tool that was just used, even when the backend did not record it', async () => {
  vi.useFakeTimers()
  const choices = openPageWith(
    { tools: { design: { tool_key: 'paper' }, mail: { tool_key: '' } } },
    undefined,
  )
  await choices.fetchUserToolPrefs()
  // This call is answered with a 503, yet 'pencil' replaces 'paper' in the cached map. The mail
  // entry was dropped on reading for its empty key.
  await choices.recordVibeIntent({ intent: 'draw', category: 'design', toolKey: 'pencil', ok: true })
  expect(await choices.fetchUserToolPrefs()).toEqual(new Map([['design', 'pencil']]))
})

test('keeps its cache when there is no account or device to save for', async () => {
  const { page, ...choices } = openPageWith({ urls: [{ label: 'A', url: 'https://a.example' }] })
  const known = await choices.fetchUserSavedUrls()
  page.identity = undefined
  expect(await choices.saveUserUrlForTests('B', 'https://b.example')).toBe(false)
  expect(choices.peekUserSavedUrls()).toEqual(known)
})

test('drops invalid saved addresses', async () => {
  // A label is required in the flat list, but inside a project a missing one is replaced by the
  // URL. The second project goes because it has no name.
  const choices = openPageWith({
    urls: [{ label: 'Lost' }, { url: 'https://a.example' }, { label: 'A', url: 'https://a.example' }, 5],
    projects: [{ name: 'Site', urls: [{ url: 'https://b.example' }, { label: 'C' }] }, { urls: [] }],
  })
  expect(await choices.fetchUserSavedUrls()).toEqual({
    urls: [{ label: 'A', url: 'https://a.example', project: '' }],
    projects: [{ name: 'Site', urls: [{ label: 'https://b.example', url: 'https://b.example' }] }],
  })
})

// A total of 3.7 is cut to 3 and done is capped from 9 to 3. In the second row the empty step is
// dropped, so total defaults to 1, and done rises from -2 to 0.
test.each([
  [
    { objective: 'A', total: 3.7, done: 9 },
    { status: 'active', steps: [], done: 3, total: 3 },
  ],
  [
    { objective: 'A', done: -2, steps: [{ text: 'B', done: 1 }, { text: '' }] },
    { done: 0, total: 1 },
  ],
  [{ objective: '' }, null],
  [null, null],
])('reads the goal %o', async (goal, expected) => {
  // A goal is cached first, so a null afterwards shows that the reply replaced it.
  const { refreshGoal } = openPageWith({ goal: { objective: 'before' } }, { goal })
  await refreshGoal()
  const read = await refreshGoal()
  if (expected) expect(read).toMatchObject(expected)
  else expect(read).toBeNull()
})

test('shares one goal request, and discards a late answer', async () => {
  const goal = (objective: string) => ({ goal: { objective } })
  const choices = openPageWith(goal('old'), { ok: true }, goal('new'), goal('newest'))
  const reads = [choices.refreshGoal(), choices.refreshGoal()]
  // Started while the reads are waiting, so their answer 'old' is out of date on arrival and both
  // resolve to null. Two requests in total: one shared read and one save.
  const set = choices.setUserGoalForTests('new')
  expect(await Promise.all(reads)).toEqual([null, null])
  expect(await set).toBe(true)
  expect(choices.sent).toHaveLength(2)

  let epoch = 1
  choices.bindGoalAccountEpoch(() => epoch)
  expect(await choices.fetchUserGoalForTests()).toMatchObject({ objective: 'new' })
  choices.warmUserGoal()
  expect(choices.peekUserGoalForTests()).toMatchObject({ objective: 'new' })
  // A new epoch alone hides the cached goal, without any auth event.
  epoch = 2
  expect(choices.peekUserGoalForTests()).toBeNull()
  expect(await choices.fetchUserGoalForTests()).toMatchObject({ objective: 'newest' })
})

test('counts the age of a goal from its arrival', async () => {
  vi.useFakeTimers()
  const call = vi.fn(async () => {
    // The call itself takes 3 seconds. At the warm-up the goal is 4 seconds old counted from its
    // arrival, but 7 counted from the request.
    vi.setSystemTime(Date.now() + 3000)
    return { ok: true, status: 200, body: { goal: { objective: 'A' } } }
  })
  const { refreshGoal, warmUserGoal } = openPage(call)
  await refreshGoal()
  vi.advanceTimersByTime(4000)
  warmUserGoal()
  // Gives a needless refresh the chance to run before the calls are counted.
  await vi.runAllTimersAsync()
  expect(call).toHaveBeenCalledOnce()
})

test('times out a slow call, and makes none without an identity', async () => {
  vi.useFakeTimers()
  // Never settles, so only the timeout can end the fetch.
  const call = vi.fn(() => new Promise<never>(() => {}))
  const { page, ...choices } = openPage(call)
  const slow = choices.fetchUserSavedUrls()
  await vi.advanceTimersByTimeAsync(4000)
  expect(await slow).toEqual({ urls: [], projects: [] })
  page.identity = undefined
  expect(await choices.fetchUserSavedUrls()).toEqual({ urls: [], projects: [] })
  await choices.recordVibeIntent({ intent: 'draw', ok: true })
  // The one call is the slow one; the read and the record without an identity added none.
  expect(call).toHaveBeenCalledOnce()
})
