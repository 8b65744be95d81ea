import { expect, test } from 'vitest'
import type { AxRpcError, AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import { createDaemonMacTransport } from './mac-daemon-transport.ts'

const transportFor = (reply: { result: object } | { error: Partial<AxRpcError> }) =>
  createDaemonMacTransport({
    call: async () => ({ ok: 'result' in reply, ms: 1, lane: 0, ...reply }) as AxRpcReply,
  })

test.each([
  ['dump', { elements: [1], partial: true }, '[1]'],
  ['dump --pid=4 --total-ms=900', { elements: [1], partial: true }, '{"elements":[1],"partial":true}'],
  ['runningapps', { ok: true, apps: [{ name: 'Notes' }] }, '[{"name":"Notes"}]'],
  ['apptabs 4', { ok: true, windows: [] }, '[]'],
  ['audiovol', { volume: 0.25 }, '0.2500'],
  ['audiovol 0.5', { volume: 0.5 }, 'ok'],
  ['audiovol', {}, 'unavailable'],
  ['audiomute', { muted: true }, '1'],
  ['focused', {}, '{}'],
])('%s of %j prints %s', async (line, result, stdout) => {
  const { run } = transportFor({ result })
  expect(await run('helper', line.split(' '))).toEqual({ stdout, stderr: '' })
})

test.each([
  ['dump', 'not-trusted', '[]'],
  ['dump --budget-ms=900', 'not-trusted', '{"elements":[],"partial":false}'],
  ['apptabs 4', 'not-trusted', '[]'],
  ['audiomute', 'no-device', 'unavailable'],
  ['hittest 1 2', 'not-trusted', '{"ok":false,"error":"not-trusted","hint":1}'],
])('%s refused with "%s" prints %s, as the helper does', async (line, message, stdout) => {
  const { run } = transportFor({ error: { reason: 'permission_denied', message, data: { hint: 1 } } })
  expect(await run('helper', line.split(' '))).toEqual({ stdout, stderr: '' })
})

test('fails an unanswered command as a one-shot run would', async () => {
  const failureOf = (error: Partial<AxRpcError>, word = 'dump') =>
    transportFor({ error })
      .run('helper', [word])
      .catch((failure) => failure)
  expect(await failureOf({ reason: 'timeout', message: 'dump timed out after 5ms' })).toMatchObject({
    message: 'dump timed out after 5ms',
    code: 1,
    killed: true,
    stdout: '{"ok":false,"error":"dump timed out after 5ms"}',
  })
  expect(await failureOf({ reason: 'aborted', message: 'aborted' })).toMatchObject({
    code: 'ABORT_ERR',
    killed: false,
  })
  expect(await failureOf({ reason: 'unavailable', message: 'Daemon unavailable' })).toMatchObject({ code: 1 })
  expect(await failureOf({}, 'menu')).toMatchObject({
    message: 'Unsupported daemon command: menu',
    code: 'UNSUPPORTED',
  })
})
