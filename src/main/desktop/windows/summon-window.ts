import { stat } from 'node:fs/promises'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { toolSucceeds } from '../../../platform/tool-output.ts'

const SUMMON_TIMEOUT_MS = 5000

interface SummonRecipe {
  match: RegExp
  bare: readonly string[]
  /** Takes a folder as the script's argument. */
  withDir?: readonly string[]
}

/** A new window opens on the desktop that the user sees; only then may its application come forward. */
const tell = (app: string, ...lines: string[]) => [
  `tell application "${app}"`,
  ...lines,
  'activate',
  'end tell',
]
const withFolder = (lines: readonly string[]) => ['on run argv', ...lines, 'end run']
const enterFolder = '"cd " & quoted form of (item 1 of argv)'

export const SUMMON_RECIPES: readonly SummonRecipe[] = [
  {
    match: /^terminal$/i,
    bare: tell('Terminal', 'do script ""'),
    withDir: withFolder(tell('Terminal', `do script ${enterFolder}`)),
  },
  {
    match: /^iterm2?$/i,
    bare: tell('iTerm', 'create window with default profile'),
    withDir: withFolder(
      tell(
        'iTerm',
        'create window with default profile',
        `tell current session of current window to write text ${enterFolder}`,
      ),
    ),
  },
  {
    match: /^finder$/i,
    bare: tell('Finder', 'make new Finder window'),
    // Read outside the "tell" block, where Finder would take "POSIX file" for an object of its own.
    withDir: withFolder([
      'set theFolder to (POSIX file (item 1 of argv)) as alias',
      ...tell('Finder', 'make new Finder window to theFolder'),
    ]),
  },
  { match: /^safari$/i, bare: tell('Safari', 'make new document') },
  { match: /^(google )?chrome$/i, bare: tell('Google Chrome', 'make new window') },
  { match: /^brave( browser)?$/i, bare: tell('Brave Browser', 'make new window') },
  { match: /^(microsoft )?edge$/i, bare: tell('Microsoft Edge', 'make new window') },
]

/** Returns the osascript arguments, or undefined for an application that can't be asked for a window. */
function summonWindowCommand(app: string, folder = ''): string[] | undefined {
  const recipe = SUMMON_RECIPES.find(({ match }) => match.test(app.trim()))
  if (!recipe) return undefined
  const usable = folder.startsWith('/') && !/[\r\n\0]/.test(folder)
  const { bare, withDir } = recipe
  const lines = usable && withDir ? withDir : bare
  return [...lines.flatMap((line) => ['-e', line]), ...(usable && withDir ? [folder] : [])]
}

const isFolder = (path: string) =>
  stat(path).then(
    (entry) => entry.isDirectory(),
    () => false,
  )

/** Opens a window of the application where the user is; false where that isn't known to work. */
export async function summonWindowHere(
  os: Pick<OperatingSystem, 'name' | 'run'>,
  app: string,
  folder = '',
): Promise<boolean> {
  if (os.name !== 'darwin') return false
  const place = folder.trim()
  const command = summonWindowCommand(app, (await isFolder(place)) ? place : '')
  if (!command) return false
  return toolSucceeds(os, '/usr/bin/osascript', command, { timeoutMs: SUMMON_TIMEOUT_MS })
}
