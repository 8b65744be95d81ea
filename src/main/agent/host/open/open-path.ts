import type { Stats } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import { expandHome } from '../../../../shared/util/expand-home.ts'
import { isDocument } from '../../../connectors/files/open-result.ts'
import type { OpenResult } from '../../tools/open/deps.ts'
import type { OpenerDeps, OpeningAsk } from './deps.ts'

const extensions = (list: string) => new RegExp(`\\.(?:${list.split(/\s+/).join('|')})[\\\\/. ]*$`, 'i')

const RUNS_WHEN_OPENED = extensions(
  `app command tool terminal workflow action scpt scptd applescript pkg mpkg jar prefpane saver mobileconfig
  shortcut webloc inetloc fileloc exe com bat cmd scr pif msi msix appx msc cpl hta lnk url reg ps1 vbs vbe jse wsf wsh`,
)
/** The default handlers of these run them on Windows. */
const RUNS_ON_WINDOWS = extensions('js py pyw sh')
const SOURCE_CODE = extensions(
  'c cc cpp cs css go h hpp java js jsx kt mjs php py rb rs sh sql swift toml ts tsx vue yaml yml',
)
const EXECUTE_BITS = 0o111
/** Beside documents, these run nothing either: disk images, archives, pages, songs, films, books and raw photos. */
const RUNS_NOTHING = extensions(
  `dmg iso img sparseimage tar gz tgz bz2 xz 7z rar html htm ogg opus wma wmv mpg mpeg srt mobi azw3 dng cr2 cr3 nef arw
  raf`,
)

/** Opens files and folders. Nothing that is blocked or would run is opened. */
export function createPathOpener({ os, loopOs, world, isBlockedPath }: OpenerDeps) {
  const isRefused = (path: string) =>
    isBlockedPath(path) || RUNS_WHEN_OPENED.test(path) || (os.name === 'win32' && RUNS_ON_WINDOWS.test(path))

  /** On disks without permissions of their own, such as exFAT ones, macOS shows every file as executable. */
  const isProgram = (real: string, entry: Stats) =>
    entry.isFile() && (entry.mode & EXECUTE_BITS) !== 0 && !isDocument(real) && !RUNS_NOTHING.test(real)

  /** A link is judged by its own name and by what it points to. */
  async function check(given: string): Promise<{ error: string } | { path: string; isFolder: boolean }> {
    const expanded = expandHome(given, os.homeFolder)
    if (!os.path.isAbsolute(expanded)) return { error: 'not_found' }
    const path = os.path.normalize(expanded)
    if (isRefused(path)) return { error: 'not_allowed' }
    const [real, entry] = await Promise.all([realpath(path), stat(path)]).catch(() => [])
    if (!real || !entry) return { error: 'not_found' }
    if (isRefused(real) || isProgram(real, entry)) return { error: 'not_allowed' }
    return { path, isFolder: entry.isDirectory() }
  }

  async function openWith(ask: OpeningAsk, app: string, given: string): Promise<OpenResult> {
    const checked = await check(given)
    if ('error' in checked) return { ok: false, error: checked.error }
    const onWindows = loopOs.platform === 'win32'
    if (onWindows && !checked.isFolder) return { ok: false, error: 'unsupported' }
    await ask.beforeOpen()
    if (!(await loopOs.openWith(app, checked.path))) return { ok: false, error: 'open_failed' }
    ask.footprint.openedApps.add(app)
    // Windows shows the folder in its file manager, whatever app was named.
    return onWindows ? { ok: true } : { ok: true, app }
  }

  async function openPath(
    ask: OpeningAsk,
    given: string,
    frontApp: () => Promise<string | null>,
  ): Promise<OpenResult> {
    const checked = await check(given)
    if ('error' in checked) return { ok: false, error: checked.error }
    const editor = !checked.isFolder && SOURCE_CODE.test(checked.path) && world.defaultEditor()
    if (editor) return openWith(ask, editor, checked.path)
    await ask.beforeOpen()
    try {
      await os.openPath(checked.path)
    } catch {
      return { ok: false, error: 'open_failed' }
    }
    const app = await frontApp()
    if (app) ask.footprint.openedApps.add(app)
    return { ok: true }
  }

  return {
    openWith,
    openPath,
    isDirectory: (path: string): Promise<boolean> =>
      stat(expandHome(path, os.homeFolder)).then(
        (entry) => entry.isDirectory(),
        () => false,
      ),
  }
}
