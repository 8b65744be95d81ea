import type { FocusGuardEvent, FocusGuardOrder } from '../../../shared/desktop/helper/streams.ts'
import type { DesktopEvents } from '../back.ts'
import { Refusal } from '../commands/command.ts'
import { readLines, writeLine } from '../json-lines.ts'
import { ask, type Session } from '../session.ts'

/** An app that comes forward this soon after a person's input is attributed to that input. */
const INPUT_EXPLAINS_MS = 1000

const say = (event: FocusGuardEvent) => writeLine(event)

/** While it is armed, sends apps that come forward by themselves back behind the person's own. */
export async function focusGuard(session: Session): Promise<void> {
  const { desktopWatch } = session
  if (!desktopWatch) throw new Refusal('unknown-command')
  let user: { name: string; pid: number } | undefined
  let excluded: number[] = []
  let tailMs = 0
  let guardsUntil = 0
  let allowed = { until: 0, pid: 0 }
  let watching = false
  let tap = false
  let lastInputAt = 0

  const events: DesktopEvents = {
    personActed({ kind, at }) {
      lastInputAt = at
      if (watching && tap) say({ event: 'input', kind, at })
    },
    appCameForward(app) {
      const { name, bundle, pid, at } = app
      if (watching) say({ event: 'front', app: name, bundle, pid, at })
      if (excluded.includes(pid)) return
      // While nothing is guarded, only the person brings apps forward.
      if (Date.now() >= guardsUntil) user = app
      else if (pid !== user?.pid) void judge(app)
    },
  }

  async function judge(app: Parameters<DesktopEvents['appCameForward']>[0]) {
    const { name, bundle, pid, at } = app
    const isAllowed = Date.now() < allowed.until && (!allowed.pid || allowed.pid === pid)
    const inputAt = desktopWatch?.lastInputAt?.() ?? lastInputAt
    const why = isAllowed ? 'intended' : at - inputAt < INPUT_EXPLAINS_MS ? 'input' : undefined
    if (why || !user) {
      user = app
      say({ event: 'accept', app: name, pid, why: why ?? 'first' })
      return
    }
    const to = user
    const restored = await ask(session, 'raisewindow', `--pid=${to.pid}`).then(
      () => true,
      () => false,
    )
    say({ event: 'refront', app: name, bundle, pid, restored, toApp: to.name, to: to.pid })
  }

  const setPace = () => desktopWatch?.setPace?.(watching || Date.now() < guardsUntil ? 'closely' : 'rarely')

  async function take(order: FocusGuardOrder) {
    if (order.op === 'arm') {
      excluded = order.exclude
      tailMs = order.tailMs
      const front = await ask(session, 'frontapp')
      user = [front, user].find((app) => app && !excluded.includes(app.pid))
      guardsUntil = Number.POSITIVE_INFINITY
      say({ event: 'armed', userApp: user?.name ?? '', userPid: user?.pid ?? 0 })
    } else if (order.op === 'disarm') {
      guardsUntil = Date.now() + tailMs
      setTimeout(setPace, tailMs + 1)
    } else if (order.op === 'allow') allowed = { until: Date.now() + order.ms, pid: order.pid ?? 0 }
    else if (order.op === 'watch') watching = order.on
    setPace()
  }

  tap = await desktopWatch.start(events)
  say({ event: 'ready', tap })
  for await (const order of readLines(process.stdin)) await take(order as unknown as FocusGuardOrder)
}
