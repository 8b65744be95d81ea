/*
 * Runs both tests against the one service: rows go in through the control calls or as a user's
 * upload, and come back through the public atlas address. The second test expects no packs for the
 * very site the first one published, so it holds only if it starts without the first test's rows.
 */
import { expect, it } from 'vitest'
import type { AtlasEntry, AtlasKnowledgePack } from '../../src/shared/atlas/document.ts'
import { serviceForTests } from './service.testing.ts'

const service = serviceForTests()
const ATLAS = '/functions/v1/desktop-atlas'

const entry: AtlasEntry = {
  app: { bundleId: 'com.example.notes', version: '*', surface: 'native' },
  kind: 'deeplink',
  goal: ['new note'],
  invoke: { url: 'notes://new' },
  params: [],
  sideEffect: 'none',
  landedCheck: null,
  verified: true,
  source: { type: 'manual' },
}
const pack: AtlasKnowledgePack = {
  app: { origin: 'https://draw.example.com' },
  topics: [],
  source: 'onTheFly',
  inputs: [{ input: 'R', does: 'Draws a rectangle.', sourceUrl: 'https://draw.example.com/keys' }],
}

it('answers what is published for the applications and sites of the caller, once', async () => {
  await service.control.publishAtlas({ entries: [entry], packs: [pack] })
  // The same application and link with another goal: the reply below holds this row alone, so it
  // replaces the first.
  await service.control.publishAtlas({ entries: [{ ...entry, goal: ['write a note'] }] })
  const read = (query: string, headers = {}) => service.call(`${ATLAS}?${query}`, { headers })
  // "%40" is "@", so this asks for version 1.0 of the notes, which the entry's version "*" covers.
  const reply = await read('app=com.example.notes%401.0&app=other%40*')
  expect(await reply.json()).toEqual({
    schemaVersion: 1,
    entries: [{ ...entry, goal: ['write a note'] }],
    packs: [],
    rejected: [],
    capabilities: { docsSearch: expect.any(Boolean) },
  })
  const known = { 'if-none-match': reply.headers.get('etag') }
  // This query names one application less but gets the same rows, so the earlier tag still fits.
  expect((await read('app=com.example.notes%401.0', known)).status).toBe(304)
  const site = await read('origin=https%3A%2F%2Fdraw.example.com', known)
  expect(await site.json()).toMatchObject({ entries: [], packs: [pack] })
})

it("keeps a signed-in user's upload for review, and publishes none", async () => {
  const token = await service.token()
  const send = (body: object, as?: string) => service.call(ATLAS, { token: as, body })
  expect((await send({ op: 'pack', pack })).status).toBe(401)
  // Sent twice, yet listed once below: a repeated upload adds no second row.
  for (let time = 0; time < 2; time++)
    expect(await (await send({ op: 'pack', pack }, token)).json()).toEqual({ id: expect.any(String) })
  const bad = await send({ op: 'learnedPath', entry: { ...entry, goal: [] } }, token)
  expect([bad.status, await bad.json()]).toEqual([422, { reason: 'too_few', at: 'goal' }])
  expect(await service.control.atlasUploads()).toEqual([{ list: 'packs', row: pack }])
  const published = await service.call(`${ATLAS}?origin=https%3A%2F%2Fdraw.example.com`)
  expect(await published.json()).toMatchObject({ packs: [] })
})
