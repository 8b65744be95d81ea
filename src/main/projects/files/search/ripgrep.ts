/*
 * Turns a `SearchSpec` into the arguments of ripgrep and finds the program to run them with. The
 * arguments ask for plain output with file names, so that it can be read the same way for one file
 * or many. The program is looked for in the bundled folders first, then on the search path and
 * last in the usual folders.
 */
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { SystemName } from '../../../../platform/operating-system.ts'
import { findTool } from '../../../desktop/toolchain/find-tool.ts'
import { PROTECTED_NAMES } from '../protected-names.ts'
import type { SearchSpec } from './search-spec.ts'

const USUAL_FOLDERS = ['/opt/homebrew/bin', '/usr/local/bin', '/usr/bin']

export function ripgrepArgv(spec: SearchSpec): string[] {
  const flags: [isOn: boolean, option: string][] = [
    [spec.fixed, '--fixed-strings'],
    [spec.word, '--word-regexp'],
    [spec.line, '--line-regexp'],
    [spec.invert, '--invert-match'],
    [spec.onlyMatching, '--only-matching'],
    [spec.pcre, '--pcre2'],
    [spec.hidden, '--hidden'],
  ]
  // Repeats the option before each value: "--type" with ts and py gives `--type ts --type py`, and
  // an empty list gives nothing.
  const each = (option: string, values: readonly (string | number)[]) =>
    values.flatMap((value) => [option, String(value)])
  // Where two settings exclude each other, the first one tested wins: `filesOnly` over `count`,
  // `ignoreCase` over `smartCase`. A count or context of 0 adds no option. Patterns follow
  // `--regexp` and paths follow `--`, so that one which begins with "-" is not read as an option.
  return [
    ...['--no-config', '--color', 'never'],
    ...each('--max-count', spec.maxCount ? [spec.maxCount] : []),
    ...each('--max-filesize', spec.maxFileBytes ? [spec.maxFileBytes] : []),
    ...['--max-columns', '400', '--max-columns-preview'],
    ...each(
      '--iglob',
      PROTECTED_NAMES.map((name) => `!${name}`),
    ),
    ...(spec.filesOnly
      ? ['--files-with-matches']
      : spec.count
        ? ['--count', '--with-filename']
        : ['--line-number', '--with-filename']),
    ...(spec.ignoreCase ? ['--ignore-case'] : spec.smartCase ? ['--smart-case'] : []),
    ...flags.filter(([isOn]) => isOn).map(([, option]) => option),
    ...each('--before-context', spec.before ? [spec.before] : []),
    ...each('--after-context', spec.after ? [spec.after] : []),
    ...each('--glob', spec.globs),
    ...each('--type', spec.types),
    ...each('--type-not', spec.typesNot),
    ...each('--regexp', spec.patterns),
    '--',
    ...spec.paths,
  ]
}

/** Where the package `@vscode/ripgrep` has the program for this system. */
function packagedFolder(): string[] {
  // An ES module has no `require` of its own, hence `createRequire`. It throws when the package
  // can't be loaded, which counts as having no folder. The lookahead changes "app.asar/" but
  // leaves a path that already has "app.asar.unpacked" as it is.
  try {
    const { rgPath } = createRequire(import.meta.url)('@vscode/ripgrep')
    return [dirname(rgPath).replace(/app\.asar(?=[\\/])/, 'app.asar.unpacked')]
  } catch {
    // There is none for this system.
    return []
  }
}

/** The folders of the programs that are shipped with the application. A program in its archive could not start. */
export const bundledToolDirectories = ({
  resources,
  application,
}: Record<'resources' | 'application', string>) =>
  [
    join(resources, 'app.asar.unpacked', 'resources', 'bin'),
    join(resources, 'resources', 'bin'),
    join(application, 'resources', 'bin'),
    ...packagedFolder(),
  ].filter((folder) => !/app\.asar(?:[\\/]|$)/.test(folder))

/** The program to run. Undefined when this computer has none, and the search goes on without it. */
export const findRipgrep = (
  system: SystemName,
  searchPath: string,
  bundled: readonly string[] = [],
): string | undefined =>
  findTool('rg', bundled, system) ??
  findTool('rg', searchPath, system) ??
  findTool('rg', USUAL_FOLDERS, system)
