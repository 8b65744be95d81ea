// Starts Jarn: in Electron on a Mac and on Windows, elsewhere on the practice Mac.
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, openSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sitDown, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { readServiceSettings, withoutServiceVariables } from '../service/environment.ts'
import { openPage } from './open-page.ts'
import { jarnCommand, practiceFolder } from './practice.ts'
import { build, ensureChromium, ensureProgram, giveUp, projectRoot } from './prepare.ts'
import { toolCommand } from './tools.ts'

const SERVICE_ANSWER_MS = 3000
const LOG_LINES_SHOWN = 10

const fresh = process.argv.includes('--fresh')
const args = process.argv.slice(2).filter((argument) => argument !== '--fresh')

const LETTER = 'Its letter to you is in the practice browser, behind "Mail".'

/** An untouched Mac beside the usual one, which keeps its folder and its port. */
function freshWorld() {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-fresh-'))
  console.log(`A fresh practice Mac is in ${folder}. Other commands reach it with JARN_PRACTICE_FOLDER.`)
  return { folder, servicePort: 0, firstRun: true }
}

function firstSteps(folder: string): string {
  if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)
    return fresh
      ? `It has no display here. In a second terminal, JARN_PRACTICE_FOLDER=${folder} npm run picture -- now.png shows its setup. ${LETTER}`
      : 'It has no display here. In a second terminal, npm run ask -- "open Notes" types an ask, and npm run picture -- now.png shows the screen.'
  return fresh
    ? `To begin, follow the setup on its screen. ${LETTER}`
    : 'To begin, point at the notch at the top of its screen, click the field, type open Notes and press Return.'
}

async function startOnPracticeMac(): Promise<void> {
  const person = fresh ? undefined : await sitDown(practiceFolder)
  if (person) {
    await person
      .call('launchJarn', { args })
      .catch((error) => giveUp(`Jarn could not be opened: ${error.message}`))
    console.log('The practice Mac runs already: Jarn was opened on it, as it was built before.')
    person.close()
    return
  }
  ensureChromium()
  // The practice helper reads pixel rows with it.
  ensureProgram('tesseract', { debianPackage: 'tesseract-ocr' })
  const place = fresh ? freshWorld() : { folder: practiceFolder, ready: true }
  mkdirSync(place.folder, { recursive: true })
  const log = join(place.folder, 'log.txt')
  const output = openSync(log, 'w', 0o600)
  const world = startPractice({
    ...place,
    jarn: jarnCommand,
    jarnArguments: args,
    voice: true,
    output,
    waitForBuild: true,
  })
  const ended = once(world, 'exit')
  // The world ends on the same signal, and closes its Chromium and Jarn first.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
    process.on(signal, () => void world.kill(signal))
  // The world can start without Jarn. It may have ended by now, which is noticed below.
  build()
  world.send('built', () => {})
  try {
    const resident = await sitDownWhenReady(place.folder, world)
    await untilPainted(resident, fresh ? 'stage.html' : 'island.html')
    resident.close()
    console.log('Jarn runs on the practice Mac.')
    console.log(firstSteps(place.folder))
    console.log(`To end it, press Ctrl+C here. What it logs is in ${log}.`)
  } catch (error) {
    if (world.exitCode === null && world.signalCode === null) world.kill()
    const lines = readFileSync(log, 'utf8').trim().split('\n').slice(-LOG_LINES_SHOWN)
    giveUp([(error as Error).message, ...lines].join('\n'))
  }
  const [code] = await ended
  if (code) console.error(readFileSync(log, 'utf8').trim().split('\n').at(-1))
  process.exit(code ?? 0)
}

/** The npm package does not include Electron's executable. */
function ensureElectron(): string {
  const folder = join(projectRoot, 'node_modules/electron')
  const named = join(folder, 'path.txt')
  const program = () => join(folder, 'dist', readFileSync(named, 'utf8').trim())
  if (!existsSync(named) || !existsSync(program())) {
    console.log('Downloading Electron …')
    const { status } = spawnSync(...toolCommand('install-electron'), { stdio: 'inherit' })
    if (status !== 0) giveUp('Electron could not be downloaded: check the connection, then run this again.')
  }
  return program()
}

/** Builds the native helper of this system. Without it, Jarn still answers typed asks. */
async function ensureNativeHelper(): Promise<void> {
  // Not imported at the top: it brings the bundler along, which the practice Mac doesn't need.
  const { buildNativeHelper, isHelperTarget } = await import('./native-helper.ts')
  const target = `${process.platform}-${process.arch}`
  if (!isHelperTarget(target)) return
  try {
    await buildNativeHelper(target, join(projectRoot, 'resources'))
  } catch (error) {
    console.log(`Jarn can't click, type or hear the keys, because its native helper was not built: ${error}`)
  }
}

/** Starts the local service, unless an earlier start already has. Exits if another program holds the port. */
async function ensureService(wanted: number): Promise<{ port: number; ours: boolean }> {
  // Not imported at the top: the practice Mac loads the service in its own process.
  const { startService } = await import('../service/start.ts')
  try {
    const settings = readServiceSettings(process.env)
    const folder = join(practiceFolder, 'service')
    const { port } = await startService({ port: wanted, folder, openPage, ...settings })
    if (!settings.voice)
      console.log('No voice service is set, so Jarn cannot speak: put JARN_VOICE_KEY into service/.env.')
    if (!settings.speech)
      console.log('No speech service is set, so Jarn cannot listen: put JARN_SPEECH_KEY into service/.env.')
    if (!settings.model)
      console.log('No model is set, so Jarn cannot answer: put JARN_MODEL_KEY into service/.env.')
    return { port, ours: true }
  } catch (error) {
    // An earlier start of the service refuses a call without the public key in its own words.
    const runs = await fetch(`http://127.0.0.1:${wanted}/auth/v1/user`, {
      signal: AbortSignal.timeout(SERVICE_ANSWER_MS),
    })
      .then(async (reply) => (await reply.text()).includes('bad_api_key'))
      .catch(() => false)
    if (!runs) giveUp((error as Error).message)
    console.log('The service of an earlier start runs on with its settings. Press Ctrl+C there to end it.')
    return { port: wanted, ours: false }
  }
}

async function startInElectron(): Promise<void> {
  if (fresh) giveUp('"--fresh" works only with the practice Mac.')
  const program = ensureElectron()
  await ensureNativeHelper()
  build()
  const service = await ensureService(Number(process.env.JARN_SERVICE_PORT ?? 47810))
  const jarn = spawn(program, [projectRoot, ...args], {
    stdio: 'inherit',
    env: {
      JARN_SERVICE_URL: `http://127.0.0.1:${service.port}`,
      ...withoutServiceVariables(process.env),
      // The terminals of some editors set this, and Electron would run as plain Node.
      ELECTRON_RUN_AS_NODE: undefined,
    },
  })
  jarn.on('error', ({ message }) =>
    giveUp(`Electron could not be started (${message}): delete node_modules, then run this again.`),
  )
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      jarn.kill(signal)
      process.exit(0)
    })
  }
  jarn.on('exit', (code) => {
    // Jarn may have exited in order to relaunch, as it does for a new permission.
    if (service.ours && code === 0)
      console.log('Jarn has ended. Its local service runs on until you press Ctrl+C.')
    else process.exit(code ?? 1)
  })
}

await (process.platform === 'linux' ? startOnPracticeMac() : startInElectron())
