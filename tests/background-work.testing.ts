import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { installCodingAgent } from '../practice/coding-agent/install.ts'
import { controlJarn, retry } from '../practice/jarn-controls.ts'
import type { QueuedReply } from '../practice/model/replies.ts'
import type { SeenRequest } from '../practice/model/server.ts'
import { createRepository } from '../src/main/desktop/toolchain/git/git.testing.ts'
import type { AgentSession } from '../src/shared/coding/live-work.ts'
import type { AddServerResult } from '../src/shared/connectors/requests.ts'
import type { CrewStartResult } from '../src/shared/crews/controls.ts'
import { type CrewRun, isCrewActive } from '../src/shared/crews/crew.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { CREW_LIMITS } from '../src/shared/tasks/concurrency.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { answerWith } from './asks.testing.ts'
import type { BenchWorld } from './bench-world.testing.ts'
import type { DayAsks } from './day-asks.testing.ts'

/** The tasks, and the workers of the crew. */
const WORKERS = CREW_LIMITS.backgroundRunning + CREW_LIMITS.workers
/** Ends the work of the coding agents when it appears in their folder. */
const LAST_FILE = 'enough.txt'

/** What a turn of a worker's model takes. */
const TURN_MS = 2500
/** No worker may reach its spending limit, however long the work takes. */
const FREE = { inputTokens: 0, outputTokens: 0 }
/** Works for a second, and prints what a build prints. */
const BUILD = `let step = 0
const timer = setInterval(() => {
  console.log('Compiled part', ++step, 'of 20: 0 errors, 0 warnings, 12 files')
  if (step === 20) clearInterval(timer)
}, 50)
`

export type Workers = ReturnType<typeof createWorkers>

/** Plays the model of all workers: each turn is a tool call, until the work is told to end. */
export function createWorkers() {
  /** The connected services, which the tasks call in turn. */
  const services: string[] = []
  let turns = 0
  let waiting = 0
  let isOver = false
  let resumed: Promise<unknown> = Promise.resolve()

  function nextCall({ body, text }: SeenRequest) {
    const service = services[turns % services.length]
    const calls = [
      { name: 'run_command', input: { command: 'node', args: ['build.js'] } },
      { name: 'read_file', input: { path: 'build.js' } },
      { name: 'search', input: { pattern: 'Compiled', fixed: true } },
      // A crew's workers can't use the services.
      ...(text.includes('@crew/')
        ? []
        : [{ name: 'call_tool', input: { name: `${service}_get_sum`, input: { a: turns, b: 1 } } }]),
    ]
    turns++
    return calls[(body.messages.length >> 1) % calls.length]!
  }

  return {
    services,
    async replyTo(request: SeenRequest): Promise<QueuedReply | undefined> {
      if (request.kind !== 'worker') return undefined
      await sleep(TURN_MS)
      waiting++
      await resumed
      waiting--
      return { ...FREE, ...(isOver ? { text: 'All parts compile.' } : { calls: [nextCall(request)] }) }
    },
    /** Calls the function while every worker waits for its model, so that each time the same work is under way. */
    async whileWaiting<Result>(act: () => Promise<Result>): Promise<Result> {
      const { promise, resolve } = Promise.withResolvers<void>()
      resumed = promise
      try {
        await retry(async () => {
          if (waiting < WORKERS) throw new Error(`Only ${waiting} workers wait for their model.`)
        })
        return await act()
      } finally {
        resolve()
      }
    },
    begin() {
      isOver = false
      services.length = 0
    },
    end() {
      isOver = true
    },
  }
}

/**
 * Starts as many tasks as may run at once, a crew and three coding agents, and connects these services. `round` names
 * the folder of the projects.
 */
export async function startBackgroundWork(
  { person, model, home }: BenchWorld,
  workers: Workers,
  endpoints: readonly string[],
  say: DayAsks['say'],
  round: string,
) {
  workers.begin()
  const jarn = controlJarn(() => person)
  const inIsland = <Result>(call: string, ...input: unknown[]) =>
    jarn.run<Result>('island.html', `${call}(${input.map((each) => JSON.stringify(each)).join(', ')})`)
  const projectIn = (name: string) =>
    createRepository(home, `code/${round}/${name}`, { 'build.js': BUILD }).root

  for (const [index, url] of endpoints.entries()) {
    const request = { url, name: `Service ${String.fromCharCode(97 + index)}` }
    const added = await inIsland<AddServerResult>('jarnConnectors.addServer', request)
    if (!added.ok) throw new Error(added.error)
    workers.services.push(added.service)
  }

  installCodingAgent(home)
  const agentFolders = ['blog', 'forum', 'wiki'].map(projectIn)
  const steps = agentFolders.map((cwd, index) => {
    const input = JSON.stringify({ agent: 'claude-code', cwd })
    const text = `Build until ${LAST_FILE}`
    return wireStep({ id: `agent-${index}`, tool: 'session', action: 'start', effect: 'change', text, input })
  })
  const interpretation = emptyInterpretation('do', 'result')
  model.queue({ json: wirePlan({ interpretation, steps, next: 'continue' }) }, answerWith('They build.'))
  await say('Have Claude Code build the blog, the forum and the wiki')

  for (let part = 0; part < CREW_LIMITS.backgroundRunning; part++) {
    const task = { kind: 'agent-task', projectPath: projectIn(`part-${part}`), goal: `Build part ${part}` }
    await inIsland('jarnIsland.startBackgroundTask', task)
  }

  const planned = Array.from({ length: CREW_LIMITS.workers }, (_, index) => ({
    id: `worker-${index}`,
    label: `Worker ${index}`,
    role: 'other',
    surfaces: [],
    goal: `Build module ${index}`,
    doneWhen: 'It compiles.',
  }))
  model.queue({ kind: 'crew_plan', calls: [{ name: 'crew_plan', input: { workers: planned } }] })
  const crew = { projectPath: projectIn('shop'), goal: 'Build it all', source: 'phrase' }
  const started = await inIsland<CrewStartResult>('jarnIsland.crewStart', crew)
  if (!started.ok) throw new Error(started.line)

  const sessions = () => inIsland<AgentSession[]>('jarnIsland.getAgentSessions')
  /** How many tasks, workers of the crew and coding agents work. */
  async function working(): Promise<number> {
    const tasks = await inIsland<BackgroundTask[]>('jarnIsland.getBackgroundTasks')
    const agents = await sessions()
    return (
      tasks.filter(({ status }) => status === 'running').length +
      agents.filter(({ state }) => state === 'working').length
    )
  }
  const untilWorking = (count: number) =>
    retry(async () => {
      const now = await working()
      if (now !== count) throw new Error(`${now} tasks and agents work, not ${count}.`)
    })

  const all = WORKERS + agentFolders.length
  await untilWorking(all)
  return {
    stopped: async () => all - (await working()),
    /** Lets everything end as done, and disconnects the services. */
    async end() {
      workers.end()
      for (const folder of agentFolders) writeFileSync(join(folder, LAST_FILE), '')
      await untilWorking(0)
      await retry(async () => {
        const crews = await inIsland<CrewRun[]>('jarnIsland.crewList')
        if (crews.some(isCrewActive)) throw new Error('The crew has not ended.')
      })
      for (const { pid } of await sessions()) if (pid) process.kill(pid)
      for (const service of workers.services) await inIsland('jarnConnectors.removeServer', service)
    },
  }
}
