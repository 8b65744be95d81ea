import { expect, test, vi } from 'vitest'
import { errResp } from '../helper/mac-daemon-client.ts'
import { HelperRunError } from '../helper/run-result.ts'
import { createFrontWindowReader } from './front-window.ts'

function setUp() {
  const clock = { now: 1000 }
  const readHelper = vi.fn(async () => '{"ok":true,"x":1,"y":2,"w":300,"h":200}')
  const reportError = vi.fn()
  const frontWindowRect = createFrontWindowReader({
    os: { name: 'darwin' },
    frontWindow: async () => errResp(0, 'child_exit', 'socket closed'),
    readHelper,
    axControlAllowed: () => true,
    reportError,
    now: () => clock.now,
  })
  return { clock, readHelper, reportError, frontWindowRect }
}

test.each([
  ['{"ok":true,"x":1,"y":2,"w":300,"h":200}', { x: 1, y: 2, w: 300, h: 200 }],
  ['{"x":1,"y":2,"w":1,"h":200}', null],
  ['{"x":1,"y":2}', null],
  ['{"ok":false,"error":"no-window","x":1,"y":2,"w":300,"h":200}', null],
  ['', null],
])('reads the frame of the front window from %s', async (reply, rect) => {
  const { readHelper, frontWindowRect, reportError } = setUp()
  readHelper.mockResolvedValue(reply)
  expect(await frontWindowRect()).toEqual(rect)
  expect(reportError).not.toHaveBeenCalled()
})

test('pauses after the helper hangs, and reports a streak of failures once', async () => {
  const { clock, readHelper, reportError, frontWindowRect } = setUp()
  readHelper.mockRejectedValueOnce(new HelperRunError('too slow', { killed: true, code: 1 }))
  expect([await frontWindowRect(), await frontWindowRect()]).toEqual([null, null])
  expect(readHelper).toHaveBeenCalledOnce()
  expect(reportError).toHaveBeenCalledWith('jarn-ax helper exited abnormally on a frontwindow read', {
    where: 'ax.frontwindow.helper_exit',
    level: 'warning',
    data: expect.objectContaining({ killed: true, code: '1', backoffMs: 5000 }),
  })
  clock.now += 5000
  readHelper.mockRejectedValueOnce(new HelperRunError('crashed', { code: 9 }))
  expect(await frontWindowRect()).toBeNull()
  expect(await frontWindowRect()).toMatchObject({ w: 300 })
  expect(reportError).toHaveBeenCalledOnce()
  readHelper.mockRejectedValueOnce(new HelperRunError('crashed', { code: 9 }))
  await frontWindowRect()
  expect(reportError).toHaveBeenCalledTimes(2)
  expect(reportError.mock.lastCall![1].data).toMatchObject({ backoffMs: 0 })
})
