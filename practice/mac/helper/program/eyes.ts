/*
 * Turns repeated looks at the screen into a stream of events and answers picture and text requests
 * on the same output. `looked` compares each glance with `last`, prints what differs and then
 * replaces it; `picture` takes its bounds from that same `last`, so a request made before the
 * first glance fails with `no-frame`. Requests come from standard input and their replies carry
 * the request's id, as they mix with events.
 */
import { readOptions } from '../../../../src/helper/program/commands/command.ts'
import { readLines, writeLine } from '../../../../src/helper/program/json-lines.ts'
import { ask } from '../../../../src/helper/program/session.ts'
import type {
  EyesEvent,
  EyesReply,
  EyesRequest,
} from '../../../../src/main/desktop/perception/live/protocol.ts'
import { changedAreas, type Glance } from '../glance.ts'
import { recognise } from './recognise.ts'
import { watchScreen } from './screen-watch.ts'

const say = (line: EyesEvent | EyesReply) => writeLine(line)
/**
 * Compares by JSON text, so the order of keys counts, and two undefined values are the same.
 */
const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** Streams the front window's rows and changes, and answers requests for its picture and the text in it. */
export async function run(args: string[]): Promise<void> {
  const { options } = readOptions(args)
  const recognitions = new Map<string, AbortController>()
  let last: Glance | undefined
  // Stays false until the permission check below is answered; input noticed before then is not
  // reported.
  let tap = false

  const { session, lookNow } = await watchScreen('eyes', args, {
    refused: (reason) => say({ kind: 'refused', reason }),
    alive: () => say({ kind: 'alive' }),
    stirred: () => say({ kind: 'walking' }),
    personActed: (at) => tap && say({ kind: 'input', at, available: true }),
    looked(glance, at, pending) {
      const { front, rows, focus } = glance
      const sameWindow = last?.front.pid === front.pid && last.front.windowId === front.windowId
      if (!last) say({ kind: 'ready' })
      if (!same(last?.front, front)) say({ kind: 'front', ...front })
      // The first glance has nothing to be compared with, so its list of changed areas is empty.
      say({ kind: 'frame', at, usable: true, dirty: last ? changedAreas(last, glance) : [] })
      // Rows are left out only if both the window and its rows are unchanged. Another window sends
      // its rows even when they are identical, so a reader can keep the last rows it got for the
      // current window.
      say({ kind: 'ax', at, pending, focus, ...(!(sameWindow && same(last?.rows, rows)) && { rows }) })
      last = glance
    },
  })
  tap = (await ask(session, 'permcheck')).input === 'granted'
  say({ kind: 'input', at: 0, available: tap })

  /** The practice screen has no frame buffer to hold, so the picture is taken when it is asked for. */
  async function picture(format: 'png' | 'jpeg') {
    if (!last) throw new Error('no-frame')
    const displayBounds = last.front.bounds
    const { x, y, width, height } = displayBounds
    const reply = await session.run(['eyes_picture', ...[x, y, width, height].map(String), format])
    const { image, error } = reply as { image?: string; error?: string }
    if (!image) throw new Error(error ?? 'no-frame')
    // Loaded on first use, so that streaming does not wait for the image library.
    const { default: sharp } = await import('sharp')
    return { data: image, image: sharp(Buffer.from(image, 'base64')), displayBounds }
  }

  async function screenshot(id: string): Promise<EyesReply> {
    const t = Date.now()
    const { data, image, displayBounds } = await picture('jpeg')
    const { width, height } = await image.metadata()
    // Chromium takes and encodes the picture in one step.
    const ms = Date.now() - t
    // Base64 spends four characters on three bytes, hence 0.75: 136,536 characters are 102,402
    // bytes, logged as 100 kb.
    writeLine({
      span: 'perception.encode',
      t,
      dur: ms,
      kb: Math.round((data.length * 0.75) / 1024),
      width,
      height,
    })
    return { id, screenshot: data, width, height, displayBounds, ms }
  }

  async function pixelRows({ id, crop }: EyesRequest & { kind: 'pixelrows' }): Promise<EyesReply> {
    const controller = new AbortController()
    // Registered before the picture is taken, so that a cancel arriving meanwhile is already in
    // the signal when recognition gets it.
    recognitions.set(id, controller)
    try {
      const { image, displayBounds } = await picture('png')
      const level = options['pixel-level'] === 'accurate' ? 'accurate' : 'fast'
      return { id, ...(await recognise(image, displayBounds, { crop, level, signal: controller.signal })) }
    } finally {
      recognitions.delete(id)
    }
  }

  for await (const line of readLines(process.stdin)) {
    const request = line as EyesRequest
    if (request.kind === 'refresh') lookNow()
    else if (request.kind === 'pixelcancel') recognitions.get(request.id)?.abort()
    else {
      const reply = request.kind === 'screenshot' ? screenshot(request.id) : pixelRows(request)
      // Not awaited, because a `pixelcancel` must be read while the recognition it stops is still
      // running. A failure becomes an error reply for that id and leaves the stream going.
      reply.then(say, ({ message }: Error) => say({ id: request.id, error: message }))
    }
  }
}
