/*
 * Takes a picture of the screen or of a named window and saves it as a .png. Destination and order
 * are checked before the capture, so a refusal there takes no picture, and cancellation is tested
 * before folders are made or the file is written.
 */
import { writeFile } from 'node:fs/promises'
import { trimmedText } from '../../../../../shared/util/cut-text.ts'
import { saveScreenshot } from '../../../../desktop/chores/screenshot-files.ts'
import type { ToolReceipt, ToolRunContext } from '../../../loop/tool-contract.ts'
import { Refusal, throwIfCancelled, throwIfUnordered } from '../refusal.ts'
import type { Workspace } from '../workspace.ts'
import { fileReceipt, makeFolders } from './write.ts'

/** Without a check, such a name would be taken for a folder. */
const OTHER_PICTURE = /\.(?:jpe?g|gif|heic|tiff?|webp|bmp|pdf)$/i

/** The target is a folder or a ".png" file. Without one, the picture goes where the system would put it. */
export async function screenshot(files: Workspace, context: ToolRunContext): Promise<ToolReceipt> {
  const { rules, isWindows } = files.home
  const usual = isWindows ? '~/Pictures/Screenshots' : '~/Desktop'
  const target = context.step.target?.trim() || usual
  if (OTHER_PICTURE.test(target)) throw new Refusal('bad_name', 'a screenshot is saved as .png: name it so')
  const name = /\.png$/i.test(target) ? rules.basename(target) : undefined
  // "shot.png" equals its own basename and goes to the usual folder, "~/a/shot.png" goes to ~/a,
  // and a target without .png is itself the folder.
  const folderText = name === target ? usual : name ? rules.dirname(target) : target
  const { path, make } = await files.access.destination(folderText, 'change', 'make-parents')
  // Called only for its refusal: the folder may be allowed while the file in it is not.
  if (name) await files.access.destination(rules.join(path, name), 'change', 'make-parents')
  const at = files.home.placeOf(name ? rules.join(path, name) : path)
  await throwIfUnordered(context, { does: 'create', at })
  const { png, of } = await files.takeScreenshot(trimmedText(context.step.input.window) || 'screen')
  throwIfCancelled(context.signal)
  const saved = await saveScreenshot({
    capturePng: async () => png,
    folder: () => path,
    // The path comes last, after its parents. It may exist already, which makeFolders accepts.
    mkdir: () => makeFolders(files, [...make, path]),
    ...(name && { name }),
    now: () => new Date(),
    platform: files.system,
    join: rules.join,
    // The wx flag makes the write fail if the name is taken, so an existing file is not
    // overwritten.
    writeFile: (file, bytes) => writeFile(file, bytes, { flag: 'wx' }),
  })
  if (!saved.ok) throw new Refusal('screenshot_failed', `no screenshot was saved: ${saved.error}`)
  return fileReceipt(files, context, `saved a picture of ${of} as`, saved.path)
}
