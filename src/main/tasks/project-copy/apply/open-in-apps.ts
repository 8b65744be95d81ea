import { lstatSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { withoutEscapes } from '../../../desktop/terminals/processes.ts'

const FILES_MAX = 50
const NAMED = 3
const LSOF = { timeoutMs: 4000, maxBytes: 1_000_000, environment: { LC_ALL: 'en_US.UTF-8' } }
const READERS = /^(?:git|lsof|mds|mdworker|mds_stores|fseventsd|Spotlight)/i

/** Some editors hold their files in a process with another name than the app's. */
const APP_NAMES: readonly [RegExp, string][] = [
  [/^code(?:$| helper| - insiders)/i, 'Visual Studio Code'],
  [/^(?:n?vim|view)$/, 'Vim'],
  [/^emacs/i, 'Emacs'],
  [/^idea$/, 'IntelliJ IDEA'],
  [/^webstorm$/, 'WebStorm'],
  [/^pycharm$/, 'PyCharm'],
  [/^phpstorm$/, 'PhpStorm'],
  [/^goland$/, 'GoLand'],
  [/^rubymine$/, 'RubyMine'],
  [/^clion$/, 'CLion'],
  [/^rider$/, 'Rider'],
  [/^studio$/, 'Android Studio'],
  [/^(?:sublime_text|plugin_host.*)$/, 'Sublime Text'],
  [/^zed$/, 'Zed'],
  [/^soffice(?:\.bin)?$/, 'LibreOffice'],
  [/^com\.apple\.TextEdit/, 'TextEdit'],
]

export interface OpenFile {
  file: string
  /** The app that has it open. */
  app: string
}

const friendlyApp = (command: string): string =>
  APP_NAMES.find(([pattern]) => pattern.test(command))?.[1] ?? command.replace(/ Helper\b.*$/, '')

/** Finds the apps that have one of the files open. Their old version could be saved over a change. */
export async function openInApps(
  os: Pick<OperatingSystem, 'name' | 'run'>,
  files: readonly string[],
): Promise<OpenFile[]> {
  const asked = files.slice(0, FILES_MAX)
  if (os.name === 'win32' || asked.length === 0) return []
  // The lock of Emacs is a link to nowhere.
  const beside = (file: string, name: string) =>
    lstatSync(join(dirname(file), name), { throwIfNoEntry: false }) !== undefined
  const rows = asked.flatMap((file) => [
    ...(beside(file, `.${basename(file)}.swp`) ? [{ file, app: 'Vim' }] : []),
    ...(beside(file, `.#${basename(file)}`) ? [{ file, app: 'Emacs' }] : []),
  ])
  const lsof = os.name === 'darwin' ? '/usr/sbin/lsof' : 'lsof'
  // It fails when one of the files is not open.
  const { stdout = '' } = await os
    .run(lsof, ['-F', 'pcn', '+c', '0', '--', ...asked], LSOF)
    .catch((error: { stdout?: string }) => error)
  let [pid, command] = [0, '']
  for (const line of stdout.split('\n')) {
    const value = withoutEscapes(line.slice(1))
    if (line.startsWith('p')) pid = Number(value)
    else if (line.startsWith('c')) command = value
    else if (line.startsWith('n') && asked.includes(value) && pid !== process.pid && command) {
      const app = friendlyApp(command)
      const isKnown = rows.some((row) => row.file === value && row.app === app)
      if (!READERS.test(command) && !isKnown) rows.push({ file: value, app })
    }
  }
  return rows
}

/** Warns the user of each app. Empty when no file is open. */
export function openInAppsLine(rows: readonly OpenFile[], root: string): string {
  return [...Map.groupBy(rows, ({ app }) => app)]
    .map(([app, open]) => {
      const names = open.map(({ file }) => relative(root, file).replaceAll('\\', '/'))
      const more = names.length > NAMED ? ` and ${names.length - NAMED} more` : ''
      return `${app} has ${names.slice(0, NAMED).join(', ')}${more} open: reload ${names.length === 1 ? 'it' : 'them'} there before saving, or the old version may be written back over the change.`
    })
    .join(' ')
}
