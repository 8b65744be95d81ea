import { afterEach, expect, test, vi } from 'vitest'
import { serviceForTests } from '../../../../practice/service/service.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { configOf } from '../../../main/account/client.testing.ts'
import { registerRouteIpc } from '../../../main/backend/page-calls.ts'
import { createMessageLink } from '../../../main/ipc/message-link.testing.ts'
import { backendMembers } from '../../../preload/backend.ts'
import { createIpcClient } from '../../../preload/client.ts'
import { networkState } from '../backend/network-state.ts'
import { startRoutePreflight } from './route-preflight.ts'
import { createRouterCall, type RouterCallDeps } from './router-call.ts'

const service = serviceForTests()
const path = '/functions/v1/desktop-intent'

afterEach(() => {
  networkState.reportSuccess()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** The character window of somebody who reads about prices in a browser. */
function openPage(changes: Partial<RouterCallDeps> = {}) {
  const { messages, connectPage } = createMessageLink()
  registerRouteIpc(messages.handle, { ...configOf(service.port), getAccessToken: service.token })
  const { route } = backendMembers(createIpcClient(connectPage().endpoint))
  const call = vi.spyOn(route, 'call')
  const deps: RouterCallDeps = {
    route,
    isSettingsPane: () => true,
    resolveIdentity: async () => ({ model: 'best' }),
    personalContextForAsk: async () => ({ memory: 'likes tea' }),
    isJarnApp: (name) => name === 'Jarn',
    frontmostApp: async () => 'Google Chrome',
    frontmostBrowserUrl: async () => 'https://shop.example/prices?session=1',
    userFocusTarget: async () => ({ name: 'Safari', url: 'https://news.example/a' }),
    namedAppWindow: async () => ({ kind: 'not-running', app: 'Notes' }),
    listWindows: async () => ({
      ok: true,
      caps: { titles: true },
      windows: [{ app: 'Google Chrome', title: 'Prices' }],
    }),
    installedApps: async () => ['Notes'],
    surfaceInventory: () => Promise.reject(new Error('not built')),
    visitedAddresses: () => [],
    isServiceHost: () => true,
    isVoiceEnvelope: (ask) => ask.includes(' / '),
    userTurnsOfAsk: (ask) => ask.split(' / '),
    knownProjects: () => ['Alpha', 'a/b'],
    getAgentSessions: async () => [{ projectName: ' alpha ' }, { projectName: 'Beta' }, {}],
    workspacesList: async () => [{ name: 'Morning' }, { name: 'x'.repeat(61) }],
    peekUserSavedUrls: () => ({
      urls: [{ label: 'Roadmap', url: 'https://a.example', project: '' }],
      projects: [],
    }),
    ...changes,
  }
  const sent = () => call.mock.calls.map(([request]) => request.body)
  return { ...createRouterCall(deps), deps, call, sent }
}

test('sends the router the ask’s context, and parses its answer', async () => {
  const { callRouteEdge, call } = openPage()
  expect(await callRouteEdge('compare them / only the cheap ones')).toEqual({
    means: { service: 'none', surface: 'none', goal: 'none' },
    read: { kind: 'answer' },
  })
  expect(call.mock.lastCall?.[0]).toMatchObject({
    model: 'best',
    body: {
      ask: 'only the cheap ones',
      thread: 'User: compare them',
      now: expect.stringMatching(/^\[now\] /),
      memory: 'likes tea',
      projects: ['Alpha', 'Beta'],
      saved: { workspaces: ['Morning'], destinations: ['Roadmap'] },
      installedApps: ['Notes'],
      screen: {
        app: 'Google Chrome',
        browserFrontmost: true,
        url: 'shop.example/prices',
        frontWindowTitle: 'Prices',
        namedApp: { name: 'Notes', state: 'not-running' },
      },
    },
  })
})

test('returns whether background work needs a project', async () => {
  const delegate = { goal: 'Write a script that renames photos', needsProject: false }
  const json = {
    read: { kind: 'do', completes: false, app: '', first: { type: 'none', app: '', url: '' } },
    means: { service: 'none', surface: 'none', goal: 'none' },
    lookup: null,
    guide: null,
    memory: null,
    agent: null,
    delegate,
  }
  service.model.queue({ kind: 'route', json })
  expect(await openPage().callRouteEdge('write that script in the background')).toMatchObject({ delegate })
})

test('retries without a screenshot that the router finds too large', async () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const { callRouteEdge, sent } = openPage()
  await service.control.begin({ path, answer: 413, times: 1 })
  await service.control.begin({ path, answer: 500, times: 1 })
  expect(await callRouteEdge('What is this?', { screenshot: 'a'.repeat(2048) })).toMatchObject({ read: {} })
  expect(sent().map((body) => 'screenshot' in body)).toEqual([true, false, false])
  expect(log.mock.calls).toEqual([
    ['[jarn-route] desktop-intent refused the screenshot (HTTP 413, 2 KB); routing again without it'],
  ])
})

const BUSY = { ok: true, status: 200, body: { success: false, error: 'rate_limited' } }

test.each<[string, Partial<RouterCallDeps>, string, number | undefined, string | undefined]>([
  ['the backend fails', {}, 'Hello', 500, 'server'],
  ['the user is signed out', { resolveIdentity: async () => undefined }, 'Hello', undefined, 'auth'],
  [
    'nobody knows who asks',
    { resolveIdentity: () => Promise.reject(new Error('closed')) },
    'Hello',
    undefined,
    'auth',
  ],
  [
    'the router has too much to do',
    { route: { call: async () => BUSY, abort: async () => true } },
    'Hello',
    undefined,
    'rate-limit',
  ],
  ['nothing was asked', {}, ' ', undefined, undefined],
])('reports why there is no answer: %s', async (_, changes, ask, answer, expected) => {
  const { callRouteEdge, routeFailureClass } = openPage(changes)
  if (answer) await service.control.begin({ path, answer })
  expect(await callRouteEdge(ask)).toBeUndefined()
  expect(routeFailureClass()).toBe(expected)
})

test('ends on a timeout and on an abort, also in the main process', async () => {
  await service.control.begin({ path, answer: 'nothing' })
  const { callRouteEdge, routeFailureClass, call } = openPage()
  expect(await callRouteEdge('Hello', { budgetMs: 300 })).toBeUndefined()
  expect(routeFailureClass()).toBe('timeout')

  const caller = new AbortController()
  const stopped = callRouteEdge('Hello', { signal: caller.signal })
  await soon.passes(() => expect(call).toHaveBeenCalledTimes(2))
  caller.abort()
  expect(await stopped).toBeUndefined()
  expect(routeFailureClass()).toBe('aborted')
  expect(await call.mock.results[1]?.value).toMatchObject({ status: 0, error: 'aborted' })
})

test('sends nothing while the backend is unreachable', async () => {
  const { callRouteEdge, routeFailureClass, call } = openPage()
  networkState.setOsOnline(false)
  expect(await callRouteEdge('Hello')).toBeUndefined()
  expect([routeFailureClass(), call.mock.calls]).toEqual(['offline', []])
  networkState.setOsOnline(true)
})

test('uses the application that the user was in before Jarn, and waits for no slow read', async () => {
  const late = () => new Promise<never>(() => {})
  const frontmostBrowserUrl = vi.fn(late)
  const { deps } = openPage({
    frontmostApp: async () => 'Jarn',
    frontmostBrowserUrl,
    installedApps: late,
    listWindows: late,
  })
  vi.useFakeTimers()
  const { ready } = startRoutePreflight('open Notes', deps)
  await vi.runAllTimersAsync()
  expect(await ready).toMatchObject({
    frontmostApp: 'Safari',
    browserFrontmost: true,
    currentUrl: 'https://news.example/a',
    installedApps: [],
    screenFacts: { namedApp: { name: 'Notes' } },
  })
  expect(frontmostBrowserUrl).not.toHaveBeenCalled()
  const caller = new AbortController()
  const stopped = startRoutePreflight('open Notes', deps, { signal: caller.signal })
  caller.abort('a new ask')
  await expect(stopped.ready).rejects.toBe('a new ask')
})
