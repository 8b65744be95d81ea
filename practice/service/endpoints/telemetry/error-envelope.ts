/*
 * Receives error envelopes and keeps their events as records. The path and key are checked first;
 * then `itemsOf` cuts the raw bytes into items one at a time, and those of type `event` are parsed
 * and kept. The reply names the last event's id, or is empty if there was none.
 */
import { z } from 'zod'
import { json, MEGABYTE, open } from '../../../../service/http/endpoint.ts'
import { Refusal } from '../../../../service/http/refusal.ts'
import type { PracticeService } from '../../practice-service.ts'

/**
 * Loose objects let unknown fields through, so the kept body holds more than the fields named
 * here.
 */
const ErrorEvent = z.looseObject({
  event_id: z.string(),
  message: z.string().optional(),
  tags: z.record(z.string(), z.unknown()).optional(),
  user: z.looseObject({ id: z.string().optional() }).optional(),
  exception: z.object({ values: z.array(z.looseObject({ type: z.string().optional() })) }).optional(),
})

const ItemHead = z.object({ type: z.string().optional(), length: z.int().min(0).optional() })

/** An envelope is a line of JSON about itself, then items: a line about the item and its content. */
function* itemsOf(envelope: Buffer) {
  // The offset of the next newline, or the buffer's end if none follows.
  const line = (at: number) => {
    const end = envelope.indexOf('\n', at)
    return end < 0 ? envelope.length : end
  }
  // Skips the envelope's own line.
  let at = line(0) + 1
  while (at < envelope.length) {
    const headEnd = line(at)
    if (headEnd > at) {
      const head = ItemHead.parse(JSON.parse(envelope.toString('utf8', at, headEnd)))
      // `length` counts bytes, which is why the envelope stays a Buffer. With a head ending at
      // offset 50 and a length of 10, the content is bytes 51 to 60 and the next head starts at
      // 62. Without a length, the content ends at the next newline.
      const end = head.length === undefined ? line(headEnd + 1) : headEnd + 1 + head.length
      yield { type: head.type, content: envelope.toString('utf8', headEnd + 1, end) }
      at = end + 1
    } else at++
  }
}

/**
 * The query parameter wins over the header.
 */
function keyOf({ url, headers }: { url: URL; headers: NodeJS.Dict<string | string[]> }): string | null {
  return (
    url.searchParams.get('sentry_key') ??
    /sentry_key=([^,\s]+)/.exec(String(headers['x-sentry-auth']))?.[1] ??
    null
  )
}

/** Errors arrive at "/api/PROJECT/envelope/". An envelope's other items are ignored. */
export const POST = open<PracticeService>((call, { records, settings }) => {
  if (!/^\/api\/\w+\/envelope\/?$/.test(call.url.pathname))
    throw new Refusal(404, 'unknown_endpoint', `The service has no endpoint "${call.url.pathname}".`)
  if (keyOf(call) !== settings.errorReportKey)
    throw new Refusal(403, 'unknown_project', 'Unknown project key')
  let id = ''
  // Broken JSON and a mismatched schema both end as the same 400. Items are read lazily, so events
  // before the broken one have already been kept.
  try {
    for (const { type, content } of itemsOf(call.body)) {
      if (type !== 'event') continue
      const event = ErrorEvent.parse(JSON.parse(content))
      id = event.event_id
      // The name is the first of these that exists: the tag, the type of the last exception, the
      // message, or "error".
      const place =
        event.tags?.['jarn.where'] ?? event.exception?.values.at(-1)?.type ?? event.message ?? 'error'
      records.keep({ kind: 'error', name: String(place), person: event.user?.id, uuid: id, body: event })
    }
  } catch {
    throw new Refusal(400, 'bad_envelope', 'The envelope cannot be read.')
  }
  return json({ id })
}, 20 * MEGABYTE)
