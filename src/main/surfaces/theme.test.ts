import { expect, test, vi } from 'vitest'
import { createIpcClient } from '../../preload/client.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { configureBootSnapshot, currentBootSnapshot, noteSignedIn } from '../ipc/boot-snapshot.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { readTheme, registerThemeIpc } from './theme.ts'

test('stores a picked theme, applies it natively and emits it to every window', async () => {
  const { messages, connectPage } = createMessageLink()
  const pages = [connectPage(), connectPage()]
  const clients = pages.map(({ endpoint }) => createIpcClient(endpoint))
  const values = new Map<string, unknown>()
  const store = {
    get: (key: string) => values.get(key),
    set: vi.fn((key: string, value: unknown) => {
      values.set(key, value)
      return { ok: true } as never
    }),
  }
  const setTheme = vi.fn()
  const windows = { all: () => pages.map(({ page }) => ({ page, isDestroyed: () => false })) }
  registerThemeIpc({ messages, store, application: { setTheme }, windows })
  const changes: string[] = []
  clients.forEach((client, n) => {
    client.onDomainEvent(IPC_DOMAIN.settings, 'jarn:themeChanged', (theme) => changes.push(`${n} ${theme}`))
  })
  const [client] = clients
  const ask = (theme: unknown) => client?.invokeOp(IPC_DOMAIN.settings, 'jarn:theme:set', theme as 'dark')

  expect(await client?.invokeOp(IPC_DOMAIN.settings, 'jarn:theme:get')).toBeNull()
  expect(await ask('Light')).toEqual({ ok: false })
  expect(store.set).not.toHaveBeenCalled()
  expect(await ask('light')).toEqual({ ok: true })
  expect(changes).toEqual(['0 light', '1 light'])
  expect(setTheme.mock.calls).toEqual([['dark'], ['light']])
  expect(await client?.invokeOp(IPC_DOMAIN.settings, 'jarn:theme:get')).toBe('light')
  expect(readTheme(store)).toBe('light')
})

test('creates boot arguments even when reading their values fails', () => {
  const fail = () => {
    throw new Error('unreadable')
  }
  configureBootSnapshot({ theme: fail, sentryEnabled: fail, setup: fail })
  const fallback = {
    theme: 'dark',
    sentryEnabled: false,
    signedIn: null,
    setup: { active: false, stage: 0, stageName: 'intro' },
  }
  expect(currentBootSnapshot()).toEqual(fallback)
  noteSignedIn(true)
  expect(currentBootSnapshot()).toEqual({ ...fallback, signedIn: true })
})
