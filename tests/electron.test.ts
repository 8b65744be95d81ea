import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startOnFakeElectron } from '../practice/electron/start.ts'
import { startScriptedModel } from '../practice/model/server.ts'
import { build, projectRoot } from '../scripts/prepare.ts'
import { type RunningService, startService } from '../service/start.ts'
import { SETTINGS_STORE } from '../src/main/storage/install.ts'
import { soon } from './soon.testing.ts'
import { tempFolder } from './temp-folder.testing.ts'

const out = process.env.JARN_OUT ?? join(projectRoot, 'out', `test-${process.pid}`)
const serviceFolder = mkdtempSync(join(tmpdir(), 'jarn-service-'))
let service: RunningService

const FIELD = '[aria-label="Ask Jarn"]'

/** Whether the island shows its text field, has finished appearing and has the keyboard. */
const TAKES_TEXT = `document.querySelector('${FIELD}') !== null && !document.querySelector('.notch--enter') && document.hasFocus()`

beforeAll(async () => {
  if (!process.env.JARN_OUT) build(out)
  const model = await startScriptedModel()
  service = await startService({ port: 0, folder: serviceFolder, model: model.settings, log() {} })
})
afterAll(async () => {
  await service.close()
  rmSync(serviceFolder, { recursive: true, force: true })
})

it.each(['darwin', 'win32'] as const)(
  'signs a new user up on %s, and answers after a restart',
  async (system) => {
    const folder = tempFolder()
    const userData = join(folder, 'data')
    const settingsFile = join(userData, `${SETTINGS_STORE}.json`)
    const start = () =>
      startOnFakeElectron({
        ...{ system, folder, application: projectRoot, entry: join(out, 'main/electron.js') },
        environment: {
          ...process.env,
          HOME: folder,
          JARN_USER_DATA: userData,
          JARN_SERVICE_URL: `http://127.0.0.1:${service.port}`,
        },
      })
    const textOf = (page: string) => jarn.onPage(page, 'innerText', 'body').catch(String)

    mkdirSync(userData)
    // The scenes before the sign-in take a minute.
    writeFileSync(settingsFile, JSON.stringify({ liveSetupScene: 'setup', liveSetupStep: 'signin' }))
    let jarn = await start()
    await soon(() => textOf('stage.html')).toContain('Sign in to get started.')
    await jarn.onPage('stage.html', 'fill', '[name=email]', `${system}@example.com`)
    await jarn.onPage('stage.html', 'fill', '[name=password]', 'a good secret')
    await jarn.onPage('stage.html', 'press', '[name=password]', 'Enter')
    await soon(() => textOf('stage.html')).toContain('What should I call you?')
    await jarn.choose('Quit Jarn').catch(() => {})
    expect(await jarn.ended).toEqual([0, null])

    const settings = JSON.parse(readFileSync(settingsFile, 'utf8'))
    writeFileSync(settingsFile, JSON.stringify({ ...settings, onboardingCompleted: true }))
    jarn = await start()
    await soon(() =>
      jarn
        .choose('Open Jarn')
        .then(() => true)
        .catch(() => false),
    ).toBe(true)
    await soon(() => jarn.onPage('island.html', 'evaluate', TAKES_TEXT).catch(String)).toBe(true)
    await jarn.onPage('island.html', 'fill', FIELD, 'what is 17 times 23?')
    await jarn.onPage('island.html', 'press', FIELD, 'Enter')
    await soon(() => textOf('island.html')).toContain('391')
    await jarn.close()
  },
)
