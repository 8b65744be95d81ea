/*
 * Checks how daemon replies become a front application or the owner of the focused window. The
 * daemon is stubbed, while row reading and owner selection are the real ones.
 */
import { expect, test } from 'vitest'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import { errResp } from '../helper/mac-daemon-client.ts'
import { createDaemonFocusReads } from './daemon-focus-reads.ts'
import { createFocusOwner } from './focus-owner.ts'

const NOTES = { name: 'Notes', bundle: 'com.apple.Notes' }

function readsAnswered(reply: AxRpcReply) {
  // One reply serves all four queries, so a test supplies just the fields that its reads use.
  const ask = async () => reply
  return createDaemonFocusReads({
    focusOwnerWindow: createFocusOwner().focusOwnerWindow,
    macBackend: () => ({
      app: { frontApp: ask, listWindows: ask },
      ax: { focusedElement: ask, hitTest: ask },
    }),
    selfPid: 99,
  })
}

test('ignores rows that are not windows, and recognises a popover without a title field', async () => {
  const window = { app: 'Notes', pid: 7, id: 3, title: 'Shopping', x: 0, y: 0, w: 800, h: 600 }
  // The real window comes last, so the expected id 3 proves that the null, zero-width and untitled
  // rows were passed over.
  const windows = [null, { ...window, id: 1, w: 0 }, { ...window, id: 2, w: 100, title: undefined }, window]
  const reads = readsAnswered({ ok: true, ms: 1, lane: 0, result: { windows, titles: true } })
  expect(await reads.windowOwner(NOTES)).toEqual({ pid: 7, windowId: 3 })
})

test('distinguishes a helper failure from “no window”', async () => {
  const reads = readsAnswered(errResp(0, 'unavailable', 'ax-missing'))
  expect(await reads.windowOwner(NOTES)).toBeUndefined()
  expect(await reads.frontmost()).toBeNull()
})
