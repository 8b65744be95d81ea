// What `npm start`, `npm test` and `npm run picture` need before they can begin.
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  type Stats,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { findChromium } from '../practice/mac/chromium/launch.ts'
import { SPEECH_PACKAGES } from '../practice/speech/programs.ts'
import { WINE_PACKAGES } from '../practice/windows/programs.ts'
import { toolCommand } from './tools.ts'

export const projectRoot = dirname(import.meta.dirname)

/** Exits with one sentence that says what the user must do. */
export function giveUp(sentence: string): never {
  console.error(sentence)
  process.exit(1)
}

const onPath = (program: string) =>
  (process.env.PATH ?? '').split(':').some((folder) => existsSync(resolve(folder, program)))

/** Installs a missing program, or a file named by its full path, from its Debian package, where the system allows it. */
export function ensureProgram(program: string, { debianPackage = program, otherWay = '' } = {}): void {
  if (onPath(program)) return
  const isRoot = process.getuid?.() === 0
  if (!isRoot || !existsSync('/usr/bin/apt-get'))
    giveUp(`Jarn needs ${program} here: install it ("sudo apt-get install ${debianPackage}")${otherWay}.`)
  console.log(`Installing ${program} …`)
  const quiet = { stdio: 'ignore' as const, env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  spawnSync('apt-get', ['update'], quiet)
  spawnSync('apt-get', ['install', '-y', '--no-install-recommends', debianPackage], quiet)
  if (!onPath(program))
    giveUp(`${program} could not be installed: run "apt-get install ${debianPackage}" and see what it says.`)
}

/** Installs Chromium, which draws the practice Mac's screen, and the programs behind its sites and tools. */
export function ensureChromium(): void {
  ensureProgram('openssl')
  ensureProgram('perl', { debianPackage: 'perl-base' })
  ensureProgram('lsof')
  ensureProgram('pgrep', { debianPackage: 'procps' })
  ensureProgram('rg', { debianPackage: 'ripgrep' })
  if (!process.env.JARN_CHROMIUM) ensureProgram('chromium', { otherWay: ', or name it in JARN_CHROMIUM' })
  try {
    findChromium(process.env)
  } catch (error) {
    giveUp((error as Error).message)
  }
}

/** Installs the voice and the recogniser of the practice world. */
export function ensureSpeech(): void {
  for (const [debianPackage, file] of Object.entries(SPEECH_PACKAGES)) ensureProgram(file, { debianPackage })
}

/** Installs what runs Windows programs here. */
export function ensureWine(): void {
  for (const [debianPackage, file] of Object.entries(WINE_PACKAGES)) ensureProgram(file, { debianPackage })
}

/** Each file at or below the path, with its size and time. */
function* filesBelow(path: string): Generator<[string, Stats]> {
  const facts = statSync(path)
  if (!facts.isDirectory()) yield [path, facts]
  else for (const name of readdirSync(path).sort()) yield* filesBelow(join(path, name))
}

const APPLICATION_SOURCES = ['src', 'service', 'electron.vite.config.ts', 'package.json', 'package-lock.json']

/** Changes whenever a file at or below the paths does; cheap, since it reads no file. */
export function sourceStamp(paths: readonly string[]): string {
  const hash = createHash('sha256')
  for (const start of paths)
    for (const [file, { mtimeMs, size }] of filesBelow(join(projectRoot, start)))
      hash.update(`${file} ${mtimeMs} ${size}\n`)
  return hash.digest('hex')
}

/** Builds the application into the folder, unless it already holds a build of the current sources. */
export function build(folder = join(projectRoot, 'out')): void {
  const stampFile = join(folder, 'sources.txt')
  const stamp = sourceStamp(APPLICATION_SOURCES)
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return
  // A failed build must not be mistaken for the previous one.
  rmSync(stampFile, { force: true })
  try {
    execFileSync(...toolCommand('electron-vite', ['build', '--logLevel', 'warn']), {
      cwd: projectRoot,
      env: { ...process.env, JARN_OUT: folder },
      stdio: ['ignore', 'ignore', 'inherit'],
    })
  } catch {
    giveUp('The build failed; the lines above say where.')
  }
  mkdirSync(folder, { recursive: true })
  writeFileSync(stampFile, stamp)
}
