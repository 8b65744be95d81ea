// Starts the practice world: a Mac drawn by Chromium, the local service, and Jarn among them.
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { accessSync, constants, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import type { Socket } from 'node:net'
import { join, resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { parseArgs } from 'node:util'
import {
  readExchangeClients,
  readJudgeSettings,
  readModelSettings,
  readSearchSettings,
  readSpeechSettings,
  readVoiceSettings,
  withoutServiceVariables,
} from '../service/environment.ts'
import type { ModelSettings, VoiceSettings } from '../service/settings.ts'
import { findChromium, launchChromium } from './mac/chromium/launch.ts'
import { parseBeyond } from './mac/helper/beyond.ts'
import { prepareHome } from './mac/home/home-folder.ts'
import { serveSecureSites } from './mac/https/secure-sites.ts'
import { createJarnLauncher } from './mac/jarn.ts'
import { listenPrivately } from './mac/socket.ts'
import { MEMORY_SETTINGS } from './person.ts'
import { DEFAULT_SETTINGS } from './service/settings.ts'
import type { Recogniser } from './speech/recogniser.ts'

/** How long Chromium may take to save its pages' storage. */
const CLOSE_TIMEOUT_MS = 3000
const PRACTICE_ACCOUNT = 'robin@practice.example'

// Node warns at every start that its TypeScript transform, which the pages need, is experimental.
process.removeAllListeners('warning')
// With Node's own listener removed, other warnings would vanish as well, so they are printed here.
process.on('warning', (warning) => {
  if (warning.name !== 'ExperimentalWarning') console.warn(warning)
})

/** Clean-up to run when this process ends, in reverse order. */
const endings: (() => unknown)[] = []
/**
 * Several events can ask for the end, and the clean-up causes some itself: closing Chromium
 * settles chromium.ended, which calls end() again. Only the first call counts, with its code and
 * reason.
 */
let ending = false

/**
 * Each step is awaited before the next, so a part stops before those it was built on: Jarn first,
 * then the service, the scripted model, voice, speech, Chromium and last the socket.
 * process.exit() then fires the "exit" handlers, which kill what is still running.
 */
async function end(code: number, reason?: string): Promise<void> {
  if (ending) return
  ending = true
  if (reason) console.error(reason)
  for (const stop of endings.toReversed()) await stop()
  process.exit(code)
}

/**
 * Positional arguments are allowed because they are passed on to Jarn. parseArgs itself throws on
 * an unknown option, and start()'s caller prints that message.
 */
function readOptions() {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: {
      folder: { type: 'string' },
      headless: { type: 'boolean', default: false },
      'save-power': { type: 'boolean', default: false },
      'reduce-motion': { type: 'boolean', default: false },
      'first-run': { type: 'boolean', default: false },
      jarn: { type: 'string' },
      ready: { type: 'boolean', default: false },
      voice: { type: 'boolean', default: false },
      'wait-for-build': { type: 'boolean', default: false },
      beyond: { type: 'string' },
      german: { type: 'boolean', default: false },
      'service-port': { type: 'string', default: process.env.JARN_SERVICE_PORT ?? '47810' },
    },
  })
  // Text such as "abc" becomes NaN and fails the integer check, as 1.5 does. 0 is valid and asks
  // for any free port.
  const port = Number(values['service-port'])
  if (!values.folder || !Number.isInteger(port) || port < 0 || port > 65535) {
    throw new Error(
      'Usage: node practice/start.ts --folder FOLDER [--headless] [--save-power] [--reduce-motion] [--ready] [--first-run] [--voice] [--wait-for-build] [--beyond knock,filefind] [--german] [--jarn "COMMAND"] [--service-port 47810] [-- ARGUMENTS OF JARN]',
    )
  }
  return {
    ...values,
    beyond: parseBeyond(values.beyond),
    folder: resolve(values.folder),
    port,
    args: positionals,
  }
}

/**
 * An existing folder is accepted and keeps its mode, since the mode applies only to folders made
 * here. The separate access check catches one that exists but can't be written to.
 */
function prepareFolder(folder: string) {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    accessSync(folder, constants.W_OK | constants.X_OK)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    throw new Error(
      `The practice Mac can’t keep its files in ${folder} (${code}): name another folder in JARN_PRACTICE_FOLDER.`,
    )
  }
}

/** Marks the first-run setup as done. */
function finishSetup(userData: string): void {
  // Keeps the other settings in the file and changes only this one, so the step can be repeated at
  // each start.
  mkdirSync(userData, { recursive: true, mode: 0o700 })
  const file = join(userData, 'jarn-desktop.json')
  const settings = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
  writeFileSync(file, JSON.stringify({ ...settings, onboardingCompleted: true }))
}

/**
 * The modules are imported here, not at the top, so a start with a configured model never loads
 * them.
 */
