/*
 * Runs the file ops from a page's client through a message link to the registered handlers, with
 * the blocked folders kept in a temporary store. The folder picker and the calls that would reach
 * the desktop are fakes. Each test calls setUp for its own store and then acts as the island or
 * the connections page, since the answer can depend on the caller.
 */
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createIpcClient } from '../../../preload/client.ts'
import { FILES_IPC } from '../../../shared/ipc/files.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import type { PageName } from '../../ipc/own-pages.ts'
import { createBlockedFolders } from '../../safety/blocked-folders/blocked-folders.ts'
import { createKeyValueStores } from '../../storage/key-value-store.ts'
import { registerFileIpc } from './register-file-ipc.ts'

const HOME = '/Users/ada'

function setUp(picked: string | null = null) {
  const { messages, connectPage } = createMessageLink()
  const store = createKeyValueStores(tempFolder()).open('settings')
  const showInFolder = vi.fn(async () => {})
  registerFileIpc({
    messages,
    showInFolder,
    openPath: vi.fn(),
    findFiles: vi.fn(),
    blocked: createBlockedFolders({ store, os: { name: 'darwin', homeFolder: HOME }, env: {} }),
    // Null, the default, acts as a user who cancels.
    pickFolder: async () => picked,
  })
  const pageCalls = (page: PageName) => {
    const { invokeOp } = createIpcClient(connectPage(page).endpoint)
    const { background } = IPC_DOMAIN
    return {
      block: (path?: string) => invokeOp(background, FILES_IPC.blockFolder, path),
      unblock: (path: string) => invokeOp(background, FILES_IPC.unblockFolder, path),
      reveal: (path: string) => invokeOp(background, FILES_IPC.reveal, path),
    }
  }
  return { island: pageCalls('island'), connections: pageCalls('connections'), showInFolder }
}

it('blocks the folder that the user chooses, and shows nothing in it any more', async () => {
  const { island, showInFolder } = setUp(`${HOME}/Private`)
  expect(await island.block()).toEqual({ folders: [`${HOME}/Private`] })
  // The case differs from the blocked folder's, and the path is refused all the same.
  expect(await island.reveal(`${HOME}/private/a.pdf`)).toMatchObject({ ok: false })
  expect(showInFolder).not.toHaveBeenCalled()
  // An empty path names no folder, so the list stays. The next call has other case and a slash at
  // the end, and still finds the entry.
  expect(await island.unblock('')).toEqual({ folders: [`${HOME}/Private`] })
  expect(await island.unblock(`${HOME}/PRIVATE/`)).toEqual({ folders: [] })
  expect(await island.reveal(`${HOME}/private/a.pdf`)).toEqual({ ok: true })
})

it('leaves the list alone when the user cancels or chooses a folder that cannot be blocked', async () => {
  const { island } = setUp()
  // Without a path the picker is asked, and its null gives no error. The next call brings its own
  // path, so an error tells why nothing was added.
  expect(await island.block()).toEqual({ folders: [] })
  expect(await island.block(HOME)).toEqual({ folders: [], error: 'Jarn cannot block that folder.' })
})

it('lets only the pages that steer work unblock a folder', async () => {
  const { island, connections } = setUp()
  await island.block(`${HOME}/Private`)
  // The call is refused as a whole. The unblock with an empty path below only reads the list.
  await expect(connections.unblock(`${HOME}/Private`)).rejects.toThrow()
  expect(await island.unblock('')).toEqual({ folders: [`${HOME}/Private`] })
})
