/*
 * Checks which file and arguments Windows commands resolve to, on any system, by passing a disk
 * made from a plain object. Each row gives a command, the files that exist and the expected start
 * of the command line.
 */
import { expect, it } from 'vitest'
import { resolveCommandSpawn } from './resolve-spawn.ts'

const NODE = 'C:\\node'
const TOOLS = 'C:\\tools'
/**
 * Covers three traits of a Windows PATH: the name spelled "Path", a relative entry and a quoted
 * folder. What remains to search is TOOLS, then NODE.
 */
const env = { Path: `.;${TOOLS};"${NODE}"` }
/** As pnpm and npm write them for the programs that they install. */
const PNPM_LAUNCHER = `@IF EXIST "%~dp0\\node.exe" (\r\n  "%~dp0\\node.exe"  "%~dp0\\..\\lib\\tsc.js" %*\r\n) ELSE (\r\n  node  "%~dp0\\..\\lib\\tsc.js" %*\r\n)`
const NPM_LAUNCHER = `endLocal & goto #_undefined_# 2>NUL || title %COMSPEC% & "%_prog%"  "%dp0%\\node_modules\\vite\\bin\\vite.js" %*`

/**
 * The keys of files are the existing paths and the values their text. The argument "a b" has a
 * space to show that it stays one argument.
 */
function resolve(command: string, files: Record<string, string>) {
  const { file, args } = resolveCommandSpawn(command, ['a b'], 'win32', env, {
    exists: (path) => path in files,
    readText: (path) => files[path],
  })
  return [file, ...args]
}

// In the first row TOOLS comes earlier and has a node.exe, but NODE holds launcher, runtime and
// script together and wins. In the pnpm row, "..\lib\tsc.js" is resolved from C:\tools to
// C:\lib\tsc.js, and node.exe comes from the PATH because none lies beside the launcher.
it.each<[string, string, Record<string, string>, string[]]>([
  [
    'npm through its own Node.js',
    'npm',
    {
      [`${TOOLS}\\node.exe`]: '',
      [`${NODE}\\npm.cmd`]: '',
      [`${NODE}\\node.exe`]: '',
      [`${NODE}\\node_modules\\npm\\bin\\npm-cli.js`]: '',
    },
    [`${NODE}\\node.exe`, `${NODE}\\node_modules\\npm\\bin\\npm-cli.js`],
  ],
  [
    'npm.exe before npm.cmd',
    'npm',
    { [`${TOOLS}\\npm.cmd`]: '', [`${NODE}\\npm.exe`]: '' },
    [`${NODE}\\npm.exe`],
  ],
  [
    "the script of pnpm's launcher",
    'tsc',
    { [`${TOOLS}\\tsc.cmd`]: PNPM_LAUNCHER, 'C:\\lib\\tsc.js': '', [`${NODE}\\node.exe`]: '' },
    [`${NODE}\\node.exe`, 'C:\\lib\\tsc.js'],
  ],
  [
    "the script of npm's launcher, with the Node.js beside it",
    `${TOOLS}\\vite.cmd`,
    {
      [`${TOOLS}\\vite.cmd`]: NPM_LAUNCHER,
      [`${TOOLS}\\node_modules\\vite\\bin\\vite.js`]: '',
      [`${TOOLS}\\node.exe`]: '',
      [`${NODE}\\node.exe`]: '',
    },
    [`${TOOLS}\\node.exe`, `${TOOLS}\\node_modules\\vite\\bin\\vite.js`],
  ],
  [
    'a program before a launcher of the same folder',
    'x',
    { [`${TOOLS}\\x.exe`]: '', [`${TOOLS}\\x.cmd`]: '' },
    [`${TOOLS}\\x.exe`],
  ],
  ['a missing program as it was written', 'x', { '.\\x.exe': '' }, ['x']],
])('starts %s', (_, command, files, started) => {
  expect(resolve(command, files)).toEqual([...started, 'a b'])
})

// The launcher names a .ps1 file, which is neither a program nor a JavaScript file. The search has
// already settled on TOOLS, so x.exe in NODE must not be started instead.
it('says why a launcher cannot be started, and uses no program of a later folder', () => {
  const files = { [`${TOOLS}\\x.cmd`]: '"%~dp0\\x.ps1" %*', [`${TOOLS}\\x.ps1`]: '', [`${NODE}\\x.exe`]: '' }
  expect(() => resolve('x', files)).toThrow(`x is installed (${TOOLS}\\x.cmd), but through a launcher script`)
  expect(() => resolve('npx', {})).toThrow('npx is not installed on this computer')
})
