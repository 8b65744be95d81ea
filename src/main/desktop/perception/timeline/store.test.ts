import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as atomicFiles from '../../../storage/atomic-files.ts'
import { levelAt, passwordRow, plainImage } from '../pictures.testing.ts'
import { recallEntries } from './recall.ts'
import { createScreenTimelineStore } from './store.ts'

let folder: string
let canEncrypt: boolean
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'timeline-'))
  canEncrypt = true
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => rmSync(folder, { recursive: true }))

const flipped = (bytes: Uint8Array) => Buffer.from(bytes.map((byte) => byte ^ 0x5a))
const secrets = {
  available: () => canEncrypt,
  seal: (text: string) => flipped(Buffer.from(text)),
  unseal: (sealed: Uint8Array) => flipped(sealed).toString(),
}
const screenshot = (await plainImage(1000, 500).jpeg().toBuffer()).toString('base64')
const seen = (app: string, text: string, more = {}) => ({
  at: Date.now(),
  app,
  elements: [{ tag: 'text', label: text }, passwordRow(0, 0, 250, 125)],
  screenshot,
  displayBounds: { x: 0, y: 0, width: 500, height: 250 },
  ...more,
})
const thumbs = () => (existsSync(join(folder, 'thumbs')) ? readdirSync(join(folder, 'thumbs')) : [])
const open = (maxThumbBytes?: number) => createScreenTimelineStore({ folder, secrets, maxThumbBytes })

async function recorded() {
  const store = open()
  store.configure({ enabled: true })
  for (const state of [
    seen('Notes', 'Tide table'),
    seen('Notes', 'Tide table'),
    seen('Chat', 'Ferry at noon'),
  ])
    await store.record(state)
  store.mark('end', 'ask-1')
  store.flush()
  return store
}

it('merges repeats, keeps no password, and has it all again after a restart', async () => {
  await recorded()
  const store = open()
  expect(store.list()).toMatchObject([
    { seen: 2, digest: ['Tide table'] },
    { change: 'app Notes -> Chat; new: "Ferry at noon"; gone: "Tide table"' },
  ])
  expect(store.lastTaskEnd()).toMatchObject({ entry: { app: 'Chat' } })
  expect(readFileSync(join(folder, 'timeline.bin'), 'latin1')).not.toContain('Tide')
  const thumb = store.thumbnail(store.list()[0]!.id)!
  expect([await levelAt(thumb, 0.4, 0.4), await levelAt(thumb, 0.6, 0.6)]).toEqual([0, 255])
  expect(recallEntries(store.list(), { query: 'NOON chat', since: '5 min ago' }, Date.now())).toHaveLength(1)
  expect(recallEntries(store.list(), { since: '5 min ago' }, Date.now() + 6 * 60_000)).toEqual([])
})

it('records nothing while off, nor of sensitive screens', async () => {
  const store = open()
  await store.record(seen('Notes', 'a'))
  // The list may hold the name of an app with an invisible mark.
  store.configure({ enabled: true, denylist: 'Bank, com.example.diary, \u200eWhatsApp' })
  for (const facts of [
    { app: 'bank' },
    { app: 'WhatsApp' },
    { bundle: 'com.example.Diary' },
    { app: 'Bitwarden' },
    { window: 'Incognito' },
    { url: 'https://a.example/login' },
  ])
    await store.record(seen('Safari', 'a', facts))
  expect([store.list(), thumbs()]).toEqual([[], []])
})

it('deletes the states of an app that is denied before the ring was loaded', async () => {
  await recorded()
  const store = open()
  store.configure({ denylist: ['notes'] })
  store.flush()
  expect(thumbs()).toHaveLength(1)
  expect(secrets.unseal(readFileSync(join(folder, 'timeline.bin')))).not.toContain('"app":"Notes"')
})

it('leaves no file behind when switched off while a thumbnail is being made', async () => {
  const store = await recorded()
  const recording = store.record(seen('Files', 'Recipes'))
  store.configure({ enabled: false })
  await recording
  store.flush()
  expect(readdirSync(folder)).toEqual(['settings.json'])
})

it('never overwrites a ring that it could not decrypt for want of the key, but replaces a damaged one', async () => {
  await recorded()
  canEncrypt = false
  const store = open()
  expect(store.list()).toEqual([])
  canEncrypt = true
  await store.record(seen('Files', 'Recipes'))
  store.flush()
  expect(open().list()).toMatchObject([{ thumb: true }, { thumb: true }])

  writeFileSync(join(folder, 'timeline.bin'), 'damaged')
  expect([open().list(), thumbs()]).toEqual([[], []])
})

it('saves at quit what an earlier save failed to write', async () => {
  const store = await recorded()
  await store.record(seen('Mail', 'Harbour dues'))
  vi.spyOn(secrets, 'seal').mockImplementationOnce(() => {
    throw new Error('ENOSPC')
  })
  store.flush()
  expect(open().list()).toHaveLength(2)
  store.flush()
  expect(open().list()).toHaveLength(3)
})

it('stays empty after a clear that could not delete its file, also after a restart', async () => {
  const store = await recorded()
  vi.spyOn(atomicFiles, 'removeQuietly').mockImplementationOnce(() => {})
  store.clear()
  expect(existsSync(join(folder, 'timeline.bin'))).toBe(true)
  expect([store.list(), open().list()]).toEqual([[], []])
})

it('drops the oldest thumbnails first', async () => {
  await recorded()
  const store = open(readFileSync(join(folder, 'thumbs', thumbs()[0]!)).length * 2)
  await store.record(seen('Files', 'Recipes'))
  expect(store.list().map(({ thumb }) => thumb)).toEqual([undefined, true, true])
})
