/*
 * Starts the practice world twice in one folder, with a shell in place of the application, and
 * reads from the shell's environment what the application would be given. A start waits until that
 * environment is on disk, then offers calls to the service at the address found in it. What the
 * second start keeps and what it renews is checked with the credentials and the token of the
 * first.
 */
import { once } from 'node:events'
import { existsSync, mkdtempSync, openSync, readFileSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { SERVICE_DEFAULTS } from '../service/settings.ts'
import type { TokenReply } from '../src/shared/backend/protocol/accounts.ts'
import { soon } from '../tests/soon.testing.ts'
import { homeIn } from './mac/home/home-folder.ts'
import { startScriptedModel } from './model/server.ts'
import { sitDownWhenReady, startPractice } from './person.ts'

/**
 * Resolved because the temporary folder can lie behind a symbolic link, as on macOS, and a path is
 * compared with one built from this folder later.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'ready-world-')))
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))

/** Starts the world with a shell in Jarn's place that writes down its environment. */
async function startWorld(environment: NodeJS.ProcessEnv) {
  const [printed, dump] = [join(folder, 'printed.txt'), join(folder, 'environment.txt')]
  // Both starts use the same path. A dump left by the first would end the wait of the second too
  // early.
  rmSync(dump, { force: true })
  // The dump is renamed into place once it is complete, so a reader that sees the file never gets
  // half of it. The sleep keeps the process alive in the shell's place.
  const jarn = `sh -c 'env > "${dump}.part" && mv "${dump}.part" "${dump}" && exec sleep 600'`
  const world = startPractice({
    folder,
    jarn,
    headless: true,
    ready: true,
    servicePort: 0,
    environment,
    output: openSync(printed, 'w'),
  })
  // Listens before anything can stop the world, so an early exit is not missed. The promise stays
  // settled, which lets the test call end itself and have it run again afterwards.
  const ended = once(world, 'exit')
  async function end() {
    world.kill()
    await ended
  }
  onTestFinished(end)
  const person = await sitDownWhenReady(folder, world)
  // Answered once the world is up, for which Jarn waits, too.
  await person.call('run', { script: '0' })
  person.close()
  await soon(() => existsSync(dump)).toBe(true)
  const variables = readFileSync(dump, 'utf8')
  // With the m flag, ^ and $ match at line ends, so the value is the rest of the line that starts
  // with the name.
  const variable = (name: string) => new RegExp(`^${name}=(.*)$`, 'm').exec(variables)?.[1]
  const post = (path: string, body: object, token = SERVICE_DEFAULTS.publicKey) =>
    fetch(variable('JARN_SERVICE_URL') + path, {
      method: 'POST',
      headers: { apikey: SERVICE_DEFAULTS.publicKey, authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    })
  const credentials = {
    email: variable('JARN_DEV_AUTOSIGNIN_EMAIL'),
    password: variable('JARN_DEV_AUTOSIGNIN_PASSWORD'),
  }
  return { variables, variable, credentials, post, end, printed: () => readFileSync(printed, 'utf8') }
}

it('uses the configured model, hides its key from Jarn, and keeps the session when the password is renewed', async () => {
  const model = await startScriptedModel()
  onTestFinished(model.close)
  const environment = { JARN_MODEL_URL: model.settings.url, JARN_MODEL_KEY: 'a-secret-key' }
  const signInPath = '/auth/v1/token?grant_type=password'

  const first = await startWorld(environment)
  expect(first.variables).not.toMatch(/JARN_MODEL|a-secret-key/)
  expect(first.variable('HOME')).toBe(homeIn(folder))
  const { access_token } = (await (await first.post(signInPath, first.credentials)).json()) as TokenReply
  await first.end()

  const second = await startWorld(environment)
  // The password of the first start is refused by the second, while the access token from the
  // first still works in the next call.
  expect((await second.post(signInPath, first.credentials)).status).toBe(400)
  expect((await second.post('/functions/v1/desktop-answer', { ask: 'Hello' }, access_token)).status).toBe(200)
  expect(model.requests()).toMatchObject([{ ask: 'Hello', key: 'a-secret-key' }])
  expect(second.printed()).not.toMatch(/practice-script|a-secret-key/)
  // The Mac's screen may still be starting when the service answers.
  const grants = () => JSON.parse(readFileSync(join(folder, 'mac.json'), 'utf8')).permissions
  const granted = ['microphone', 'screen', 'accessibility', 'input', 'automation'].map((name) => [
    name,
    'granted',
  ])
  await soon(grants).toMatchObject(Object.fromEntries(granted))
})
