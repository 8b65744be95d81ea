/*
 * Runs the update client against a local HTTP feed and a temporary folder. `start` builds both and
 * records events and application calls in one list, `told`, so that the tests can compare their
 * order. What is installed is read back from the folder with `installedVersion`, as a next start
 * would do.
 */
import { createHash } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { stringify } from 'yaml'
import type { ApplicationEvents } from '../application.ts'
import type { SystemName } from '../operating-system.ts'
import type { UpdateEvents } from '../update-client.ts'
import { createEvents } from './events.ts'
import { createUpdateClient, installedVersion } from './updates.ts'

const content = Buffer.from('the new application')
const sha512 = createHash('sha512').update(content).digest('base64')

/**
 * The keys of `files` are paths below "/feed/", still percent-encoded as in the request. Anything
 * else gets a 404.
 */
async function start(files: Record<string, string | Buffer>, systemName: SystemName = 'darwin') {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-updates-'))
  const feed = createServer((request, response) => {
    const file = files[request.url!.slice('/feed/'.length)]
    response.writeHead(file === undefined ? 404 : 200).end(file)
  })
  // Port 0 lets the system choose a free one, which the address below then names.
  await new Promise<void>((resolve) => feed.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    feed.close()
    rmSync(folder, { recursive: true })
  })
  const url = `http://127.0.0.1:${(feed.address() as AddressInfo).port}/feed`
  writeFileSync(join(folder, 'app-update.yml'), stringify({ url, publisherName: 'Jarn Ltd' }))

  const told: string[] = []
  const life = createEvents<ApplicationEvents>()
  const client = createUpdateClient({
    application: {
      version: '1.2.0',
      on: life.on,
      relaunch: () => told.push('relaunch'),
      // Quitting also emits "quit", so the client's own handler for installing at quit runs in
      // these tests too.
      quit: () => {
        told.push('quit')
        life.emit('quit')
      },
    },
    systemName,
    resources: folder,
    feed: undefined,
    folder,
  })
  let downloadedFile = ''
  client.on('update-available', ({ version }) => told.push(`available ${version}`))
  client.on('update-downloaded', (release) => {
    downloadedFile = release.downloadedFile!
    told.push(`downloaded ${release.version}`)
  })
  client.on('error', ({ code }: Parameters<UpdateEvents['error']>[0]) => told.push(`error ${code}`))
  client.on('quitting-to-install', () => told.push('quitting to install'))
  // Each test starts its download itself and can await it. Otherwise `check` would start one in
  // the background.
  client.autoDownload = false
  return {
    client,
    told,
    folder,
    // The path is known only after "update-downloaded", so it is read at the call.
    downloaded: () => readFileSync(downloadedFile),
    quit: () => life.emit('quit'),
  }
}

/**
 * `file` overrides single fields of a correct entry, such as a wrong size or hash.
 */
const release = (version: string, file: object = {}) =>
  stringify({ version, files: [{ url: 'Jarn-1.3.0.zip', sha512, size: content.length, ...file }] })

it('finds, verifies and installs a newer release', async () => {
  const { client, told, folder, downloaded } = await start({
    'latest-mac.yml': release('1.3.0'),
    'Jarn-1.3.0.zip': content,
  })
  // Without a download this only emits an error: the list below has no "quit" before the release
  // is available.
  client.quitAndInstall()
  await client.check()
  // Both calls share one download, so "downloaded 1.3.0" appears once.
  await Promise.all([client.download(), client.download()])
  expect(downloaded()).toEqual(content)
  // A download alone changes nothing about what is installed. The record is written by
  // `quitAndInstall`.
  expect(installedVersion(folder, '1.2.0')).toBe('1.2.0')
  client.quitAndInstall()
  expect(told).toEqual([
    'error ERR_UPDATER_NO_DOWNLOAD',
    'available 1.3.0',
    'downloaded 1.3.0',
    'quitting to install',
    'relaunch',
    'quit',
  ])
  expect(installedVersion(folder, '1.2.0')).toBe('1.3.0')
  // A build that is newer than the recorded release wins.
  expect(installedVersion(folder, '1.4.0')).toBe('1.4.0')
})

// The first case has the right size and fails on the hash. The second fails on the size already,
// as the content has 19 bytes.
it.each([
  ['another content', { sha512: createHash('sha512').update('another').digest('base64') }],
  ['another size', { size: 5 }],
])('refuses a file of %s', async (_what, file) => {
  const { client, told } = await start({
    'latest-mac.yml': release('1.3.0', file),
    'Jarn-1.3.0.zip': content,
  })
  await client.check()
  await expect(client.download()).rejects.toThrow('not the file')
  expect(told).toEqual(['available 1.3.0', 'error ERR_CHECKSUM_MISMATCH'])
})

// The running version is 1.2.0. Its own pre-release is older, a pre-release of 1.2.1 is newer, and
// 1.10.0 is newer because 10 is compared with 2 as a number.
it.each([
  ['1.2.0', false],
  ['1.1.9', false],
  ['1.2.0-beta.1', false],
  ['1.2.1-beta.1', true],
  ['1.10.0', true],
])('decides whether %s is newer', async (version, newer) => {
  const { client, told } = await start({ 'latest-mac.yml': release(version) })
  await client.check()
  expect(told).toEqual(newer ? [`available ${version}`] : [])
})

it('fails the check when the feed is missing or malformed', async () => {
  const missing = await start({})
  await expect(missing.client.check()).rejects.toThrow('latest-mac.yml')
  expect(missing.told).toEqual(['error ERR_UPDATER_CHANNEL_FILE_NOT_FOUND'])
  // This is valid YAML, a plain string, so it is the schema that refuses it.
  const broken = await start({ 'latest-mac.yml': '<html>' })
  await expect(broken.client.check()).rejects.toThrow()
})

it('installs at quit only when that is enabled', async () => {
  const { client, folder, quit } = await start({
    'latest-mac.yml': release('1.3.0'),
    'Jarn-1.3.0.zip': content,
  })
  await client.check()
  await client.download()
  // The flag is read at each quit, so one client can show both cases.
  client.autoInstallOnQuit = false
  quit()
  expect(installedVersion(folder, '1.2.0')).toBe('1.2.0')
  client.autoInstallOnQuit = true
  quit()
  expect(installedVersion(folder, '1.2.0')).toBe('1.3.0')
})

it("takes a Windows installer only with its publisher's signature", async () => {
  // The space in the file's URL is requested as "%20", hence the encoded key.
  const { client, told } = await start(
    { 'latest.yml': release('1.3.0', { url: 'Jarn Setup.exe' }), 'Jarn%20Setup.exe': content },
    'win32',
  )
  const judged: unknown[] = []
  let reason: string | null = 'signed by nobody'
  client.verifyInstaller(async (publishers, path) => {
    // Reading the file here proves that it is complete at its path when it is judged.
    judged.push([publishers, readFileSync(path)])
    return reason
  })
  await client.check()
  await expect(client.download()).rejects.toThrow('signed by nobody')
  // The refused file was deleted, so the second call downloads it again and has it judged again.
  // That is why `judged` has two entries.
  reason = null
  await client.download()
  expect(judged).toEqual([
    [['Jarn Ltd'], content],
    [['Jarn Ltd'], content],
  ])
  expect(told).toEqual(['available 1.3.0', 'error ERR_UPDATER_INVALID_SIGNATURE', 'downloaded 1.3.0'])
})