async function startScript(): Promise<ModelSettings> {
  const [{ startScriptedModel }, { SCRIPT_NAME }] = await Promise.all([
    import('./model/server.ts'),
    import('./model/script/forms.ts'),
  ])
  const script = await startScriptedModel()
  endings.push(script.close)
  console.log(
    `No model is set, so "${SCRIPT_NAME}" answers: a script that knows a few sentence forms. Put JARN_MODEL_KEY into service/.env for a real model.`,
  )
  return script.settings
}

/**
 * Runs even when another speech service is configured, because the practice voice needs its
 * recogniser and the Mac passes it phrases through addPhrases.
 */
async function startSpeech() {
  const { startPracticeSpeech } = await import('./speech/server.ts')
  const speech = await startPracticeSpeech()
  endings.push(speech.close)
  return speech
}

async function startVoice(recogniser: Recogniser): Promise<VoiceSettings> {
  const { startPracticeVoice } = await import('./voice/server.ts')
  const voice = await startPracticeVoice(recogniser)
  endings.push(voice.close)
  return voice.settings
}

/**
 * A new password for each call: 24 random bytes give 32 characters of base64url.
 */
const newPracticeAccount = () => ({
  email: PRACTICE_ACCOUNT,
  password: randomBytes(24).toString('base64url'),
})

/**
 * The order carries the design: the socket opens first, Chromium starts early because it is slow,
 * and the service follows because Jarn's environment needs its port. Jarn may launch before the
 * Mac is ready, since its connection waits. Each part registers its clean-up once it has started,
 * so a failure halfway still stops what is running.
 */
