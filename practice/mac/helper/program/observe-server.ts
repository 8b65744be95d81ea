/*
 * Answers observation requests that arrive as lines on standard input, each with one JSON line
 * that carries the same id. A request goes to `observe`, which picks the handler for its kind. The
 * handler turns it into commands for the practice Mac over one shared connection, and `observe`
 * wraps the result with a time, a status and a version. Requests are handled one after the other,
 * so a long wait holds up those behind it.
 */
import { createHash, randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import type { ObserveRequest, ObserveResult } from '../../../../src/main/desktop/helper/stream-protocol.ts'
import { connectToMac } from './connect.ts'
import { breakOff } from './fault.ts'
import { endWithParent, nameProcess } from './lasting.ts'
import { readLines } from './lines.ts'
import { systemName } from './system.ts'

const POLL_MS = 100
const DEFAULT_WAIT_MS = 3000

type Kinds = {
  [Kind in ObserveRequest['kind']]: (asked: Extract<ObserveRequest, { kind: Kind }>) => Promise<unknown>
}

/** Whose windows are meant. */
interface AppChoice {
  app?: string
  pid?: number
}

// biome-ignore lint/suspicious/noExplicitAny: each kind knows what its command answers.
type Reply = any

/** Observes the desktop for a caller who wants more than one look. */
export async function run(args: string[]): Promise<void> {
  nameProcess('observe-server')
  endWithParent(args)
  const mac = await connectToMac({}, () => process.exit(1))
  let lastId = 0

  // Sends one command under a fresh id. A reply with `ok: false` becomes a thrown error, whose
  // message `observe` then gives as the reason of an unavailable result.
  async function ask(...args: string[]): Promise<Reply> {
    const { reply, fault } = await mac.call('runCommand', { id: ++lastId, args, system: systemName })
    if (fault) breakOff(fault, JSON.stringify(reply), process.stdout)
    if ((reply as Reply)?.ok === false) throw new Error((reply as Reply).error)
    return reply
  }

  /** The process that is meant; the front app's when none is named. */
  async function pidOf({ app, pid }: AppChoice): Promise<number> {
    // A process id wins over a name. The name is compared without regard to case, so "terminal"
    // finds "Terminal".
    if (pid) return pid
    if (!app) return (await ask('frontapp')).pid
    const { apps } = await ask('runningapps')
    const found = apps.find(({ name }: { name: string }) => name.toLowerCase() === app.toLowerCase())
    if (!found) throw new Error('app-not-running')
    return found.pid
  }

  const dump = async (asked: AppChoice) => ask('dump', `--pid=${await pidOf(asked)}`)

  const snapshot = async (asked: AppChoice) => (await dump(asked)).elements

  const kinds: Kinds = {
    windows: async () => (await ask('listwindows')).windows,
    tabs: async (asked) => (await ask('apptabs', String(await pidOf(asked)))).windows,
    terminal: async (asked) => ask('terminaltext', String(await pidOf(asked))),
    snapshot,
    async element(asked) {
      const { elements } = await dump(asked)
      const element = elements.find(({ target }: Reply) => target.id === asked.elementId)
      if (!element) throw new Error('element-not-found')
      // Without a range the first 16,000 characters are returned. A location of 100 and a length
      // of 50 give characters 100 to 149. The label stands in only for a missing value; an empty
      // value stays empty.
      const { location = 0, length = 16_000 } = asked.textRange ?? {}
      return { ...element, text: (element.value ?? element.label).slice(location, location + length) }
    },
    /** What can be read in a part of the screen. */
    async ocr({ region }) {
      const { x, y, width, height } = region
      const { elements } = await ask('dump')
      // A row counts as soon as it overlaps the region, and is then returned whole. One that only
      // touches the edge does not: with x 0 and width 100, a row that starts at 100 is left out.
      const within = (row: Reply) =>
        row.x < x + width && row.y < y + height && row.x + row.w > x && row.y + row.h > y
      return elements.filter(within).map((row: Reply) => ({
        text: row.value ?? row.label,
        x: row.x,
        y: row.y,
        width: row.w,
        height: row.h,
      }))
    },
    async wait_for_change(asked) {
      const deadline = Date.now() + (asked.timeoutMs ?? DEFAULT_WAIT_MS)
      let elements = await snapshot(asked)
      // The version can be compared with that of an earlier snapshot because both are hashes of
      // the same list of elements. When time runs out, the unchanged elements are returned with
      // status ok, so the caller learns from the version whether anything changed. Without
      // `sinceVersion` the first reading is returned at once.
      while (versionOf(elements) === asked.sinceVersion && Date.now() < deadline) {
        await sleep(POLL_MS)
        elements = await snapshot(asked)
      }
      return elements
    },
  }

  async function observe(asked: ObserveRequest): Promise<ObserveResult> {
    const about = { observationId: randomUUID(), observedAt: Date.now(), source: 'native-accessibility' }
    // The kind comes from outside. A plain lookup would also find inherited names such as
    // "toString".
    const look = Object.hasOwn(kinds, asked.kind) ? kinds[asked.kind] : undefined
    if (!look) return { ...about, status: 'invalid', partial: false, data: null }
    try {
      const data = await look(asked as never)
      return { ...about, status: 'ok', partial: false, data, version: versionOf(data) }
    } catch (error) {
      return { ...about, status: 'unavailable', partial: true, data: { reason: (error as Error).message } }
    }
  }

  for await (const { id, request } of readLines(process.stdin)) {
    process.stdout.write(`${JSON.stringify({ id, result: await observe(request as ObserveRequest) })}\n`)
  }
  process.exit(0)
}

/** The same for as long as nothing changes. */
const versionOf = (data: unknown) => createHash('sha1').update(JSON.stringify(data)).digest('hex')
