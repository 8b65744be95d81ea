import { execFileSync } from 'node:child_process'
import { randomInt } from 'node:crypto'
import { once } from 'node:events'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, expect } from 'vitest'
import { loggedAsk, loggedAsks } from '../practice/action-log.ts'
import { controlJarn, retry } from '../practice/jarn-controls.ts'
import type { BrowserCalls } from '../practice/mac/apps/browser/calls.ts'
import type { BeyondMac } from '../practice/mac/helper/beyond.ts'
import { homeIn } from '../practice/mac/home/home-folder.ts'
import { type ScriptedModel, startScriptedModel } from '../practice/model/server.ts'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { controlService } from '../practice/service/control.ts'
import { startPracticeService } from '../practice/service/service.ts'
import { DEFAULT_SETTINGS, type PracticeSettings } from '../practice/service/settings.ts'
import { fromWav } from '../practice/speech/pcm.ts'
import { type PracticeSpeech, startPracticeSpeech } from '../practice/speech/server.ts'
import { type PracticeVoice, startPracticeVoice } from '../practice/voice/server.ts'
import { jarnCommandFor } from '../scripts/practice.ts'
import { build, projectRoot } from '../scripts/prepare.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { Point } from '../src/platform/screen.ts'
import { answerWith } from './asks.testing.ts'
import { soon } from './soon.testing.ts'

/** How much of the action log a failed test reports. */
const LAST_ENTRIES = 12
const LONGEST_ENTRY = 400
const ISLAND_WAIT_MS = 10_000
const CLICK_AGAIN_MS = 2000
const HOLD_AGAIN_MS = 15_000
const NOTCH_REST_MS = 500

type BrowserState = ReturnType<BrowserCalls['browserState']>

export interface JarnOptions {
  environment?: NodeJS.ProcessEnv
  /** Runs after the service has started and before Jarn does. */
  prepare?(): void
  /** Gives the service a voice service, so that Jarn can open a live line. */
  withVoice?: boolean
  /** Jarn meets a new user, whom it leads through the setup. */
  firstRun?: boolean
  /** What the practice Mac's native helper can do beyond that of a real Mac; nothing by default. */
  beyond?: readonly BeyondMac[]
  /** The practice Mac is set to German. */
  german?: boolean
  /** Shows Jarn's animations, which take a fifth of a file's processor time. */
  withMotion?: boolean
}

