import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { sameFrame } from '../../../shared/desktop/frame.ts'
import { Refusal, readOptions } from '../commands/command.ts'
import { writeLine } from '../json-lines.ts'
import type { Session } from '../session.ts'
import { readFront } from './front-window.ts'
import { missingPermission, refuseToWatch } from './refuse-to-watch.ts'
import { sidesOf } from './watch.ts'

const DEFAULT_FPS = 10
const ALIVE_MS = 1000

/** Prints where the display of the front window changes, until the input ends or that window is on another display. */
export async function watchDisplay(session: Session, args: readonly string[]): Promise<void> {
  const { followDisplay } = session
  if (!followDisplay) throw new Refusal('unknown-command')
  const { options } = readOptions(args)
  const fps = Number(options.fps) || DEFAULT_FPS
  const refuse = (error: string) => refuseToWatch({ error })
  process.on('SIGTERM', () => process.exit(0))

  const missing = await missingPermission(session, ['screen'])
  if (missing) return refuse(missing)
  const { display } = await readFront(session)
  const asked = { display: display.id, withoutPid: Number(options['exclude-pid']) || 0, fps }
  const stream = await followDisplay(asked, {
    changed: (areas) => writeLine({ t: Date.now(), status: 'complete', dirty: areas.map(sidesOf) }),
    ended: (reason) => void refuse(reason),
  }).catch(({ message }: Error) => refuse(message))
  writeLine({ ready: true, t: Date.now(), display: display.id, bounds: sidesOf(display), fps })

  const ended = once(process.stdin.resume(), 'end').then(() => 'ended')
  while ((await Promise.race([ended, sleep(ALIVE_MS)])) !== 'ended') {
    writeLine({ t: Date.now(), status: 'idle' })
    const front = await readFront(session).catch(() => undefined)
    // The caller starts the program again, and then learns the new bounds.
    if (front && !sameFrame(front.display, display)) break
  }
  stream.close()
}