async function start(): Promise<void> {
  // Listens before the first await, so a message that comes early isn't lost. It matters only with
  // --wait-for-build.
  const built = once(process, 'message')
  const options = readOptions()
  const { folder, port, headless, ready, voice: wantsVoice, jarn: command, args } = options
  prepareFolder(folder)
  if (!options['first-run']) finishSetup(process.env.JARN_USER_DATA ?? join(folder, 'jarn', 'user-data'))

  // Connections that arrive before the Mac is up wait for it.
  const waiting: Socket[] = []
  // The listener below looks this variable up for each connection, so replacing it later redirects
  // new sockets without touching the listener.
  let connect: (socket: Socket) => void = (socket) => waiting.push(socket)
  const socketPath = join(folder, 'practice.sock')
  // The error handler is attached at once, because an error on a waiting socket without one would
  // end the process.
  const door = await listenPrivately(socketPath, (socket) => {
    socket.on('error', () => socket.destroy())
    connect(socket)
  })
  endings.push(() => door.close())

  // All settings must be read before the variables are taken out of the environment below.
  const configuredModel = readModelSettings(process.env)
  const configuredSpeech = readSpeechSettings(process.env)
  const configuredVoice = readVoiceSettings(process.env)
  const search = readSearchSettings(process.env)
  const judge = readJudgeSettings(process.env)
  const exchange = readExchangeClients(process.env)
  // No child of the practice Mac may inherit the service's keys.
  process.env = withoutServiceVariables(process.env)
  // Taken after the replacement, so it is the new environment. The changes to it below are also
  // what children inherit by default.
  const { env } = process
  // The display's access file stays in the machine's own home.
  if (env.DISPLAY && env.HOME) env.XAUTHORITY ??= join(env.HOME, '.Xauthority')
  env.HOME = prepareHome(folder, { withProject: ready })
  env.SHELL = '/bin/bash'
  // Without a display a visible Chromium can't open, so it runs headless even if that wasn't asked
  // for.
  const hasDisplay = Boolean(env.DISPLAY || env.WAYLAND_DISPLAY)
  const sites = await serveSecureSites(join(folder, 'https'))
  const chromium = launchChromium({
    folder: join(folder, 'chromium'),
    headless: headless || !hasDisplay,
    savePower: options['save-power'],
    reduceMotion: options['reduce-motion'],
    environment: env,
    extraArguments: sites.chromiumArguments,
  })
  // The last resort, for a Chromium that is still there when this process exits.
  process.on('exit', chromium.kill)
  // Tells a person closing the screen from a failed start: code 0 counts as a normal end only
  // after the Mac is up, and before that it ends with 1.
  let isUp = false
  void chromium.ended.then((code) =>
    isUp && code === 0
      ? end(0, 'Chromium was closed, and the practice Mac with it.')
      : end(1, `Chromium has ended, and the practice Mac with it; ${chromium.log} may say why.`),
  )
  // Asks Chromium to close by itself so that it can save, but waits 3 seconds at most. The "exit"
  // handler deals with one that takes longer.
  endings.push(async () => {
    chromium.devtools.tell('Browser.close')
    await Promise.race([chromium.ended, sleep(CLOSE_TIMEOUT_MS)])
  })

  // The rest of the code is loaded while Chromium starts.
  const [{ startPracticeService }] = await Promise.all([
    import('./service/service.ts'),
    sites.certifyAuthority(),
  ])
  const speech = await startSpeech()
  // A configured voice service wins; otherwise --voice starts the practice one, and without either
  // there is none.
  const voice = configuredVoice ?? (wantsVoice ? await startVoice(speech) : undefined)
  const service = await startPracticeService({
    port,
    folder: join(folder, 'service'),
    model: configuredModel ?? (await startScript()),
    speech: configuredSpeech ?? speech.settings,
    voice,
    ...(search && { search }),
    judge,
    exchange,
  })
  endings.push(service.close)
  // Uses the port the service reports, because the requested one may be 0.
  const host = `127.0.0.1:${service.port}`
  const account = ready ? newPracticeAccount() : undefined
  // The order of the spreads decides who wins: variables already set replace the entries before
  // ...env, while the entries after it replace them. The debugging port comes from the pid, so pid
  // 12345 gives 22345 and worlds running side by side seldom clash.
  const jarn = createJarnLauncher({
    command,
    environment: {
      // The service shows what it is sent, unless that is to go elsewhere.
      JARN_POSTHOG_KEY: DEFAULT_SETTINGS.analyticsKey,
      JARN_POSTHOG_HOST: `http://${host}`,
      JARN_SENTRY_DSN: `http://${DEFAULT_SETTINGS.errorReportKey}@${host}/1`,
      JARN_STT_STREAM_URL: configuredSpeech ? undefined : speech.streamUrl,
      // Without a voice service the page's warm-up request must not leave this machine either.
      JARN_REALTIME_URL: voice?.url ?? `http://${host}`,
      JARN_DEV_AUTOSIGNIN_EMAIL: account?.email,
      JARN_DEV_AUTOSIGNIN_PASSWORD: account?.password,
      ...env,
      ...MEMORY_SETTINGS,
      ...sites.jarnEnvironment,
      JARN_CHROMIUM: findChromium(env),
      JARN_CHROMIUM_ARGUMENTS: JSON.stringify([
        ...sites.jarnBrowserArguments,
        ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
        // Lets a test sign in where the user would. With port 0, pages would take the test for an automated browser.
        ...(headless || !hasDisplay
          ? ['--headless', `--remote-debugging-port=${20_000 + (process.pid % 10_000)}`]
          : []),
      ]),
      JARN_PRACTICE_SOCKET: socketPath,
      JARN_SERVICE_URL: `http://${host}`,
      JARN_AX_PATH: env.JARN_AX_PATH ?? join(import.meta.dirname, 'mac/helper/jarn-ax'),
      // On a busy machine the simulated helper needs seconds where the native one needs milliseconds.
      JARN_AX_PATIENCE: '4',
      JARN_CONNECTOR_SIGN_IN_PORT: '0',
    },
  })
  process.on('exit', jarn.kill)
  // Registered after the service, so Jarn ends while the service still answers.
  endings.push(jarn.end)
  if (options['wait-for-build']) await built
  // Without --jarn nothing is launched here.
  if (command) jarn.launch(args)

  // Jarn loads its code meanwhile, and then waits until the Mac accepts connections.
  const [{ startMac }] = await Promise.all([
    import('./mac/mac.ts'),
    sites.certifySites(),
    account && service.accounts.provision(account.email, account.password),
  ])
  const [mac] = await Promise.all([
    startMac({
      devtools: chromium.devtools,
      folder,
      jarn,
      beyond: options.beyond,
      german: options.german,
      grantAll: ready,
      onSay: speech.addPhrases,
      account: account && { ...account, address: `http://${host}` },
      mailAddress: `http://${host}/mail`,
      // Puts the end off to a later turn of the event loop, so the call that asked for it can
      // return first.
      shutDown: () => void setImmediate(end, 0),
    }),
    // The heaviest code that Jarn's start calls, loaded while Chromium starts.
    import('../service/endpoints/functions/desktop-computer-turn.ts'),
  ])
  isUp = true
  // During an ordinary end this may settle too, but end() ignores the second call.
  mac.screenLost.then(() =>
    end(1, 'The screen of the practice Mac has crashed or was left: "npm start" starts it again.'),
  )
  // Nothing is awaited between the switch and the loop, so no connection can slip in between, and
  // the waiting ones are passed on in their order of arrival.
  connect = mac.connect
  for (const socket of waiting) connect(socket)
  if (!hasDisplay && !headless)
    console.log('There is no display here: "npm run picture" shows the practice Mac.')
}

// The last event fires when the parent process has died without a signal.
for (const event of ['SIGINT', 'SIGTERM', 'SIGHUP', 'disconnect']) process.on(event, () => end(0))
// Only the message is printed, not the stack, and end() still stops whatever had started.
start().catch((error) => end(1, error.message))
