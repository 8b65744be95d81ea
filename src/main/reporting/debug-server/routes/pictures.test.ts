/*
 * Runs the picture route against real temporary folders, to check who can read what it writes and
 * where a write can land. A fake window supplies fixed picture bytes, so the file's content shows
 * whether the write happened.
 */
import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { pictureRoutes } from './pictures.ts'

const window = {
  isDestroyed: () => false,
  isVisible: () => true,
  bounds: () => ({ x: 0, y: 0, width: 1, height: 1 }),
  page: { isDestroyed: () => false, capture: async () => Buffer.from('picture') },
} as unknown as AppWindow

function routesInto(folder: string) {
  const getWindow = () => window
  const routes = pictureRoutes(
    { getCharacterWindow: getWindow, getIslandWindow: getWindow, ensureOverlayWindow: getWindow },
    folder,
  )
  return async (body = {}) => routes['POST /island-shot']!(JSON.stringify(body))
}
const modeOf = (path: string) => statSync(path).mode & 0o777

it('keeps pictures from other accounts, also in a folder that was open to them', async () => {
  const folder = join(tempFolder(), 'shots')
  mkdirSync(folder)
  // Set separately because the umask can take bits away from a mode given to mkdir.
  chmodSync(folder, 0o777)
  const { body } = await routesInto(folder)()
  const { path } = body as { path: string }
  expect([readFileSync(path, 'utf8'), modeOf(path), modeOf(folder)]).toEqual(['picture', 0o600, 0o700])
})

it('writes nothing through a link that was planted', async () => {
  const [folder, elsewhere] = [tempFolder(), tempFolder()]
  symlinkSync(elsewhere, join(folder, 'shots'))
  // A recursive mkdir accepts a link to an existing folder, so the later lstat check has to refuse
  // it.
  await expect(routesInto(join(folder, 'shots'))()).rejects.toThrow('is a symlink')
  expect(readdirSync(elsewhere)).toEqual([])

  // Here the folder is real and passes its checks. The link is the last part of the path, and
  // opening it without following fails with ELOOP.
  const target = join(elsewhere, 'mine')
  writeFileSync(target, 'mine')
  symlinkSync(target, join(folder, 'island.png'))
  await expect(routesInto(folder)({ path: join(folder, 'island.png') })).rejects.toThrow('ELOOP')
  expect(readFileSync(target, 'utf8')).toBe('mine')
})

it("refuses another user's folder", async () => {
  const folder = tempFolder()
  // Pretends that the process has a different user id, since changing the folder's owner would
  // need more rights.
  const getuid = vi.spyOn(process as { getuid(): number }, 'getuid').mockReturnValue(statSync(folder).uid + 1)
  await expect(routesInto(folder)()).rejects.toThrow('belongs to another user')
  getuid.mockRestore()
  expect(readdirSync(folder)).toEqual([])
})
