import { createHash, randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import type { CommandWord, HelperElement } from '../../../shared/desktop/helper/commands.ts'
import type { ObserveRequest, ObserveResult } from '../../../shared/desktop/helper/streams.ts'
import { readLines, writeLine } from '../json-lines.ts'
import { ask as askSession, type Session } from '../session.ts'

const POLL_MS = 100
const DEFAULT_WAIT_MS = 3000
const TEXT_MAX = 16_000

type Kinds = {
  [Kind in ObserveRequest['kind']]: (asked: Extract<ObserveRequest, { kind: Kind }>) => Promise<unknown>
}

/** Whose windows are meant. */
interface AppChoice {
  app?: string
  pid?: number
}

const textOf = ({ value, label }: HelperElement) => value ?? label

/** The same for as long as nothing changes. */
const versionOf = (data: unknown) => createHash('sha1').update(JSON.stringify(data)).digest('hex')

/** Serves repeated observations of the desktop. */
export async function observeServer(session: Session): Promise<void> {
  const ask = <Word extends CommandWord>(word: Word, ...args: string[]) => askSession(session, word, ...args)

  /** The process that is meant; the front app's when none is named. */
  async function pidOf({ app, pid }: AppChoice): Promise<number> {
    if (pid) return pid
    if (!app) return (await ask('frontapp')).pid
    const { apps } = await ask('runningapps')
    const found = apps.find(({ name }) => name.toLowerCase() === app.toLowerCase())
    if (!found) throw new Error('app-not-running')
    return found.pid
  }

  const snapshot = async (asked: AppChoice) => (await ask('dump', `--pid=${await pidOf(asked)}`)).elements

  const kinds: Kinds = {
    windows: async () => (await ask('listwindows')).windows,
    tabs: async (asked) => (await ask('apptabs', `${await pidOf(asked)}`)).windows,
    terminal: async (asked) => ask('terminaltext', `${await pidOf(asked)}`),
    snapshot,
    async element(asked) {
      const element = (await snapshot(asked)).find(({ target }) => target?.id === asked.elementId)
      if (!element) throw new Error('element-not-found')
      const { location = 0, length = TEXT_MAX } = asked.textRange ?? {}
      return { ...element, text: textOf(element).slice(location, location + length) }
    },
    /** What can be read in a part of the screen. */
    async ocr({ region: { x, y, width, height } }) {
      const rows = (await ask('dump')).elements.filter(
        (row) => row.x < x + width && row.y < y + height && row.x + row.w > x && row.y + row.h > y,
      )
      return rows.map((row) => ({ text: textOf(row), x: row.x, y: row.y, width: row.w, height: row.h }))
    },
    async wait_for_change(asked) {
      const deadline = performance.now() + (asked.timeoutMs ?? DEFAULT_WAIT_MS)
      let elements = await snapshot(asked)
      while (versionOf(elements) === asked.sinceVersion && performance.now() < deadline) {
        await sleep(POLL_MS)
        elements = await snapshot(asked)
      }
      return elements
    },
  }

  async function observe(asked?: ObserveRequest): Promise<ObserveResult> {
    const about = { observationId: randomUUID(), observedAt: Date.now(), source: 'native-accessibility' }
    const look = asked && Object.hasOwn(kinds, asked.kind) ? kinds[asked.kind] : undefined
    if (!look) return { ...about, status: 'invalid', partial: false, data: null }
    try {
      const data = await look(asked as never)
      return { ...about, status: 'ok', partial: false, data, version: versionOf(data) }
    } catch (error) {
      return { ...about, status: 'unavailable', partial: true, data: { reason: (error as Error).message } }
    }
  }

  for await (const { id, request } of readLines(process.stdin)) {
    writeLine({ id, result: await observe(request as ObserveRequest | undefined) })
  }
}
