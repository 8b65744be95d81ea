// What `npm start`, `npm test` and `npm run picture` need before they can begin.
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

export const projectRoot = dirname(import.meta.dirname)

/** Ends the script with one sentence that says what a person must do. */
export function giveUp(sentence: string): never {
  console.error(sentence)
  process.exit(1)
}

function findsChromium(): boolean {
  if (process.env.JARN_CHROMIUM) return existsSync(process.env.JARN_CHROMIUM)
  return (process.env.PATH ?? '').split(':').some((folder) => existsSync(join(folder, 'chromium')))
}

/** The practice Mac's screen is drawn by Chromium, which comes with the system's packages. */
export function ensureChromium(): void {
  if (findsChromium()) return
  const isRoot = process.getuid?.() === 0
  if (!isRoot || !existsSync('/usr/bin/apt-get'))
    giveUp(
      'Jarn needs Chromium here: install it ("sudo apt-get install chromium"), or name it in JARN_CHROMIUM.',
    )
  console.log('Installing Chromium …')
  const quiet = { stdio: 'ignore' as const, env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }
  spawnSync('apt-get', ['update'], quiet)
  spawnSync('apt-get', ['install', '-y', '--no-install-recommends', 'chromium'], quiet)
  if (!findsChromium())
    giveUp('Chromium could not be installed: run "apt-get install chromium" and see what it says.')
}

function* filesBelow(path: string): Generator<string> {
  if (!statSync(path).isDirectory()) yield path
  else for (const name of readdirSync(path).sort()) yield* filesBelow(join(path, name))
}

/** Changes whenever a source file does; cheap, since it reads no file. */
function sourceStamp(): string {
  const hash = createHash('sha256')
  for (const start of ['src', 'electron.vite.config.ts', 'package-lock.json'])
    for (const file of filesBelow(join(projectRoot, start))) {
      const { mtimeMs, size } = statSync(file)
      hash.update(`${file} ${mtimeMs} ${size}\n`)
    }
  return hash.digest('hex')
}

/** Builds the application into the folder unless it stands there already, built from these very sources. */
export function build(folder = join(projectRoot, 'out')): void {
  const stampFile = join(folder, 'sources.txt')
  const stamp = sourceStamp()
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return
  try {
    execFileSync('electron-vite', ['build', '--logLevel', 'warn'], {
      cwd: projectRoot,
      env: { ...process.env, JARN_OUT: folder },
      stdio: ['ignore', 'ignore', 'inherit'],
      shell: process.platform === 'win32',
    })
  } catch {
    giveUp('The build failed; the lines above say where.')
  }
  mkdirSync(folder, { recursive: true })
  writeFileSync(stampFile, stamp)
}
