import { setTimeout as sleep } from 'node:timers/promises'
import type { Frame } from '../../../shared/desktop/frame.ts'
import type { ScreenLook } from '../back.ts'
import { Refusal, readOptions } from '../commands/command.ts'
import { readLines, writeLine } from '../json-lines.ts'
import type { Session } from '../session.ts'

const DEFAULT_FPS = 10
const ALIVE_MS = 1000
/** The share of the time that reading the screen may take. */
const MAX_LOAD = 0.25

/** As the lines name a place. */
export const sidesOf = ({ x, y, w, h }: Frame) =>
  [x, y, w, h].map(Math.round) as [number, number, number, number]

/** The windows that came forward or opened between two looks. */
function eventsBetween(before: ScreenLook, { front, windows }: ScreenLook): object[] {
  const opened = windows.filter(({ id }) => !before.windows.some((window) => window.id === id))
  return [
    ...(front.pid && front.pid !== before.front.pid ? [{ event: 'foreground', ...front }] : []),
    ...opened.map(({ id, ...window }) => ({ event: 'window-opened', ctl: 'window', ...window })),
  ]
}

/** Prints what changes on the screen, until the input ends. */
export async function watch({ screenWatch }: Session, args: readonly string[]): Promise<void> {
  if (!screenWatch) throw new Refusal('unknown-command')
  const { options } = readOptions(args)
  const pauseMs = 1000 / (Number(options.fps) || DEFAULT_FPS)
  const ignored = { pid: Number(options['exclude-pid']) || 0, windows: [] as number[] }
  let last = screenWatch.look(ignored)
  let ended = false
  writeLine({ ready: true, t: Date.now(), pid: last.front.pid })
  const alive = setInterval(() => writeLine({ t: Date.now(), status: 'idle' }), ALIVE_MS)

  async function keepLooking(watched: NonNullable<Session['screenWatch']>): Promise<void> {
    while (!ended) {
      const started = performance.now()
      const t = Date.now()
      const now = watched.look(ignored)
      for (const { areas, monitor } of now.changed)
        writeLine({ t, status: 'complete', dirty: areas.map(sidesOf), mon: sidesOf(monitor) })
      for (const event of eventsBetween(last, now)) writeLine({ t, status: 'ax', ...event })
      last = now
      const tookMs = performance.now() - started
      await sleep(Math.max(pauseMs, tookMs / MAX_LOAD) - tookMs)
    }
  }

  const looking = keepLooking(screenWatch)
  for await (const { paintHosts } of readLines(process.stdin))
    if (Array.isArray(paintHosts)) ignored.windows = paintHosts.map(Number)
  ended = true
  clearInterval(alive)
  await looking
}
