import { afterEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { accountMembers } from '../../preload/account.ts'
import { createIpcClient } from '../../preload/client.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { registerAccountOps } from './account-ops.ts'
import { configOf, createTestClient, PASSWORD } from './client.testing.ts'

const service = serviceForTests()
afterEach(() => vi.restoreAllMocks())

it('lets a page sign in and out without exposing a token', async () => {
  const { messages, connectPage } = createMessageLink()
  const openSignIn = vi.fn()
  const { auth } = createTestClient(service.port)
  registerAccountOps({
    messages,
    config: configOf(service.port),
    auth,
    devBuild: true,
    version: '1.2.3',
    getDeviceId: () => Promise.reject(new Error('EIO')),
    openSignIn,
  })
  const page = accountMembers(createIpcClient(connectPage().endpoint))

  expect(await page.getSession()).toBeNull()
  expect(await page.getConfig()).toEqual({
    supabaseUrl: `http://127.0.0.1:${service.port}`,
    supabaseEnv: 'local',
    devBuild: true,
    version: '1.2.3',
  })
  expect(await page.getDeviceId()).toBe('')
  await page.openSignIn()
  expect(openSignIn).toHaveBeenCalledTimes(1)

  const account = { email: 'ada@example.com', userId: expect.any(String), expiresAt: expect.any(String) }
  expect(await page.signUpWithPassword('ada@example.com', PASSWORD)).toEqual({ ok: true, session: account })
  expect(await page.getSession()).toEqual({ ...account, lifecycle: 'signed-in' })
  expect(await page.signInWithPassword(null as never, {} as never)).toMatchObject({ code: 'invalid_input' })
  await page.signOut()
  expect(await page.getSession()).toBeNull()
})
