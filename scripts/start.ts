// Starts Jarn: in Electron on a Mac and on Windows, elsewhere on the practice Mac.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { sitDown, startPractice } from '../practice/person.ts'
import { startService } from '../practice/service/service.ts'
import { jarnCommand, practiceFolder } from './practice.ts'
import { build, ensureChromium, giveUp, projectRoot } from './prepare.ts'

const args = process.argv.slice(2)

async function startOnPracticeMac(): Promise<void> {
  const person = await sitDown(practiceFolder)
  if (person) {
    await person.call('launchJarn', { args })
    console.log('The practice Mac runs already: Jarn was opened on it, as it was built before.')
    person.close()
    return
  }
  ensureChromium()
  build()
  const world = startPractice({ folder: practiceFolder, jarn: jarnCommand })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => world.kill(signal))
  world.on('exit', (code) => process.exit(code ?? 1))
}

async function startInElectron(): Promise<void> {
  const folder = join(projectRoot, 'node_modules/electron')
  if (!existsSync(join(folder, 'path.txt'))) {
    console.log('Downloading Electron …')
    const { status } = spawnSync('install-electron', [], {
      stdio: 'inherit',
      shell: process.platform === 'win32',
    })
    if (status !== 0) giveUp('Electron could not be downloaded: check the connection, then run this again.')
  }
  build()
  const service = await startService({ port: 47810, folder: join(practiceFolder, 'service') }).catch(
    (error) => {
      // Where the port is taken, another start has brought it up.
      if (error.cause?.code !== 'EADDRINUSE') giveUp(error.message)
    },
  )
  const program = join(folder, 'dist', readFileSync(join(folder, 'path.txt'), 'utf8').trim())
  const jarn = spawn(program, [projectRoot, ...args], { stdio: 'inherit' })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      jarn.kill(signal)
      process.exit(0)
    })
  }
  jarn.on('exit', (code) => {
    // It may have ended in order to start again, as it does for a new permission.
    if (service && code === 0)
      console.log('Jarn has ended. Its local service runs on until you press Ctrl+C.')
    else process.exit(code ?? 1)
  })
}

await (process.platform === 'linux' ? startOnPracticeMac() : startInElectron())
