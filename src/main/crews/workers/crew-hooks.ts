/*
 * Wraps a worker's tools so that leases settle who may use a device or Jarn's own browser, and
 * checks calls against the crew's rules. Refusals from the rules, the browser and the simulator
 * take one path, which records the step, tells the crew and throws, so the refused tool does not
 * run. The tools must be wrapped before a terminal or device can be shown, since that step hands
 * over the list in which both are looked up.
 */
import type { CrewWorkerSpec } from '../../../shared/crews/plan.ts'
import type { CrewSurface } from '../../../shared/tasks/task.ts'
import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'
import type { CrewHooks, WorkerSurfaces } from '../../tasks/contract/crew-hooks.ts'
import type { TaskWorkspace } from '../../tasks/contract/project-copies.ts'
import type { WorkerTool, WorkerTools } from '../../tasks/contract/worker-tool.ts'
import type { CrewWorkerContext } from '../contract/worker-context.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import { createSurfaceShowing } from './surface-showing.ts'
import { createWorkerBrowser } from './worker-browser.ts'

const RESULT_ARTIFACTS = 40
const RESULT_SKIPPED = 10

interface HooksDeps extends Pick<CrewManagerDeps, 'leases' | 'rules' | 'createViews' | 'workspaces'> {
  workspace: TaskWorkspace
  artifactsRoot: string
  spec: CrewWorkerSpec
}

/** Holds one worker's task to the rules of its crew, and shares the screen, the terminals and the devices among them. */
export function createCrewHooks(context: CrewWorkerContext, deps: HooksDeps): CrewHooks {
  const { leases, rules, workspaces, workspace, artifactsRoot, spec } = deps
  const { link, taskId, holder, artifactDir, workspacePath, writer } = context
  const skipped: string[] = []
  const showing = createSurfaceShowing(context, deps.createViews)

  // A repeated step is listed once for the result, but its event goes out each time. Callers rely
  // on the throw to stop them.
  function refuse(step: string): never {
    if (!skipped.includes(step)) skipped.push(step)
    context.onEvent({ kind: 'skipped', step })
    throw new Error(step)
  }
  const browser = createWorkerBrowser(context, { ...deps, refuse })

  const terminalTool = (own: WorkerTool): WorkerTool => ({
    ...own,
    async run(input, call) {
      const output = await own.run(input, call)
      // Only a start that answers with a JSON object holding a string id counts as a new terminal.
      // For task t, {"id":"1"} leads to the lease terminal:t:1; other output is passed on as it
      // is.
      const id = input.action === 'start' && typeof output === 'string' && asObject(parseJson(output))?.id
      if (typeof id !== 'string') return output
      leases.acquire(`terminal:${taskId}:${id}`, holder)
      showing.terminalStarted(id)
      return output
    },
  })

  // The device whose lease this worker holds, or empty when it holds none.
  let leasedDevice = ''
  /** Another worker can have one as soon as this one's has stopped. */
  function releaseStoppedDevice(): void {
    if (!leasedDevice || showing.runningDevice() === leasedDevice) return
    leases.release(`simulator:${leasedDevice}`, holder)
    leasedDevice = ''
  }

  const simulatorTool = (own: WorkerTool): WorkerTool => ({
    ...own,
    async run(input, call) {
      // The device gets its id only while it starts.
      const pending = `simulator:pending:${taskId}`
      // The claim comes before the run, so a device held by another worker stops the call before
      // anything starts.
      const lease = leases.acquire(pending, holder)
      if (!lease.ok) refuse(lease.line)
      try {
        const output = await own.run(input, call)
        // Gives nothing while the running device is the one already shown, so later calls leave
        // its lease alone.
        const device = showing.newDevice()
        if (device) {
          leases.acquire(`simulator:${device}`, holder)
          leasedDevice = device
          showing.deviceStarted(device)
        }
        return output
      } finally {
        // Runs after a failure too, or the pending claim would stay behind. After a successful
        // start the device has its own lease by now, so there is no gap between the two.
        leases.release(pending, holder)
      }
    },
  })

  return {
    link,
    workspace,
    artifactsRoot,
    ownWords: `${spec.goal}\n${spec.doneWhen}`,

    // The browser mode is read anew on each call, so a fallback shows in the next turn.
    turn: () => ({
      role: 'worker',
      crewId: link.crewId,
      workerId: link.workerId,
      workerRole: link.role,
      surfaces: link.surfaces,
      ...(link.surfaces.includes('browser') && { browserMode: browser.mode() }),
    }),

    // A refusal throws before the action is noted, so the watch hears only of calls that the rules
    // let through.
    gate(tool: string, input: JsonObject) {
      const place = { writer, artifactDir, workspacePath, browserMode: browser.mode() }
      const refusal = rules.crewToolRefusal(tool, input, link, place)
      if (refusal) refuse(refusal)
      const { action } = input
      context.watch?.noteAction({
        workerId: link.workerId,
        tool,
        ...(typeof action === 'string' && { action }),
      })
    },

    artifactPath: (path, mode) => rules.artifactTarget(path, artifactsRoot, link.workerId, mode),

    ownTools(tools: WorkerTools, surfaces: WorkerSurfaces): WorkerTools {
      showing.follow(surfaces)
      // The three surface tools are taken out first and put back only if the worker has that
      // surface. A tool left among the others would reach the worker without its lease.
      const { terminal, simulator, browser: own, ...others } = tools
      const has = (surface: CrewSurface) => link.surfaces.includes(surface)
      return {
        ...others,
        ...(terminal && has('terminal') && { terminal: terminalTool(terminal) }),
        ...(simulator && has('simulator') && { simulator: simulatorTool(simulator) }),
        ...(own && has('browser') && { browser: browser.tool(own) }),
      }
    },

    browser: browser.place,

    // Lists at most 40 artifacts and 10 skipped steps, and leaves out either list when it is
    // empty.
    resultData() {
      const artifacts = workspaces.listArtifacts(artifactDir).slice(0, RESULT_ARTIFACTS)
      return {
        crewId: link.crewId,
        workerId: link.workerId,
        label: link.label,
        ...(artifacts.length > 0 && { artifacts }),
        ...(skipped.length > 0 && { skipped: skipped.slice(0, RESULT_SKIPPED) }),
      }
    },

    surfacesChanged: releaseStoppedDevice,
    hideViews: showing.hide,
    showViews: () => void showing.show(),
    end() {
      showing.end()
      leases.releaseTask(taskId)
    },
  }
}
