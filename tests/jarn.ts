import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, openSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { controlService } from '../practice/service/control.ts'
import { startService } from '../practice/service/service.ts'
import { DEFAULT_SETTINGS, type ServiceSettings } from '../practice/service/settings.ts'
import { build, projectRoot } from '../scripts/prepare.ts'
import type { Point } from '../src/platform/screen.ts'

/** Far longer than anything takes, so that a busy machine fails no test. */
const PATIENCE = { timeout: 30_000, interval: 50 }

export const soon = <T>(look: () => T | Promise<T>) => expect.poll(look, PATIENCE)

/** The titles of Jarn's windows, by their pages. */
const WINDOWS: Record<string, string> = {
  'index.html': 'Jarn',
  'island.html': 'Jarn island',
  'update.html': '',
}

/** Gives the middle of what a person calls by this name, once it stands still; otherwise null. */
const findByName = (name: string, within: string) => `(async () => {
  const called = (element) => (element.ariaLabel || element.innerText || '').trim() === ${JSON.stringify(name)}
  function look() {
    const found = [...document.querySelectorAll(${JSON.stringify(`${within} :is(button, input)`)})]
      .find((element) => element.checkVisibility({ visibilityProperty: true }) && called(element))
    const { x, y, width, height } = found?.getBoundingClientRect() ?? {}
    return JSON.stringify(found ? { x: x + width / 2, y: y + height / 2 } : null)
  }
  const before = look()
  await new Promise((resolve) => setTimeout(resolve, 60))
  return before === look() ? JSON.parse(before) : null
})()`

export interface JarnOptions {
  environment?: NodeJS.ProcessEnv
}

/** A practice world with Jarn on it that the tests of a file share, with a person in front of it. */
export function jarnForTests({ environment }: JarnOptions = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-test-'))
  const worldFolder = join(folder, 'world')
  const printed = join(folder, 'printed.txt')
  // Within the project, where the packages that a build leaves out are found.
  const out = process.env.JARN_OUT ?? join(projectRoot, 'out', `test-${process.pid}`)
  const userData = environment?.JARN_USER_DATA ?? join(worldFolder, 'jarn', 'user-data')
  let person: Person
  let port = 0
  let closeService = async () => {}
  let endWorld = async () => {}

  /** What runs of this world, each with its arguments and its environment. */
  const processes = () =>
    execFileSync('ps', ['axeww', '-o', 'pid=,stat=,args='], { encoding: 'utf8', maxBuffer: 2 ** 26 })
      .split('\n')
      .filter((line) => line.includes(worldFolder) && !/^ *\d+ Z/.test(line))

  const jarn = {
    /** Everything that this run leaves on the disk lies in here. */
    folder,
    userData,

    /** Starts the service, or starts it again at its old address. */
    async startService(settings: Partial<ServiceSettings> = {}) {
      const service = await startService({ port, folder: join(folder, 'service'), log() {}, ...settings })
      port = service.port
      closeService = service.close
    },
    stopService: () => closeService(),
    get service() {
      return controlService(port)
    },

    get person() {
      return person
    },
    /** The process ids of Jarn, its helpers and whatever else it has started. */
    running: () =>
      processes()
        .filter((line) => line.includes(' JARN_AX_PATH='))
        .map((line) => Number.parseInt(line, 10)),
    async untilShown() {
      for (const page of ['index.html', 'island.html']) await untilPainted(person, page)
    },
    async start() {
      await person.call('launchJarn', {})
      await jarn.untilShown()
    },
    async quit() {
      await jarn.press('Jarn', '.tray')
      await jarn.press('Quit Jarn', '[role=menu]')
      await soon(jarn.running).toEqual([])
    },

    /** A file in the user data folder; empty when there is none. */
    read(name: string) {
      const path = join(userData, name)
      return existsSync(path) ? readFileSync(path, 'utf8') : ''
    },
    log: () => jarn.read('logs/jarn-desktop.log'),
    printed: () => readFileSync(printed, 'utf8'),

    run: <T>(page: string, script: string) => person.call('runInPage', { page, script }) as Promise<T>,
    island: () => jarn.run<string>('island.html', 'document.body.innerText').catch(() => ''),

    /** Clicks what has this name, in one of Jarn's pages or in a part of the screen. */
    async press(name: string, place: string) {
      const title = WINDOWS[place]
      async function find(): Promise<Point | null> {
        if (title === undefined) {
          return (await person.call('run', { script: findByName(name, place) })) as Point | null
        }
        const [at, window] = await Promise.all([
          jarn.run<Point | null>(place, findByName(name, 'body')),
          person.call('run', {
            script: `document.querySelector('iframe[title=${JSON.stringify(title)}]').getBoundingClientRect().toJSON()`,
          }) as Promise<Point>,
        ])
        return at && { x: window.x + at.x, y: window.y + at.y }
      }
      const at = await vi.waitFor(async () => {
        const found = await find()
        if (!found) throw new Error(`There is no ${name} in ${place}.`)
        return found
      }, PATIENCE)
      await person.call('click', at)
    },
    async fill(name: string, place: string, text: string) {
      await jarn.press(name, place)
      await person.call('pressKeys', { keys: 'cmd+a' })
      await person.call('typeText', { text })
    },
    /** Goes to an address in the practice browser. */
    async browse(address: string) {
      await person.call('openApp', { name: 'Browser' })
      await jarn.fill('Address', '[data-app=Browser]', address)
      await person.call('pressKeys', { keys: 'enter' })
    },
  }

  beforeAll(async () => {
    if (!process.env.JARN_OUT) build(out)
    await jarn.startService()
    const address = `http://127.0.0.1:${port}`
    const world = startPractice({
      folder: worldFolder,
      jarn: `"${process.execPath}" "${join(out, 'main', 'chromium.js')}"`,
      headless: true,
      servicePort: 0,
      output: openSync(printed, 'a'),
      environment: {
        JARN_SUPABASE_URL: address,
        JARN_POSTHOG_HOST: address,
        JARN_POSTHOG_KEY: DEFAULT_SETTINGS.analyticsKey,
        ...environment,
      },
    })
    const ended = once(world, 'exit')
    endWorld = async () => {
      world.kill()
      await ended
    }
    person = await sitDownWhenReady(worldFolder, world)
    await jarn.untilShown()
  })

  afterEach(({ task }) => {
    if (task.result?.state === 'fail') console.error(`What Jarn printed:\n${jarn.printed().slice(-10_000)}`)
  })

  afterAll(async () => {
    await endWorld()
    await closeService()
    await vi.waitFor(() => expect(processes()).toEqual([]), PATIENCE)
    rmSync(folder, { recursive: true, force: true })
    if (!process.env.JARN_OUT) rmSync(out, { recursive: true, force: true })
  })

  return jarn
}
