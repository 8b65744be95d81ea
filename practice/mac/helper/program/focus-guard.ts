/*
 * Watches which app comes forward and, while armed, raises the user's app again if another took
 * its place without cause. Orders from standard input set the shared state, and the Mac's events
 * are judged against it and reported as lines. An app has a cause if it was allowed or if the
 * person's input came just before; it then becomes the new `user`.
 */
import type { FocusGuardEvent, FocusGuardOrder } from '../../../../src/main/desktop/helper/stream-protocol.ts'
import { connectToMac } from './connect.ts'
import { endWithParent, nameProcess } from './lasting.ts'
import { readLines } from './lines.ts'
import { systemName } from './system.ts'

/** An app that comes forward this soon after a person's input was brought there by it. */
const INPUT_EXPLAINS_MS = 1000

interface App {
  name: string
  bundle: string
  pid: number
}

const tell = (line: FocusGuardEvent) => process.stdout.write(`${JSON.stringify(line)}\n`)

/** While it is armed, sends apps that come forward by themselves back behind the person's own. */
export async function run(args: string[]): Promise<void> {
  nameProcess('focus-guard')
  endWithParent(args)
  let user: App | undefined
  let excluded: number[] = []
  let tailMs = 0
  // Zero means not armed and infinity armed. Disarming sets a time instead, so guarding goes on
  // for `tailMs` more.
  let guardsUntil = 0
  let allowed = { until: 0, pid: 0 }
  let watching = false
  let lastInputAt = 0

  const mac = await connectToMac(
    {
      personActed({ kind, at }) {
        lastInputAt = at
        if (watching) tell({ event: 'input', kind, at })
      },
      appCameForward({ at, ...app }) {
        const { name, bundle, pid } = app
        if (watching) tell({ event: 'front', app: name, bundle, pid, at })
        if (Date.now() < guardsUntil && !excluded.includes(pid) && pid !== user?.pid) void judge(app)
      },
    },
    () => process.exit(1),
  )

  const ask = async (...args: string[]) => {
    const { reply } = await mac.call('runCommand', { id: 0, args, system: systemName })
    return reply as { ok?: boolean } & App
  }

  async function judge(app: App) {
    const { name, bundle, pid } = app
    // A pid of 0 allows whichever app comes forward before the time is up.
    const isAllowed = Date.now() < allowed.until && (!allowed.pid || allowed.pid === pid)
    // Input 400 ms ago explains the change; input 1000 ms ago no longer does.
    const why = isAllowed ? 'intended' : Date.now() - lastInputAt < INPUT_EXPLAINS_MS ? 'input' : undefined
    // With no known user app there is nothing to return to, so the first one is accepted.
    if (why || !user) {
      user = app
      tell({ event: 'accept', app: name, pid, why: why ?? 'first' })
      return
    }
    // Held fast because `user` may be replaced while the Mac raises the window, and the report
    // must name the app that was raised.
    const to = user
    const { ok: restored = false } = await ask('raisewindow', `--pid=${to.pid}`)
    tell({ event: 'refront', app: name, bundle, pid, restored, toApp: to.name, to: to.pid })
  }

  async function take(order: FocusGuardOrder) {
    if (order.op === 'arm') {
      excluded = order.exclude
      tailMs = order.tailMs
      guardsUntil = Number.POSITIVE_INFINITY
      const front = await ask('frontapp')
      // An excluded app in front does not become the user's; an earlier `user` is kept, and
      // without one the report has an empty name and pid 0.
      if (!excluded.includes(front.pid)) user = front
      tell({ event: 'armed', userApp: user?.name ?? '', userPid: user?.pid ?? 0 })
    } else if (order.op === 'disarm') guardsUntil = Date.now() + tailMs
    else if (order.op === 'allow') allowed = { until: Date.now() + order.ms, pid: order.pid ?? 0 }
    else if (order.op === 'watch') watching = order.on
  }

  mac.tell('watchMac')
  tell({ event: 'ready', tap: true })
  // One order at a time, so that `arm` has learned the front app before the next order is taken.
  for await (const order of readLines(process.stdin)) await take(order as unknown as FocusGuardOrder)
  process.exit(0)
}
