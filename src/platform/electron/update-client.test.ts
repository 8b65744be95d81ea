/*
 * Runs the update client against a fake feed client, in one sequence whose order matters: the
 * first steps must not load the client, and the later ones rely on it being loaded.
 */
import { EventEmitter } from 'node:events'
import { expect, it, vi } from 'vitest'
import type { FeedClient } from './update-client.ts'

vi.mock('electron', async () => ({ autoUpdater: new (await import('node:events')).EventEmitter() }))

function fakeClient(): FeedClient {
  return Object.assign(new EventEmitter(), {
    autoDownload: true,
    autoInstallOnAppQuit: true,
    disableWebInstaller: false,
    logger: console,
    // The check itself succeeds while its download has failed, so awaiting the check alone doesn't
    // reveal the rejection.
    checkForUpdates: async () => ({ downloadPromise: Promise.reject(new Error('cut off')) }),
    downloadUpdate: async () => [],
    quitAndInstall() {},
  })
}

it('loads the client on first use, and downloads and installs only on request', async () => {
  const { createUpdateClient } = await import('./update-client.ts')
  const { autoUpdater } = await import('electron')
  const client = fakeClient()
  const load = vi.fn(() => client)
  const updates = createUpdateClient(load)

  const quitting = vi.fn()
  updates.on('quitting-to-install', quitting)
  // This event is mapped to the system's updater, so subscribing to it needs no feed client.
  autoUpdater.emit('before-quit-for-update')
  expect(quitting).toHaveBeenCalledOnce()
  expect(load).not.toHaveBeenCalled()

  const downloaded = vi.fn()
  // Other events come from the feed client, so this subscription loads it and replaces the fake's
  // opposite settings.
  updates.on('update-downloaded', downloaded)
  expect(client).toMatchObject({
    autoDownload: false,
    autoInstallOnAppQuit: false,
    disableWebInstaller: true,
  })
  const note = vi.fn()
  updates.on('note', note)
  client.logger?.info('Checking for update')
  expect(note.mock.calls).toEqual([['log', 'Checking for update']])
  const release = { version: '1.4.0' }
  updates.emit('update-downloaded', release)
  expect(downloaded.mock.calls[0]?.[0]).toBe(release)

  // The download that the check started fails on its own: an unhandled rejection would fail this test.
  await updates.check()
  // Node reports unhandled rejections after the pending microtasks, so the test stays alive for
  // one more turn of the event loop.
  await new Promise(setImmediate)
})
