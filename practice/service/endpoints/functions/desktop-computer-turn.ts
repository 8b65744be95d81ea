/*
 * Stands in for a computer-use model: one address takes settings requests, picture uploads and
 * releases, single questions and whole turns, told apart by the fields of the body. Uploaded
 * pictures are kept in the frames table under a reference, which later turns may name instead of
 * sending the picture again. A turn first checks those references, then gives a fixed text as JSON
 * or as a stream of events.
 */
import { randomBytes } from 'node:crypto'
import { z } from 'zod'
import {
  type ConfigReply,
  ConfigRequest,
  type FrameRefusal,
  type FrameReply,
  FrameRequest,
  type FunctionCaps,
  type HonouredCapability,
  ModeRequest,
  type StageTimings,
  type TurnReply,
  TurnRequest,
} from '../../../../src/shared/backend/protocol.ts'
import {
  type Call,
  check,
  json,
  MEGABYTE,
  paced,
  parseBody,
  type Reply,
  type Service,
  withKey,
} from '../../endpoint.ts'
import { Refusal } from '../../refusal.ts'

/**
 * Both the limit enforced on the endpoint and the one told to callers, so the two cannot drift
 * apart.
 */
const MAX_BODY_BYTES = 25 * MEGABYTE
const HONOURED: HonouredCapability[] = ['frameRefs1', 'stageTimings1']
const FRAME_LIFETIME_MS = 30 * 60_000
const FRAMES_PER_USER = 200

/**
 * Loose, so that fields not named here survive for the stricter schema that checks the same body
 * next.
 */
const Body = z.looseObject({
  config: z.boolean().optional(),
  frames: z.unknown().optional(),
  mode: z.unknown().optional(),
})

/** Only what the caller announced is honoured. */
function capsFor(announced: string[]): FunctionCaps {
  // Unknown names fall away: ["stageTimings1", "other"] leaves ["stageTimings1"], and frameRefs is
  // false.
  const honoured = HONOURED.filter((name) => announced.includes(name))
  return {
    serverClears: false,
    axV2: false,
    frameRefs: honoured.includes('frameRefs1'),
    stageTimings: honoured.includes('stageTimings1'),
    honoured,
    limits: { maxBodyBytes: MAX_BODY_BYTES },
  }
}

function handleFrames({ frames }: z.infer<typeof FrameRequest>, { session }: Call, { sql }: Service): Reply {
  if (!session) throw new Refusal(403, 'no_session', 'Pictures are kept for signed-in users only.')
  const userId = session.user.id
  if (frames.op === 'release') {
    // A reference that is gone or belongs to someone else changes 0 rows, so it is not counted.
    const released = frames.refs.filter(
      (ref) => sql.run`DELETE FROM frames WHERE ref = ${ref} AND user_id = ${userId}`.changes,
    )
    return json({ released: released.length })
  }
  const ref = `frame_${randomBytes(16).toString('hex')}`
  const expiresAt = Date.now() + FRAME_LIFETIME_MS
  sql.run`INSERT INTO frames VALUES (${ref}, ${userId}, ${frames.mediaType}, ${Buffer.from(frames.data, 'base64')}, ${expiresAt})`
  // Runs after the insert, so the new picture counts towards the 200. Every picture lives equally
  // long, so the latest expiry means the latest upload. Expired pictures of all users go too.
  sql.run`DELETE FROM frames WHERE expires_at < ${Date.now()} OR (user_id = ${userId} AND ref NOT IN (
    SELECT ref FROM frames WHERE user_id = ${userId} ORDER BY expires_at DESC LIMIT ${FRAMES_PER_USER}))`
  return json({ success: true, ref, expiresAt } satisfies FrameReply)
}

const FrameBlock = z.looseObject({
  type: z.literal('image'),
  source: z.object({ type: z.literal('frame_ref'), ref: z.string() }),
})

