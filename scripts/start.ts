// Starts Jarn: in Electron on a Mac and on Windows, elsewhere on the practice Mac.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { sitDown, startPractice } from '../practice/person.ts'
import { startService } from '../practice/service/service.ts'
import { build, ensureChromium, giveUp, projectRoot } from './prepare.ts'

const args = process.argv.slice(2)

/** Where the practice world keeps everything, and where a second start finds it. */
export const practiceFolder = process.env.JARN_PRACTICE_FOLDER ?? join(homedir(), '.jarn-practice')

async function startOnPracticeMac(): Promise<void> {
  const person = await sitDown(practiceFolder)
  if (person) {
    const { pid } = await person.call('launchJarn', { args })
    console.log(`The practice Mac runs already; Jarn was started on it (process ${pid}).`)
    person.close()
    return
  }
  ensureChromium()
  build()
  const jarn = `"${process.execPath}" "${join(projectRoot, 'out/main/chromium.js')}"`
  const world = startPractice({ folder: practiceFolder, jarn })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => world.kill(signal))
  world.on('exit', (code) => process.exit(code ?? 1))
}

async function startInElectron(): Promise<void> {
  const folder = join(projectRoot, 'node_modules/electron')
  if (!existsSync(join(folder, 'path.txt'))) {
    const { status } = spawnSync('install-electron', [], {
      stdio: 'inherit',
      shell: process.platform === 'win32',
    })
    if (status !== 0) giveUp('Electron could not be downloaded: check the connection, then run this again.')
  }
  build()
  const service = await startService({ port: 47810, folder: join(practiceFolder, 'service') }).catch(
    // Another start brought it up.
    () => undefined,
  )
  const program = join(folder, 'dist', readFileSync(join(folder, 'path.txt'), 'utf8').trim())
  const jarn = spawn(program, [projectRoot, ...args], { stdio: 'inherit' })
  jarn.on('exit', async (code) => {
    await service?.close()
    process.exit(code ?? 1)
  })
}

await (process.platform === 'linux' ? startOnPracticeMac() : startInElectron())
