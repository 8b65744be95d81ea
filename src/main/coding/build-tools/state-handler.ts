/*
 * Answers a page's ask with a fact about the developer tools, or with "none" when the ask doesn't
 * concern them or there is nothing to say. An ask qualifies when the request marks it as code work
 * or when it names a developer tool. Both kinds draw on one gather that is held for ten seconds,
 * so a warm request can start it before the real ask comes. The wait for the gather is bounded,
 * and the fact is built from what the snapshot holds by then.
 */
import {
  DEV_TOOL_APP_RE,
  type DevToolsRequest,
  type DevToolsStateReply,
} from '../../../shared/coding/dev-tools.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { askNamedApp } from '../../desktop/apps/named-app.ts'
import { countsOf, devToolsFact } from './fact.ts'
import { type DevToolsGather, type DevToolsSnapshot, startDevToolsGather } from './gather.ts'

const CACHE_MS = 10_000
/** The user waits for the answer. */
const DEV_TOOLS_ANSWER_BUDGET_MS = 2500
const RECENT_BUILD_MS = 30 * 60_000

interface DevToolsStateDeps {
  gather: Parameters<typeof startDevToolsGather>[0]
  platform: string
  installed(): Promise<readonly string[]>
  running(): Promise<readonly string[]>
  budgetMs?: number
}

/** Whether developer tools are at work, so that they bear on an ask about code that names none of them. */
function devToolsLive({ devices, buildTools, buildLog, servers }: DevToolsSnapshot, now: number): boolean {
  // A build that ended 29 minutes ago still counts as recent; at exactly 30 minutes it no longer
  // does.
  const isBuildRecent = buildLog ? now - buildLog.endedAt < RECENT_BUILD_MS : false
  return isBuildRecent || [devices, buildTools, servers].some((rows) => rows && rows.length > 0)
}

/** Returns the handler of a page's request for what the developer tools do, for an ask that concerns them. */
export function devToolsStateHandler(deps: DevToolsStateDeps) {
  const { gather, platform, installed, running, budgetMs = DEV_TOOLS_ANSWER_BUDGET_MS } = deps
  const now = gather.now ?? Date.now
  const home = gather.os.homeFolder
  let held: (DevToolsGather & { at: number }) | undefined

  async function namedDevTool(ask: string): Promise<string> {
    // A list that can't be read counts as empty, so the other one can still name the app.
    const lists = await Promise.all([running, installed].map((read) => read().catch(() => [])))
    const app = askNamedApp(ask, lists.flat())
    return DEV_TOOL_APP_RE.test(app) ? app : ''
  }

  function start(): DevToolsGather {
    const at = now()
    const started = { ...startDevToolsGather(gather), at }
    // Held before the gather is done, so that an ask in the meantime joins it. Its age counts from
    // the start.
    held = started
    void started.done.then(() => {
      const { simulators, apps, buildLogs, buildTools, logLines, servers } = countsOf(started.snapshot)
      console.log(
        `[jarn-devtools] gathered in ${now() - at}ms: ${simulators} simulator(s), ${apps} app(s), ${buildLogs} build log(s), ${buildTools} build tool(s), ${logLines} log line(s), ${servers} server(s)`,
      )
    })
    return started
  }

  return async (ask: string, { code, warm }: DevToolsRequest = {}): Promise<DevToolsStateReply> => {
    if (platform !== 'darwin' || !ask.trim()) return { kind: 'none' }
    const app = code ? '' : await namedDevTool(ask)
    if (!code && !app) return { kind: 'none' }
    const { snapshot, done } = held && now() - held.at < CACHE_MS ? held : start()
    // Warming only needs the gather to have started, so it returns without waiting.
    if (warm) return { kind: 'none' }
    await settledWithin(done, budgetMs, undefined)
    const { fact, counts } = devToolsFact(snapshot, now(), home)
    // An ask that names a tool gets whatever fact there is. Code work that names none also needs
    // tools that are live.
    const isQuiet = !fact || (!app && !devToolsLive(snapshot, now()))
    const { simulators, buildLogs, buildTools, logLines, servers, missed } = counts
    console.log(
      `[jarn-devtools] answer ${app ? `names ${app}` : 'is code work'}: ${isQuiet ? 'nothing to say' : `${fact.length} chars`} (${simulators} simulator(s), ${buildLogs} build log(s), ${buildTools} build tool(s), ${logLines} log line(s), ${servers} server(s), ${missed} not in time)`,
    )
    return isQuiet ? { kind: 'none' } : { kind: 'state', fact, counts }
  }
}
