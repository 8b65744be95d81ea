import { expect, it } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { createJarn } from '../../preload/jarn.ts'
import { createMessageLink } from './message-link.ts'
import { createTerminalHooks, registerFrontApp } from './registry-front-app.ts'

const notes = { name: 'Notes', bundle: 'com.apple.Notes', appKey: 'notes' }
const jarnApp = { name: 'Jarn', bundle: 'com.jarn.desktop', appKey: 'jarn' }
const nothing = { name: '', bundle: '', appKey: '' }
const fail = () => {
  throw new Error('unreadable')
}

it.each([
  ['the app from before Jarn took the focus', { name: 'Mail' }, notes, { ...nothing, name: 'Mail' }, 'Notes'],
  ['the system’s app', { name: '' }, notes, notes, 'Notes'],
  ['never Jarn itself', null, jarnApp, nothing, 'Jarn'],
  ['nothing when it can’t tell', fail, fail, nothing, ''],
])('tells pages %s', async (_, own, front, info, name) => {
  const { messages, connectPage } = createMessageLink()
  registerFrontApp({
    messages,
    power: { idleSeconds: () => (front === fail ? fail() : 4) },
    apps: {
      getFrontmostAppInfo: async () => (typeof front === 'function' ? front() : front),
      resolveUserFrontmostApp: async () => (typeof own === 'function' ? own() : own),
      isJarnApp: (app) => app === 'Jarn',
    },
    userInputIdle: (seconds) =>
      seconds === null ? { idleMs: -1, source: 'none' } : { idleMs: seconds * 1000, source: 'os' },
  })
  const jarn = createJarn(createIpcClient(connectPage().endpoint), 'darwin')
  expect(await jarn.frontmostAppInfo()).toEqual(info)
  expect(await jarn.frontmostApp()).toBe(name)
  const seconds = front === fail ? -1 : 4
  expect(await jarn.systemIdleSeconds()).toBe(seconds)
  expect((await jarn.userInputIdle()).idleMs).toBe(seconds === -1 ? -1 : 4000)
})

it('lists the terminals, the one in front first', async () => {
  const running = ['Mail', 'Terminal', 'iTerm2', 'Ghostty'].map((name, n) => ({ name, pid: n + 1 }))
  let front = 'iTerm2'
  const hooks = createTerminalHooks({
    apps: {
      getFrontmostAppInfo: async () => ({ ...nothing, name: front }),
      runningAppsDetailed: async () => running,
      isTerminalTarget: (name) => name !== 'Mail',
    },
    pasteText: async (_text, { beforeInput }) => (await beforeInput()) ?? { ok: true },
  })
  const names = async () => (await hooks.terminals()).map(({ name }) => name)
  expect(await names()).toEqual(['iTerm2', 'Terminal', 'Ghostty'])
  expect(await hooks.front()).toEqual({ name: 'iTerm2', bundle: '', pid: 3 })
  front = 'Mail'
  expect(await names()).toEqual(['Terminal', 'iTerm2', 'Ghostty'])
  front = 'Finder'
  expect(await hooks.front()).toBeNull()

  expect(await hooks.paste('ls', () => undefined)).toEqual({ ok: true })
  expect(await hooks.paste('ls', async () => 'wrong tab')).toEqual({ ok: false, error: 'wrong tab' })
})
