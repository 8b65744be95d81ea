/*
 * Serves the knowledge about applications and sites, and takes in new knowledge from signed-in
 * users. Reading needs only the key and can be answered from the client's cache. A submission is
 * parsed first and stored under its sender only if it's valid.
 */
import { createHash } from 'node:crypto'
import { parseAtlasEntry } from '../../../src/shared/atlas/validate/entry.ts'
import { parseAtlasKnowledgePack } from '../../../src/shared/atlas/validate/knowledge-pack.ts'
import type { Parsed } from '../../../src/shared/atlas/validate/rules.ts'
import type { AtlasReply } from '../../../src/shared/backend/protocol/atlas.ts'
import { asObject } from '../../../src/shared/util/json.ts'
import { openAtlas } from '../../atlas/atlas.ts'
import { json, parseBody, type Reply, signedIn, withKey } from '../../http/endpoint.ts'

/** What is known of the applications ("app=ID@VERSION") and sites ("origin=https://…") in the query. */
export const GET = withKey(({ url, headers }, { sql, settings }): Reply => {
  const apps = url.searchParams.getAll('app').map((app) => app.slice(0, app.lastIndexOf('@')))
  const reply: AtlasReply = {
    ...openAtlas(sql).find(apps, url.searchParams.getAll('origin')),
    capabilities: { docsSearch: settings.search !== undefined },
  }
  const { body } = json(reply)
  // The tag is a hash of the serialized reply, so it changes when the knowledge or the
  // capabilities do. HTTP wants the quotes as part of it.
  const etag = `"${createHash('sha256').update(String(body)).digest('base64url')}"`
  if (headers['if-none-match'] === etag) return { status: 304, headers: { etag } }
  // Sends the very text that was hashed.
  return { headers: { 'content-type': 'application/json', etag }, body }
})

/** Takes what a user's Jarn has learned about an application. It waits for a review. */
export const POST = signedIn((call, { sql }) => {
  const body = asObject(parseBody(call))
  const atlas = openAtlas(sql)
  // Shared by both kinds of submission: a valid one is stored and answered with its id, an invalid
  // one with the reason and the place of the fault.
  function keep<Row>(result: Parsed<Row>, receive: (row: Row) => string) {
    if (result.ok) return json({ id: receive(result.value) })
    return json({ reason: result.reason, at: result.at }, 422)
  }
  const userId = call.session.user.id
  if (body?.op === 'pack')
    return keep(parseAtlasKnowledgePack(body.pack), (pack) => atlas.receive('packs', pack, userId))
  if (body?.op === 'learnedPath')
    return keep(parseAtlasEntry(body.entry), (entry) => atlas.receive('entries', entry, userId))
  return json({ reason: 'unknown_op' }, 422)
})
