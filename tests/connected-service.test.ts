import { readdirSync, readFileSync } from 'node:fs'
import { request } from 'node:https'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { beforeAll, expect, it } from 'vitest'
import type { ConnectorView } from '../src/shared/connectors/views.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const SIGN_IN_HOST = 'auth.practice-tracker.net'

interface Tracker {
  issues: { title: string }[]
  requests: string[]
}

/** Reads the practice tracker, after a change to it. */
function tracker(change?: object): Promise<Tracker> {
  const environment = readFileSync(`/proc/${jarn.running()[0]}/environ`, 'utf8')
  const port = /JARN_PRACTICE_HTTPS_PORT=(\d+)/.exec(environment)?.[1]
  return new Promise((resolve, reject) => {
    const options = { port, path: '/control', method: change ? 'POST' : 'GET', rejectUnauthorized: false }
    const call = request({ ...options, host: '127.0.0.1', headers: { host: SIGN_IN_HOST } }, (reply) => {
      resolve(json(reply) as Promise<Tracker>)
    })
    call.on('error', reject).end(change && JSON.stringify(change))
  })
}

const linear = async () =>
  (await jarn.run<ConnectorView[]>('island.html', 'jarnConnectors.list()')).find(
    ({ service }) => service === 'linear',
  )?.connection

/** Runs a script that leads to a sign-in, and allows the access in the browser. */
async function allowInBrowser(script: string): Promise<unknown> {
  const outcome = jarn.run('island.html', script)
  const allow = `(() => { const button = document.querySelector('[value=allow]'); button?.click(); return button !== null })()`
  await soon(() => jarn.inFrontTab(allow).catch(() => false)).toBe(true)
  return outcome
}

beforeAll(() => jarn.signIn())

it('connects a service in the browser, and stays connected after a restart', async () => {
  expect(await allowInBrowser(`jarnConnectors.connect('linear')`)).toEqual({ ok: true })
  expect(await linear()).toMatchObject({ readOnly: true, needsReauth: false, toolCount: 2 })
  expect(await jarn.inFrontTab('document.title')).toBe('Back to Jarn')

  const kept = readFileSync(join(jarn.macFolder, '..', 'https', 'tracker.json'), 'utf8')
  const tokens = [...kept.matchAll(/"(?:AccessToken|RefreshToken):([^"]+)"/g)].map(([, token]) => token!)
  expect(tokens.length).toBeGreaterThan(1)
  const files = readdirSync(jarn.userData, { recursive: true, withFileTypes: true }).filter((each) =>
    each.isFile(),
  )
  const texts = files.map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'latin1'))
  for (const token of tokens)
    expect([...texts, jarn.printed()].some((text) => text.includes(token))).toBe(false)

  await jarn.quit()
  await jarn.start()
  await tracker({ expireTokens: true })
  await soon(async () => (await linear())?.toolCount).toBe(2)
})
