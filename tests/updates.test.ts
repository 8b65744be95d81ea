/*
 * Runs the app with `JARN_PACKAGED` set against a feed that the test publishes itself, and follows
 * which versions get started. `publish` replaces the feed, the app's log tells what was refused
 * and what was started, and the banner's page tells what the user reads. The steps build on each
 * other: first a bundle that does not match its feed, then one that does.
 */
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { projectRoot } from '../scripts/prepare.ts'
import { BANNER_IDLE_MS, QUEUED_INSTALL_IDLE_MS } from '../src/main/updates/install-gate.ts'
import { bundleOf } from '../src/main/updates/updates.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/**
 * `prepare` writes `app-update.yml` into the resources, so the app gets a copy and the project's
 * own folder stays as it is.
 */
const resources = mkdtempSync(join(tmpdir(), 'jarn-resources-'))
cpSync(join(projectRoot, 'resources'), resources, { recursive: true })
afterAll(() => rmSync(resources, { recursive: true }))

const jarn = jarnForTests({
  environment: { JARN_PACKAGED: '1', JARN_RESOURCES: resources },
  prepare() {
    publish('98.0.0', '97.0.0')
    writeFileSync(join(resources, 'app-update.yml'), `url: ${jarn.serviceAddress}/updates`)
  },
})

/** Publishes a feed that names one version, with an archive that contains `bundled`. */
function publish(named: string, bundled = named) {
  const updates = join(jarn.folder, 'service', 'updates')
  // The old archive goes before the new one comes, so the folder holds one at a time. `force` lets
  // this pass when there is no folder yet.
  rmSync(updates, { recursive: true, force: true })
  mkdirSync(updates)
  writeFileSync(join(updates, `Jarn-${named}-mac.zip`), bundleOf(bundled))
}

/** The versions that were started, one after the other. */
const started = () =>
  [...jarn.log().matchAll(/jarn-desktop started \(v(.+?)\)/g)].map(([, version]) => version)

/**
 * A failure to read the page counts as empty text, so a wait for the banner can begin before there
 * is one.
 */
const banner = () => jarn.run('update.html', 'document.body.innerText').catch(() => '')

it('installs only the update that the feed names, and only when the user accepts', async () => {
  await soon(jarn.log).toContain('refused the downloaded update: the feed named 98.0.0, the bundle is 97.0.0')
  await jarn.quit()

  publish('99.0.0')
  await jarn.person.call('launchJarn', {})
  // Long before the banner can come, also when the start is slow.
  const touchedAt = Date.now()
  await jarn.person.call('movePointer', { x: 200, y: 300 })
  await soon(banner, 3 * BANNER_IDLE_MS).toContain('Jarn 99.0.0 is ready')
  // `touchedAt` is taken before the pointer moves, so the measured time can't come out shorter
  // than the real one.
  expect(Date.now() - touchedAt).toBeGreaterThanOrEqual(BANNER_IDLE_MS)
  // The app has been started more than once by now, so this counts versions, not starts.
  expect(new Set(started()).size).toBe(1)
  // A running task is not cut off.
  await jarn.run('index.html', `jarn.islandUpdate({ task: 'Tidy up', active: true })`)
  await jarn.press('Restart', 'update.html')
  await soon(banner).toContain('Jarn restarts as soon as it has nothing to do.')
  expect(new Set(started()).size).toBe(1)
  await jarn.run('index.html', `jarn.islandUpdate({ task: '', active: false })`)
  await soon(() => started().at(-1), 3 * QUEUED_INSTALL_IDLE_MS).toBe('99.0.0')
  await jarn.untilShown()
})