/** A practice world with Jarn and a simulated person, shared by the tests of a file. */
export function jarnForTests(options: JarnOptions = {}) {
  const { environment, prepare, withVoice, firstRun, beyond, german, withMotion } = options
  const folder = mkdtempSync(join(tmpdir(), 'jarn-test-'))
  const worldFolder = join(folder, 'world')
  const printed = join(folder, 'printed.txt')
  // Inside the project, so that the packages which the build does not bundle resolve.
  const out = process.env.JARN_OUT ?? join(projectRoot, 'out', `test-${process.pid}`)
  const macFolder = join(worldFolder, 'jarn')
  const userData = environment?.JARN_USER_DATA ?? join(macFolder, 'user-data')
  let person: Person
  let model: ScriptedModel
  let speech: PracticeSpeech
  let voice: PracticeVoice | undefined
  let port = 0
  let closeService = async () => {}
  let endWorld = async () => {}

  /** Returns this world's processes, each with its arguments and environment. */
  const processes = () =>
    execFileSync('ps', ['axeww', '-o', 'pid=,stat=,args='], { encoding: 'utf8', maxBuffer: 2 ** 26 })
      .split('\n')
      .filter((line) => line.includes(worldFolder) && !/^ *\d+ Z/.test(line))

  const isMain = (line: string) => line.includes('main/chromium.js')
  /** The main process is the first, also when the system has begun again at low process ids. */
  const jarnProcesses = () =>
    processes()
      .filter((line) => line.includes(' JARN_AX_PATH='))
      .sort((a, b) => Number(isMain(b)) - Number(isMain(a)))

  const jarn = {
    ...controlJarn(() => person),
    /** The folder for all files of this run. */
    folder,
    /** What the Mac keeps of Jarn outside its user data. */
    macFolder,
    userData,
    /** The practice Mac's home folder. */
    home: homeIn(worldFolder),

    /** Starts the service, or starts it again at its old address. */
    async startService(settings: Partial<PracticeSettings> = {}) {
      const startAt = (at: number) =>
        startPracticeService({
          port: at,
          folder: join(folder, 'service'),
          log() {},
          model: model.settings,
          speech: speech.settings,
          voice: voice?.settings,
          ...settings,
        })
      // Below the system's ephemeral ports, so that no other server gets the port while the service is stopped.
      const service = await (port ? startAt(port) : retry(() => startAt(randomInt(20_000, 32_000))))
      port = service.port
      closeService = service.close
    },
    async stopService() {
      await closeService()
      closeService = async () => {}
    },
    get serviceAddress() {
      return `http://127.0.0.1:${port}`
    },
    get service() {
      return controlService(port)
    },

    /** The scripted model behind the service: queue its replies and read its requests. */
    get model() {
      return model
    },

    /** The speech service behind the service: add phrases that it should know, and read what it transcribed. */
    get speech() {
      return speech
    },
    /** The voice service: queue its replies, read its sessions, and make it fail. */
    get voice() {
      if (!voice) throw new Error('This world was started without `withVoice`.')
      return voice
    },
    /** Speaks in front of the microphone. Resolves when the words have ended. */
    say(text: string) {
      speech.addPhrases(text)
      return person.call('say', { text })
    },
    /**
     * Speaks into a hold of the talk keys, which must work. A helper that was busy during the whole hold would take it for a
     * tap.
     */
    async holdAndSay(text: string) {
      // Just after the microphone was granted the helper may not record a hold, and the person holds the keys again.
      await soon.passes(async () => {
        await jarn.holdKeys()
        const deadline = Date.now() + HOLD_AGAIN_MS
        while (!(await person.call('microphoneUsers')).includes('helper')) {
          if (Date.now() > deadline) {
            await jarn.releaseKeys()
            throw new Error('The helper does not record.')
          }
          await sleep(50)
        }
      })
      await jarn.say(text)
      await jarn.releaseKeys()
    },
    /** Transcribes what Jarn has played since the last call. Add the expected words with `speech.addPhrases`. */
    async hear(): Promise<string> {
      const played = await person.call('takeSpeakerSound')
      return played ? speech.recognise(fromWav(Buffer.from(played.wav, 'base64'))) : ''
    },

    get person() {
      return person
    },
    /** The process ids of Jarn's main process, its helpers and whatever else it has started, in this order. */
    running: () => jarnProcesses().map((line) => Number.parseInt(line, 10)),
    /**
     * Waits until Jarn has ended and its pages are gone. They stay while the last threads of a killed process still write, and
     * the process is listed as a zombie by then.
     */
    async untilGone() {
      await soon(jarn.running).toEqual([])
      const hasPage = () =>
        jarn.run('island.html', 'true').then(
          () => true,
          () => false,
        )
      await soon(hasPage).toBe(false)
    },
    /** Kills Jarn's main process. */
    kill(signal: NodeJS.Signals) {
      process.kill(jarn.running()[0]!, signal)
      return jarn.untilGone()
    },
    async untilShown() {
      for (const page of ['index.html', 'island.html']) await untilPainted(person, page)
    },
    async start() {
      await person.call('launchJarn', {})
      await jarn.untilShown()
    },
    /** Creates an account and signs it in, without the form. */
    async signIn() {
      // The system's Automation prompt would take the next keys.
      await person.call('setPermission', { permission: 'automation', word: 'granted' })
      const credentials = `'ada@example.com', 'a good secret'`
      await jarn.run('index.html', `jarn.signUpWithPassword(${credentials})`)
      await fetch((await jarn.service.mail())[0]!.link)
      await jarn.run('index.html', `jarn.signInWithPassword(${credentials})`)
    },
    async quit() {
      await jarn.chooseInTray('Quit Jarn')
      await jarn.untilGone()
    },

    /** Rests the pointer on the island, which then closes no answer by itself. Call it before the answer arrives. */
    async pointAtIsland() {
      const to = { x: await jarn.onScreen<number>('innerWidth / 2'), y: 58 }
      const isPointedAt = async () => {
        await person.call('movePointer', to)
        return jarn.run('island.html', `document.querySelector('.notch').matches(':hover')`)
      }
      await soon(async () => {
        if (await isPointedAt()) return true
        // It may have closed since, and opens when the pointer rests on the notch.
        await person.call('movePointer', { ...to, y: 4 })
        await sleep(NOTCH_REST_MS)
        return isPointedAt()
      }).toBe(true)
    },

    /**
     * Asks until the island shows the answer. Jarn gives what it reads only some seconds, which may be too little on a busy
     * machine, and the user then asks again.
     */
    async askUntil(said: string, answer: string | RegExp) {
      const asksEnded = () => jarn.log().split('"ask.end"').length
      const isWorking = () => jarn.run('island.html', `!!document.querySelector('.notch[data-mode=working]')`)
      await soon.passes(async () => {
        const before = asksEnded()
        await jarn.ask(said)
        await soon(asksEnded).toBeGreaterThan(before)
        await soon(isWorking).toBe(false)
        expect(await jarn.island()).toMatch(answer)
      })
    },

    /**
     * Asks until the planner is told these texts, and returns all that it was told. On a busy machine it starts before
     * everything is read.
     */
    async untilPlannedWith(texts: readonly (string | RegExp)[], ask: (attempt: number) => string) {
      let attempt = 0
      return soon.passes(async () => {
        const said = ask(++attempt)
        model.queue(answerWith('Noted.'))
        await jarn.ask(said)
        await jarn.untilEnded(said)
        const told = model.requests('plan').find((request) => request.ask === said)?.text ?? ''
        for (const text of texts) expect(told).toMatch(text)
        return told
      })
    },

    /** Records what the island shows from now on, for a line that soon goes by itself. Returns the function that reads it. */
    async recordIsland() {
      await jarn.run(
        'island.html',
        `{
          const texts = (window.shownTexts = new Set())
          new MutationObserver(() => texts.add(document.body.innerText)).observe(document.body, {
            subtree: true, childList: true, characterData: true,
          })
        }`,
      )
      return () => jarn.run<string>('island.html', `[...shownTexts].join('\\n')`)
    },

    /** Waits for the end of an ask that was started once. */
    untilEnded: (said: string) => soon(() => entriesOf(loggedAsk(userData, said), 'end')).toHaveLength(1),

    /** A file in the user data folder, or in that of the first account that has it; empty when there is none. */
    read(name: string) {
      const accounts = join(userData, 'accounts')
      const folders = existsSync(accounts) ? readdirSync(accounts).map((id) => join(accounts, id)) : []
      const path = [userData, ...folders].map((folder) => join(folder, name)).find((path) => existsSync(path))
      return path ? readFileSync(path, 'utf8') : ''
    },
    log: () => jarn.read('logs/jarn-desktop.log'),
    printed: () => readFileSync(printed, 'utf8'),

    /** The titles of the windows that Jarn shows. */
    shownWindows: () =>
      person.call('run', {
        script: `[...document.querySelectorAll('[data-app=Jarn]:not([inert]) > iframe')].map(({ title }) => title).sort()`,
      }),

    async fill(name: string, place: string, text: string) {
      const value = 'document.activeElement.value'
      await retry(async () => {
        await jarn.press(name, place)
        await person.call('pressKeys', { keys: 'cmd+a' })
        await person.call('typeText', { text })
        const typed = await (place.endsWith('.html') ? jarn.run(place, value) : jarn.onScreen(value))
        if (typed !== text) throw new Error(`${name} in ${place} took "${typed}" of "${text}".`)
      })
    },
    /** Submits the form on a page in the practice browser, which the person knows by its title. */
    async submitInBrowser(title: string) {
      const page = `document.querySelector('[data-app=Browser] iframe[title="${title}"]:not([hidden])')`
      const place = () => person.call('run', { script: `${page}?.getBoundingClientRect().toJSON()` })
      await soon(place).toBeDefined()
      const { x, y } = (await place()) as Point
      await person.call('click', { x: x + 10, y: y + 10 })
      for (const keys of ['tab', 'enter']) await person.call('pressKeys', { keys })
    },
    /** The front tab of the practice browser; undefined while it has no window. */
    async frontTab() {
      const [window] = (await jarn.onScreen<BrowserState>('practiceScreen.browserState()')).windows
      return window?.tabs.find(({ id }) => id === window.activeTab)
    },
    inFrontTab: async <T>(script: string) =>
      person.call('runInTab', { tab: (await jarn.frontTab())!.id, script }) as Promise<T>,
    /** Waits for the front tab's first page. */
    untilTabHasPage: () =>
      soon(() => jarn.inFrontTab(`location.protocol !== 'about:' && document.readyState`)).toBe('complete'),
    /** Waits until the front tab shows the page at an address. */
    untilTabShows: (address: string) =>
      soon(() => jarn.inFrontTab('[location.href, document.readyState]')).toEqual([address, 'complete']),
    /** Goes to an address in the practice browser. */
    async browse(address: string) {
      // Shortly after a run, an app that comes forward without a click is sent back.
      await jarn.press('Browser', '#dock')
      await jarn.untilTabHasPage()
      // The island's card hangs over the address field, and takes clicks until it has folded away.
      const uncovered = `(() => {
        const island = document.querySelector('[data-app=Jarn]:not([inert]) > iframe[title="Jarn island"]')
        const field = document.querySelector('[data-app=Browser] input[aria-label=Address]')
        return (island?.getBoundingClientRect().bottom ?? 0) < field?.getBoundingClientRect().top
      })()`
      let clickedAt = Date.now()
      await soon(async () => {
        // A click right after the card has appeared does not fold it, and the user then clicks again.
        if (Date.now() - clickedAt > CLICK_AGAIN_MS) {
          await jarn.press('Browser', '#dock')
          clickedAt = Date.now()
        }
        return person.call('run', { script: uncovered })
      }).toBe(true)
      await jarn.fill('Address', '[data-app=Browser]', address)
      await person.call('pressKeys', { keys: 'enter' })
    },
  }

  beforeAll(async () => {
    if (!process.env.JARN_OUT) build(out)
    model = await startScriptedModel()
    speech = await startPracticeSpeech()
    if (withVoice) voice = await startPracticeVoice(speech)
    await jarn.startService()
    prepare?.()
    const world = startPractice({
      folder: worldFolder,
      jarn: jarnCommandFor(out),
      headless: true,
      savePower: true,
      reduceMotion: !withMotion,
      firstRun,
      beyond,
      german,
      servicePort: 0,
      output: openSync(printed, 'a'),
      environment: {
        JARN_SUPABASE_URL: jarn.serviceAddress,
        JARN_STT_STREAM_URL: speech.streamUrl,
        ...(voice && { JARN_REALTIME_URL: voice.settings.url }),
        JARN_POSTHOG_HOST: jarn.serviceAddress,
        JARN_SENTRY_DSN: `http://${DEFAULT_SETTINGS.errorReportKey}@127.0.0.1:${port}/1`,
        ...environment,
      },
    })
    const ended = once(world, 'exit')
    endWorld = async () => {
      world.kill()
      await ended
    }
    process.once('exit', () => world.kill())
    try {
      person = await sitDownWhenReady(worldFolder, world)
      await jarn.untilShown()
    } catch (cause) {
      throw new Error(`Jarn did not start. It printed:\n${jarn.printed()}`, { cause })
    }
  })

  afterEach(async ({ task }) => {
    model.reset()
    if (task.result?.state !== 'fail') return
    // In the message, because a long run shows no more than its end.
    const lastEntries = loggedAsks(userData).slice(-LAST_ENTRIES)
    const shown = await Promise.race([jarn.island(), sleep(ISLAND_WAIT_MS, 'nothing in time')])
    task.result.errors![0]!.message += `\nThe island showed: ${shown}\nJarn had logged:\n${lastEntries
      .map((entry) => JSON.stringify(entry).slice(0, LONGEST_ENTRY))
      .join('\n')}`
    console.error(`At the end of "${task.name}" Jarn had printed:\n${jarn.printed().slice(-10_000)}`)
    const picture = join(projectRoot, 'pictures', `${task.name.replace(/\W+/g, '-')}.png`)
    mkdirSync(dirname(picture), { recursive: true })
    writeFileSync(picture, await person.call('picture'), 'base64')
    console.error(`The screen is in ${picture}`)
  })

  afterAll(async () => {
    await endWorld()
    await closeService()
    await model.close()
    await speech.close()
    await voice?.close()
    await soon.passes(() => expect(processes()).toEqual([]))
    rmSync(folder, { recursive: true, force: true })
    if (!process.env.JARN_OUT) rmSync(out, { recursive: true, force: true })
  })

  return jarn
}
