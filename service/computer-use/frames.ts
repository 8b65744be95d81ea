/** Screenshots that a user uploads once and then names in turns by reference. */
import { randomBytes } from 'node:crypto'
import type {
  FrameMediaType,
  FrameReference,
  FrameRefusal,
} from '../../src/shared/backend/protocol/computer-turn.ts'
import { asObject } from '../../src/shared/util/json.ts'
import { Refusal } from '../http/refusal.ts'
import { imageBlock } from '../model/blocks.ts'
import type { Sql } from '../tables/database.ts'

const FRAME_LIFETIME_MS = 30 * 60_000
const FRAMES_PER_USER = 200

export function storeFrame(
  sql: Sql,
  userId: string,
  mediaType: FrameMediaType,
  data: string,
): FrameReference {
  const ref = `frame_${randomBytes(16).toString('hex')}`
  const expiresAt = Date.now() + FRAME_LIFETIME_MS
  sql.run`INSERT INTO frames VALUES (${ref}, ${userId}, ${mediaType}, ${Buffer.from(data, 'base64')}, ${expiresAt})`
  sql.run`DELETE FROM frames WHERE expires_at < ${Date.now()} OR (user_id = ${userId} AND ref NOT IN (
    SELECT ref FROM frames WHERE user_id = ${userId} ORDER BY expires_at DESC LIMIT ${FRAMES_PER_USER}))`
  return { ref, expiresAt }
}

/** Returns how many frames were deleted. */
export const releaseFrames = (sql: Sql, userId: string, refs: string[]): number =>
  refs.filter((ref) => sql.run`DELETE FROM frames WHERE ref = ${ref} AND user_id = ${userId}`.changes).length

/** Replaces each frame reference by its picture, also inside tool results. */
export function withPictures(sql: Sql, userId: string, blocks: unknown[]): unknown[] {
  return blocks.map((given) => {
    const block = asObject(given)
    if (Array.isArray(block?.content)) return { ...block, content: withPictures(sql, userId, block.content) }
    const source = asObject(block?.source)
    if (source?.type !== 'frame_ref') return given
    const frame = sql.get`SELECT media_type, image FROM frames
      WHERE ref = ${String(source.ref)} AND user_id = ${userId} AND expires_at > ${Date.now()}` as
      | { media_type: FrameMediaType; image: Uint8Array }
      | undefined
    if (!frame)
      throw new Refusal(409, 'frame_not_found' satisfies FrameRefusal, 'A picture is gone: send it again.')
    const { buffer, byteOffset, byteLength } = frame.image
    return {
      ...block,
      ...imageBlock(frame.media_type, Buffer.from(buffer, byteOffset, byteLength).toString('base64')),
    }
  })
}
