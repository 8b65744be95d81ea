import { type Frame, frameAround } from '../../../../shared/desktop/frame.ts'
import type { HelperReplies } from '../../../../shared/desktop/helper/commands.ts'
import {
  type EyesEvent,
  type EyesReply,
  type EyesRequest,
  MAX_AREAS,
} from '../../../../shared/desktop/helper/eyes.ts'
import { Refusal, readOptions } from '../../commands/command.ts'
import { readLines, writeLine } from '../../json-lines.ts'
import { startLooks } from '../../looks.ts'
import { ask, type Session } from '../../session.ts'
import { readFront } from '../front-window.ts'
import { missingPermission, refuseToWatch } from '../refuse-to-watch.ts'
import { sidesOf } from '../watch.ts'
import { createHeldFrame } from './held-frame.ts'

const ALIVE_MS = 1000
/** Nothing else is printed meanwhile, and the caller gives up after 3 s. */
const READ_MS = 1000
const REST = 3

type Dump = HelperReplies['dump']

const say = (line: EyesEvent | EyesReply) => writeLine(line)

const rowsOf = ({ elements }: Dump) =>
  elements.map(({ focused, ...row }, index) => ({ ...row, id: row.target?.id ?? `row-${index}`, index }))

const placeOf = ({ x, y, w, h }: Frame): Frame => ({ x, y, w, h })

function focusOf({ elements }: Dump): { focus?: Frame } {
  const focused = elements.find((row) => row.focused && row.tag !== 'webarea')
  return focused ? { focus: placeOf(focused) } : {}
}

/** Streams the front window's rows, its changes and the user's input. Answers with its picture and the text in it. */
export async function eyes(session: Session, args: readonly string[]): Promise<void> {
  const { followDisplay, watchInput } = session
  if (!followDisplay) throw new Refusal('unknown-command')
  const withoutPid = Number(readOptions(args).options['exclude-pid']) || 0
  const refuse = (reason: string) => refuseToWatch({ kind: 'refused', reason })
  const missing = await missingPermission(session, ['screen', 'ax'])
  if (missing) return refuse(missing)

  const frame = createHeldFrame(session, followDisplay, withoutPid, {
    changed(areas) {
      const told = areas.length > MAX_AREAS ? [frameAround(areas)] : areas
      say({ kind: 'frame', at: Date.now(), usable: true, dirty: told.map(sidesOf) })
      looks.lookSoon()
    },
    ended: refuse,
  })
  let isReady = false
  let lastInputAt = 0
  let lastFront = ''
  let lastRows = ''

  /** Returns undefined when the app in front doesn't answer. */
  async function readRows(pid: number): Promise<Dump | undefined> {
    const none: Dump = { ok: true, elements: [], partial: false }
    if (pid === withoutPid) return none
    try {
      return await ask(session, 'dump', `--pid=${pid}`, '--focused-window', `--total-ms=${READ_MS}`)
    } catch (error) {
      const { message } = error as Error
      if (message === 'not-trusted') return refuse('accessibility-denied')
      return message === 'no-window' ? none : undefined
    }
  }

  async function look(): Promise<boolean> {
    const at = Date.now()
    const front = await readFront(session).catch(() => undefined)
    // Nothing is in front for a moment.
    if (!front) return true
    const { app, windows, display } = front
    await frame.follow(display).catch(({ message }: Error) => refuse(message))
    const dump = await readRows(app.pid)
    if (!isReady) say({ kind: 'ready' })
    isReady = true

    const id = dump?.windows?.[0]?.id
    const own = app.pid === withoutPid
    const window = own ? undefined : (windows.find((each) => each.id === id) ?? windows[0])
    const url = dump?.elements.find(({ tag }) => tag === 'webarea')?.url
    const { x, y, w, h } = display
    const about: EyesEvent = {
      kind: 'front',
      pid: app.pid,
      app: app.name,
      bundle: app.bundle ?? '',
      ...(window && { windowId: id ?? window.id, window: window.title, frame: placeOf(window) }),
      ...(url && { url }),
      bounds: { x, y, width: w, height: h },
    }
    const isNewFront = lastFront !== JSON.stringify(about)
    if (isNewFront) say(about)
    lastFront = JSON.stringify(about)
    say({ kind: 'frame', at, usable: true, dirty: [] })

    const pending = looks.isWanted() || lastInputAt >= at
    if (!dump) {
      lastRows = ''
      say({ kind: 'ax', at, pending, partial: true, cut: true })
      return isNewFront
    }
    const rows = rowsOf(dump)
    const { partial, incomplete, omitted } = dump
    const rowsText = JSON.stringify([app.pid, id, rows])
    const areNew = rowsText !== lastRows
    lastRows = rowsText
    say({
      kind: 'ax',
      at,
      pending,
      partial,
      // A window that takes too long does so again.
      cut: partial,
      ...(incomplete && { incomplete }),
      ...(omitted && { omitted }),
      ...focusOf(dump),
      ...(areNew && { rows }),
    })
    return isNewFront || areNew
  }

  setInterval(() => say({ kind: 'alive' }), ALIVE_MS)
  const looks = startLooks(look, REST)
  const isTold = await watchInput?.('any', ({ at }) => {
    lastInputAt = at
    say({ kind: 'input', at, available: true })
    say({ kind: 'walking' })
    looks.lookSoon()
  })
  say({ kind: 'input', at: 0, available: Boolean(isTold) })

  for await (const line of readLines(process.stdin)) {
    const request = line as EyesRequest
    if (request.kind === 'refresh') looks.lookNow()
    else if (request.kind === 'pixelcancel') frame.cancel(request.id)
    else {
      const reply = request.kind === 'screenshot' ? frame.screenshot(request.id) : frame.pixelRows(request)
      reply.then(say, ({ message }: Error) => say({ id: request.id, error: message }))
    }
  }
}
