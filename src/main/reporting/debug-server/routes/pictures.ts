/*
 * Captures a window's page and saves it as a picture, then replies with the path and the window's
 * bounds. The routes share one handler and differ in how they get the window and in whether they
 * also read the character's pose. The window is checked before anything touches the disk.
 */
import { constants } from 'node:fs'
import { chmod, lstat, mkdir, writeFile } from 'node:fs/promises'
import { dirname, join, resolve, sep } from 'node:path'
import type { AppWindow } from '../../../../platform/windows.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { type DebugRoute, type DebugRoutes, pageOf, readFields, refuse } from '../route.ts'

const SHOTS_FOLDER = '/tmp/jarn-shots'
/**
 * The no-follow flag covers just the last part of the path. Links in the shots folder's own place
 * are caught by ensurePrivateFolder.
 */
const WRITE_WITHOUT_FOLLOWING =
  constants.O_WRONLY | constants.O_CREAT | constants.O_TRUNC | constants.O_NOFOLLOW

const READ_POSE = `(() => {
  const figure = document.querySelector('.jarn-char-frame')?.contentDocument?.querySelector('[data-face]')
  return {
    className: document.querySelector('.character')?.className ?? null,
    activity: figure?.dataset.activity ?? null,
    source: figure?.dataset.face ?? null,
  }
})()`

interface PictureRoutesDeps {
  getCharacterWindow(): AppWindow | null
  getIslandWindow(): AppWindow | null
  ensureOverlayWindow(): AppWindow | null
}

/** Every account may write to the folder's parent, so another one may have taken the name first. */
async function ensurePrivateFolder(folder: string): Promise<void> {
  // With recursive set, an existing folder is no error and keeps its owner and mode, so the steps
  // below must check and tighten it.
  await mkdir(folder, { recursive: true, mode: 0o700 })
  // Unlike stat, lstat describes a link itself and not its target.
  const found = await lstat(folder)
  if (found.isSymbolicLink()) throw new Error(`${folder} is a symlink`)
  // Windows has no getuid, so the owner is not compared there.
  if (process.getuid && found.uid !== process.getuid()) throw new Error(`${folder} belongs to another user`)
  await chmod(folder, 0o700)
}

async function writePicture(path: string, png: Uint8Array, shotsFolder: string): Promise<void> {
  // The added separator keeps a sibling such as /tmp/jarn-shots-old/a.png from counting as inside
  // /tmp/jarn-shots.
  if (resolve(path).startsWith(resolve(shotsFolder) + sep)) await ensurePrivateFolder(shotsFolder)
  await mkdir(dirname(path), { recursive: true })
  // The mode applies when the file is created; an overwritten file keeps its own.
  await writeFile(path, png, { mode: 0o600, flag: WRITE_WITHOUT_FOLLOWING })
}

/** Writes a window's page as a PNG, to the given path or else into `shotsFolder`. */
export function pictureRoutes(deps: PictureRoutesDeps, shotsFolder = SHOTS_FOLDER): DebugRoutes {
  const route =
    (getWindow: () => AppWindow | null, poseScript?: string): DebugRoute =>
    async (body) => {
      const path = textOr(readFields(body).path, '') || join(shotsFolder, `island-${Date.now()}.png`)
      const window = getWindow()
      const page = pageOf(window)
      if (!window || !page) return refuse(503, 'no island window')
      if (!window.isVisible()) return refuse(409, 'island hidden')
      await writePicture(path, await page.capture(), shotsFolder)
      // Without a script this stays undefined, which JSON leaves out of the reply.
      const pose = poseScript && (await page.run(poseScript))
      return { body: { ok: true, path, bounds: window.bounds(), pose } }
    }

  return {
    'POST /island-shot': route(deps.getIslandWindow),
    'POST /overlay-shot': route(deps.ensureOverlayWindow),
    'POST /character-shot': route(deps.getCharacterWindow, READ_POSE),
  }
}
