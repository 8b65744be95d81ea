import { expect, it, vi } from 'vitest'
import { z } from 'zod'
import { createIpcClient } from '../../preload/client.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { createDomainIpcShim, getDomainOpHandler } from './domain-channels.ts'
import { keepInvokeHandlers } from './kept-handlers.ts'
import { createMessageLink } from './message-link.testing.ts'
import type { PageName } from './own-pages.ts'
import { handlePlainChannel } from './plain-channels.ts'

const { loop } = IPC_DOMAIN

function setUp() {
  const { messages, connectPage } = createMessageLink()
  const page = (name: PageName) => createIpcClient(connectPage(name).endpoint)
  return { messages, connectPage, page, ipc: createDomainIpcShim(messages, loop) }
}

it('lets only the named pages call an op, and says what to do', async () => {
  const { messages, page, ipc } = setUp()
  const handler = vi.fn(() => 'done')
  ipc.handle('test:steer', { callers: ['island'] }, handler)
  handlePlainChannel(messages, 'test:plain', { callers: ['island'] }, handler)
  expect(await page('island').invokeOp(loop, 'test:steer')).toBe('done')
  expect(await page('island').invoke('test:plain')).toBe('done')
  handler.mockClear()

  const advice = (what: string) =>
    `The page "sketch" may not call ${what}. If it should, add it to the callers where ${what} is registered.`
  await expect(page('sketch').invokeOp(loop, 'test:steer')).rejects.toThrow(advice('test:steer'))
  await expect(page('sketch').invoke('test:plain')).rejects.toThrow(advice('test:plain'))
  expect(handler).not.toHaveBeenCalled()
})

it('refuses a frame inside a page that may call', async () => {
  const { messages, connectPage, ipc } = setUp()
  ipc.handle('test:steer', { callers: ['island'] }, () => 'done')
  const { page } = connectPage('island')
  let dispatch = messages.handle
  messages.handle = (_channel, handler) => {
    dispatch = handler as never
  }
  handlePlainChannel(messages, 'test:plain', { callers: ['island'] }, () => 'done')
  const call = dispatch as unknown as (event: object) => unknown
  expect(call({ sender: page, isMainFrame: true })).toBe('done')
  expect(() => call({ sender: page, isMainFrame: false })).toThrow('A frame inside the page "island" may not')
})

it('replies to other pages with the refusal of the op', async () => {
  const { page, ipc } = setUp()
  const refusal = (id: unknown) => ({ id, error: 'not-allowed' })
  ipc.handle('test:copy', { callers: ['character'], refusal }, () => ({ ok: true }))
  expect(await page('character').invokeOp(loop, 'test:copy', 1)).toEqual({ ok: true })
  expect(await page('island').invokeOp(loop, 'test:copy', 1)).toEqual({ id: 1, error: 'not-allowed' })
})

it('calls a handler only with arguments that match the schemas', async () => {
  const { page, ipc } = setUp()
  const args = [z.string(), z.object({ count: z.number().default(1) }).optional()]
  ipc.handle('test:make', { callers: ['island'], args }, (_event, ...given) => given)
  const make = (...given: unknown[]) => page('island').invokeOp(loop, 'test:make', ...given)
  expect(await make('tea')).toEqual(['tea'])
  expect(await make('tea', { size: 'big' }, 'more')).toEqual(['tea', { count: 1 }])
  await expect(make(5)).rejects.toThrow(/^Invalid arguments for test:make: .*expected string/)
  await expect(make('tea', { count: 'two' })).rejects.toThrow('expected number')
})

it('drops and logs one-way messages that the rule refuses', () => {
  const { page, ipc } = setUp()
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const heard = vi.fn()
  ipc.on('test:note', { callers: ['island'], args: [z.string()] }, (_event, text) => heard(text))
  page('island').sendOp(loop, 'test:note', 'hello')
  page('island').sendOp(loop, 'test:note', 5)
  page('update').sendOp(loop, 'test:note', 'hello')
  expect(heard.mock.calls).toEqual([['hello']])
  expect(warn.mock.calls.flat()).toEqual([
    expect.stringContaining('Invalid arguments for test:note'),
    expect.stringContaining('The page "update" may not call test:note'),
  ])
  warn.mockRestore()
})

it('lets the main process call every op', async () => {
  const { messages, ipc } = setUp()
  const kept = keepInvokeHandlers(messages)
  ipc.handle('test:steer', { callers: [], args: [z.string()] }, (_event, text) => text)
  expect(await kept.call(loop, { op: 'test:steer', args: ['left'] })).toBe('left')
  expect(getDomainOpHandler(messages, loop, 'test:steer')!(null as never, 'right')).toBe('right')
})
