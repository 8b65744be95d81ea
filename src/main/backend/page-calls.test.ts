import { expect, it } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { backendMembers } from '../../preload/backend.ts'
import { createIpcClient } from '../../preload/client.ts'
import { configOf } from '../account/client.testing.ts'
import { createMessageLink } from '../ipc/message-link.testing.ts'
import { registerAnswerIpc, registerRouteIpc } from './page-calls.ts'

const service = serviceForTests()

function connect(...stagedAsks: string[]) {
  const staged = new Set(stagedAsks)
  const { messages, connectPage } = createMessageLink()
  const deps = { ...configOf(service.port), getAccessToken: service.token }
  registerRouteIpc(messages.handle, deps)
  registerAnswerIpc(messages.handle, {
    ...deps,
    takeStagingGrant: ({ body }) => staged.delete(String(body.ask)),
  })
  return backendMembers(createIpcClient(connectPage().endpoint))
}

it('calls the router for a page, and aborts when the page does', async () => {
  const { route } = connect()
  expect(await route.warm()).toBe(true)
  expect(await route.call({ body: { ask: 'Hello' }, model: 'best' })).toMatchObject({
    ok: true,
    body: { read: { kind: 'answer' } },
  })
  expect(await route.call(null as never)).toMatchObject({ ok: false, status: 400 })
  await service.control.begin({ path: '/functions/v1/desktop-intent', answer: 'nothing' })
  const call = route.call({ body: { ask: 'Hello' }, requestId: 'a' })
  expect(await route.abort('a')).toBe(true)
  expect(await call).toMatchObject({ status: 0, error: 'aborted' })
})

it('has a staged ask answered by the next version of the function, once', async () => {
  const { answer } = connect('Hello')
  for (let call = 0; call < 2; call++) await answer.call({ body: { ask: 'Hello' } })
  const paths = (await service.control.requests())
    .filter(({ user }) => user)
    .map(({ path }) => path.split('/').at(-1))
  expect(paths).toEqual(['desktop-answer-next', 'desktop-answer'])

  for (const [name, ask] of [
    ['a', 'staged'],
    ['b', 'usual'],
  ] as const) {
    const { answer } = connect('staged')
    await service.control.begin({ path: '/functions/v1/*', answer: 'nothing' })
    const call = answer.call({ body: { ask }, requestId: name })
    expect(await answer.abort(name)).toBe(true)
    expect(await call).toMatchObject({ error: 'aborted' })
    await service.control.end()
  }
})
