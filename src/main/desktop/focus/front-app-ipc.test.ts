/*
 * Tests the front application ops from the page's side, through the real preload client and a
 * message link in memory. `pageWith` makes each asynchronous read fail unless a test supplies it,
 * so a test shows both which reads an answer depends on and what the page gets when they fail.
 */
import { expect, it } from 'vitest'
import { createIpcClient } from '../../../preload/client.ts'
import { createJarn } from '../../../preload/jarn.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { registerFrontApp } from './front-app-ipc.ts'

const notes = { name: 'Notes', bundle: 'com.apple.Notes', appKey: 'notes' }
const jarnApp = { name: 'Jarn', bundle: 'com.jarn.desktop', appKey: 'jarn' }
const nothing = { name: '', bundle: '', appKey: '' }
/**
 * It never returns, so it can stand wherever a value of another type is expected.
 */
const fail = () => {
  throw new Error('unreadable')
}

type Deps = Parameters<typeof registerFrontApp>[0]

/** A page on a desktop where only the given reads succeed. */
function pageWith(apps: Partial<Deps['apps']>, idleSeconds: () => number = fail) {
  const { messages, connectPage } = createMessageLink()
  // The async wrapper turns the throw into a rejected promise, which is how a failing read reaches
  // the handlers.
  const unreadable = async () => fail()
  registerFrontApp({
    messages,
    power: { idleSeconds },
    apps: {
      getFrontmostAppInfo: unreadable,
      resolveUserFrontmostApp: unreadable,
      getLastUserFrontmostApp: () => null,
      frontmostBrowserUrl: unreadable,
      runningApps: unreadable,
      runningAppsDetailed: unreadable,
      isJarnApp: (app) => app === 'Jarn',
      ...apps,
    },
    userInputIdle: () => ({ idleMs: 700, source: 'tap' }),
  })
  return createJarn(createIpcClient(connectPage().endpoint), 'darwin')
}

// Each row gives the user's own application, the system's front one, and the expected answers of
// `frontmostAppInfo` and `frontmostApp`. They can differ: in the first row the former prefers
// Mail, while the latter reports the system's Notes. In the third, only the former hides Jarn.
it.each([
  ['the app from before Jarn took the focus', { name: 'Mail' }, notes, { ...nothing, name: 'Mail' }, 'Notes'],
  ['the system’s app', { name: '' }, notes, notes, 'Notes'],
  ['never Jarn itself', null, jarnApp, nothing, 'Jarn'],
  ['nothing when it can’t tell', fail, fail, nothing, ''],
])('returns to pages %s', async (_, own, front, info, name) => {
  const jarn = pageWith(
    {
      getFrontmostAppInfo: async () => (typeof front === 'function' ? front() : front),
      resolveUserFrontmostApp: async () => (typeof own === 'function' ? own() : own),
    },
    () => (front === fail ? fail() : 4),
  )
  expect(await jarn.frontmostAppInfo()).toEqual(info)
  expect(await jarn.frontmostApp()).toBe(name)
  expect(await jarn.systemIdleSeconds()).toBe(front === fail ? -1 : 4)
  expect((await jarn.userInputIdle()).idleMs).toBe(700)
})

it('returns the user’s last app as far as it can be read', async () => {
  const inApp = (name: string) =>
    pageWith({
      resolveUserFrontmostApp: async () => ({ name }),
      // Rejects for Mail, which must cost the answer its address but not its name.
      frontmostBrowserUrl: async (app) => (app === 'Safari' ? 'https://example.com/' : fail()),
    }).userFocusTarget()
  expect(await inApp('Safari')).toEqual({ name: 'Safari', url: 'https://example.com/' })
  expect(await inApp('Mail')).toEqual({ name: 'Mail', url: '' })
  expect(await inApp('')).toBeNull()

  // With no read supplied, each op still resolves, to the empty value of its own type.
  const { userFocusTarget, lastUserFrontmostApp, runningApps, runningAppsDetailed } = pageWith({})
  const answers = [userFocusTarget(), lastUserFrontmostApp(), runningApps(), runningAppsDetailed()]
  expect(await Promise.all(answers)).toEqual([null, '', [], []])
})
