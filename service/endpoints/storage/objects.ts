/*
 * Stores and returns objects in the one bucket there is, each in the folder of its user. nameOf
 * checks the path and yields the name, and the queries take the user from the session. Reading
 * accepts both routes, writing only the write route.
 */
import { createHash } from 'node:crypto'
import {
  MEMORY_BUCKET,
  STORAGE_READ_PATH,
  STORAGE_WRITE_PATH,
} from '../../../src/shared/backend/protocol/storage.ts'
import type { Session } from '../../accounts/accounts.ts'
import { type Call, json, MEGABYTE, signedIn } from '../../http/endpoint.ts'
import { Refusal } from '../../http/refusal.ts'

/**
 * Slashes are allowed, so a name can have several levels, up to 200 characters in all.
 */
const NAME_RE = /^[\w./-]{1,200}$/

/** The object's name within the caller's own folder. */
function nameOf({ url, session }: Call & { session: Session }, ...routes: string[]): string {
  // The first route that fits wins, so a longer route must be given before one that it begins
  // with.
  const route = routes.find((each) => url.pathname.startsWith(each)) ?? ''
  // After the route come bucket, folder and name: with the folder "u1", "u1/notes/a.md" leaves the
  // name "notes/a.md".
  const [bucket, folder, ...rest] = url.pathname.slice(route.length).split('/')
  if (!route || bucket !== MEMORY_BUCKET) throw new Refusal(404, 'bucket_not_found', 'Bucket not found')
  if (folder !== session.user.id)
    throw new Refusal(403, 'foreign_folder', 'This folder belongs to another user.')
  const name = rest.join('/')
  if (!NAME_RE.test(name)) throw new Refusal(400, 'bad_object_name', 'The object name is not valid.')
  return name
}

export const GET = signedIn((call, { sql }) => {
  const row = sql.get`SELECT etag, content_type, body FROM objects
    WHERE user_id = ${call.session.user.id} AND name = ${nameOf(call, STORAGE_READ_PATH, STORAGE_WRITE_PATH)}`
  if (!row) throw new Refusal(404, 'not_found', 'Object not found')
  return {
    headers: { etag: String(row.etag), 'content-type': String(row.content_type) },
    body: row.body as Uint8Array,
  }
})

/**
 * The same handler serves both methods, so HEAD gives the same status and etag as GET.
 */
export const HEAD = GET

export const POST = signedIn((call, { sql }) => {
  const { body, headers, session } = call
  const name = nameOf(call, STORAGE_WRITE_PATH)
  if (headers['content-type']?.startsWith('multipart/'))
    throw new Refusal(415, 'unsupported', 'The body must be the object itself, not a form.')
  const exists = sql.get`SELECT 1 FROM objects WHERE user_id = ${session.user.id} AND name = ${name}`
  // Replacing an object must be asked for with the exact header value "true".
  if (exists && headers['x-upsert'] !== 'true')
    throw new Refusal(409, 'duplicate', 'The object already exists.')
  // The tag depends on the bytes alone: half of the SHA-256 digest in hex, in the quotes that an
  // ETag needs.
  const etag = `"${createHash('sha256').update(body).digest('hex').slice(0, 32)}"`
  const contentType = headers['content-type'] ?? 'application/octet-stream'
  // An empty buffer may be bound as NULL.
  sql.run`INSERT OR REPLACE INTO objects VALUES (${session.user.id}, ${name}, ${etag}, ${contentType}, coalesce(${body}, x''))`
  const reply = json({ Key: `${MEMORY_BUCKET}/${session.user.id}/${name}` })
  // With the tag in the reply, the caller knows the stored version without reading it back.
  return { ...reply, headers: { ...reply.headers, etag } }
}, 32 * MEGABYTE)