/** The pictures that blocks of a message name instead of holding them, those inside tool results too. */
function frameRefs(blocks: unknown): string[] {
  if (!Array.isArray(blocks)) return []
  return blocks.flatMap((block) => {
    const frame = FrameBlock.safeParse(block)
    // A block that is no picture may hold more blocks, as tool results do. Plain text content is
    // no array and ends the search.
    return frame.success ? [frame.data.source.ref] : frameRefs(block?.content)
  })
}

function checkFrames({ messages }: z.infer<typeof TurnRequest>, { session }: Call, { sql }: Service) {
  // A picture named in several messages is looked up once.
  const refs = new Set(messages.flatMap(({ content }) => frameRefs(content)))
  for (const ref of refs) {
    const known = sql.get`SELECT 1 FROM frames
      WHERE ref = ${ref} AND user_id = ${session?.user.id ?? ''} AND expires_at > ${Date.now()}`
    if (!known)
      throw new Refusal(409, 'frame_not_found' satisfies FrameRefusal, 'A picture is gone: send it again.')
  }
}

/** The reply in the model's streaming format. The envelope comes before the message's end, where readers stop. */
async function* asEvents(
  { content, stopReason, model, usage, ...envelope }: TurnReply,
  text: string,
  { settings }: Service,
) {
  const event = (type: string, data: object) =>
    `event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`
  yield event('message_start', { message: { role: 'assistant', model, content: [], usage } })
  // Starts with empty text because the deltas bring all of it; a reader that appends them would
  // otherwise have it twice.
  yield event('content_block_start', { index: 0, content_block: { ...content[0], text: '' } })
  for await (const word of paced(text, settings.streamPauseMs))
    yield event('content_block_delta', { index: 0, delta: { type: 'text_delta', text: word } })
  yield event('content_block_stop', { index: 0 })
  yield event('message_delta', { delta: { stop_reason: stopReason }, usage })
  // Written without event(), which would add a type to the data. The envelope is the reply without
  // its content, stop reason, model and usage.
  yield `event: jarn_meta\ndata: ${JSON.stringify(envelope)}\n\n`
  yield event('message_stop', {})
}

function takeTurn(turn: z.infer<typeof TurnRequest>, call: Call, service: Service): Reply {
  const began = performance.now()
  // Comes before any output, so a lost picture can still be refused with a status of its own.
  checkFrames(turn, call, service)
  const timings: StageTimings = { frames: Math.round(performance.now() - began), model: 0 }
  const text = 'This is the practice service: there is no model behind it yet, so nothing was done.'
  const edgeCaps = capsFor(turn.caps)
  const reply: TurnReply = {
    success: true,
    content: [{ type: 'text', text }],
    stopReason: 'end_turn',
    model: 'practice',
    usage: { input_tokens: 0, output_tokens: 0 },
    edgeCaps,
    ...(edgeCaps.stageTimings ? { timings } : {}),
    appliedEdits: [],
  }
  if (!call.headers.accept?.includes('text/event-stream')) return json(reply)
  return { headers: { 'content-type': 'text/event-stream' }, body: asEvents(reply, text, service) }
}

/** One turn of computer use, and what goes with it: settings, uploaded pictures, single questions. */
export const POST = withKey((call, service) => {
  const body = check(Body, parseBody(call))
  // The order decides when a body has several of these fields: config wins over frames, and frames
  // over mode. "config: false" falls through to the rest.
  if (body.config) {
    const { caps } = check(ConfigRequest, body)
    const reply: ConfigReply = { computer: { executor: 'claude', claude: {} }, edgeCaps: capsFor(caps) }
    return json(reply)
  }
  if (body.frames) return handleFrames(check(FrameRequest, body), call, service)
  if (body.mode) {
    // Called only to refuse a malformed question; its result is not needed.
    check(ModeRequest, body)
    return json({ success: true, text: 'The practice service has no model behind it yet.' })
  }
  return takeTurn(check(TurnRequest, body), call, service)
}, MAX_BODY_BYTES)
