/*
 * Gives a task one simulator tool, and gives the application the controls and the cleanup for it;
 * all of them share one device. A tool call first gets the device running, which can end in a
 * question to the user about the download of the agent. The action then goes through simctl for
 * installing and launching, or through the agent for reading the screen, touching and typing. A
 * control from a page does not start a device: it uses the agent that already runs and answers
 * with a fresh picture.
 */
import { existsSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { TaskPreview } from '../../../shared/tasks/controls.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { CommandPolicyHold, commandKey } from '../../safety/commands/approval.ts'
import type { CreateRuntimeResources, RuntimeResource } from '../contract/runtime-resource.ts'
import type { ToolCall, ToolOutput } from '../contract/worker-tool.ts'
import { createProjectPaths } from '../worker/tools/project-paths.ts'
import type { RunningAgent } from './agent/run-agent.ts'
import { createTaskDevice, type DeviceDeps } from './device.ts'
import { screenshotForModel } from './model-picture.ts'

const SOURCE_CHARS = 24_000
const TEXT_MAX = 4000
const COORDINATE_MAX = 4000
/**
 * Anchored at both ends, so one character outside the set refuses the whole id: `com.example.shop`
 * passes, `com.example.shop; reboot` does not.
 */
const BUNDLE_ID_RE = /^[\w.-]+$/
/**
 * Claims no more than the delivery, because the agent's reply does not show how the app reacted.
 */
const DELIVERED = 'Input delivered to task simulator. Inspect or screenshot to verify.'
const DOWNLOAD_REASON =
  'first downloads WebDriverAgent (0.6 MB from registry.npmjs.org), with which Jarn uses a simulated iPhone'
const NO_BUNDLE = 'Install an .app bundle, such as "build/Shop.app" or "@crew/<worker>/<name>.app".'

interface TaskSimulatorDeps extends DeviceDeps {
  assertNotBlocked(path: string): void
}

/**
 * Both ends of the range are valid: 0 and 4000 pass, -1 and 4001 throw. NaN throws too, since its
 * comparisons are false.
 */
function pointOf(x: unknown, y: unknown): { x: number; y: number } {
  const isCoordinate = (value: unknown): value is number =>
    typeof value === 'number' && value >= 0 && value <= COORDINATE_MAX
  if (!isCoordinate(x) || !isCoordinate(y)) throw new Error('Invalid simulator coordinates.')
  return { x, y }
}

/** Returns the function that lets one task use a simulated iPhone of its own, out of the user's sight. */
export function createTaskSimulator(deps: TaskSimulatorDeps) {
  const { os, simctl, assertNotBlocked } = deps

  return (setting: Parameters<CreateRuntimeResources>[0]): RuntimeResource => {
    const { root, sourcePath, folder, crew, onChange } = setting
    const device = createTaskDevice(deps, folder, onChange)
    const paths = createProjectPaths({ root, sourcePath, assertNotBlocked, ...(crew && { crew }) })

    // A device that was removed can still be listed, as stopped, because the last id is kept.
    const list: RuntimeResource['list'] = () => {
      const { id, isRunning } = device.current() ?? {}
      return id
        ? [{ id, kind: 'simulator', title: 'Task iOS simulator', status: isRunning ? 'running' : 'stopped' }]
        : []
    }

    async function screenshot(agent: RunningAgent): Promise<ToolOutput> {
      const png = await agent.screenshot()
      const artifact = join(folder, `simulator-${Date.now()}.png`)
      // The agent sends base64 text, which is decoded here. The mode keeps the picture from other
      // accounts on the computer.
      await writeFile(artifact, png, { encoding: 'base64', mode: 0o600 })
      // Must follow the write, since the conversion of a large picture reads the file from the
      // disk.
      const image = await screenshotForModel(os, artifact, png)
      const note = 'The screenshot is too large to show; it is saved at artifact.'
      const facts = {
        artifact,
        udid: device.current()!.id,
        ...(await agent.frame()),
        ...(!image && { note }),
      }
      // The facts go out even without an image, so the model still learns where the file is.
      return [{ type: 'text', text: JSON.stringify(facts) }, ...(image ? [image] : [])]
    }

    // Checks the place first, then the ending, then the existence, so the error names the first
    // rule that the path breaks.
    async function appIn(value: unknown): Promise<string> {
      const { absolute } = await paths.pathFor(value)
      if (!absolute.endsWith('.app')) throw new Error(NO_BUNDLE)
      if (!existsSync(absolute)) throw new Error(`${value} does not exist yet.`)
      return absolute
    }

    // Expects a running device, which `run` below ensures; the assertion on `current()` rests on
    // that.
    async function act(agent: RunningAgent, input: JsonObject): Promise<ToolOutput> {
      const { action, path, bundleId, text, x, y, toX, toY } = input
      const { id } = device.current()!
      switch (action) {
        case 'start':
          return JSON.stringify(list()[0])
        case 'inspect':
          // Cuts a long tree at a fixed length, so the result can end in the middle of an element.
          return (await agent.source()).slice(0, SOURCE_CHARS)
        case 'screenshot':
          return screenshot(agent)
        case 'install':
          // The path is resolved before simctl is called, so a refused path installs nothing.
          await simctl.install(id, await appIn(path))
          return 'App installed on task simulator.'
        case 'launch':
          if (typeof bundleId !== 'string' || !BUNDLE_ID_RE.test(bundleId))
            throw new Error('Supply an app bundle identifier.')
          return simctl.launch(id, bundleId)
        case 'type':
          // The length counts UTF-16 units, so an emoji such as 🍇 counts as two.
          if (typeof text !== 'string' || text.length > TEXT_MAX) throw new Error('Invalid text.')
          await agent.type(text)
          return DELIVERED
        case 'tap':
          await agent.tap(pointOf(x, y))
          return DELIVERED
        case 'swipe':
          await agent.swipe(pointOf(x, y), pointOf(toX, toY))
          return DELIVERED
        default:
          throw new Error('Unsupported simulator action.')
      }
    }

    /** The user agrees once to the download of the agent. It then serves all tasks. */
    function allowDownload({ approvals }: ToolCall): void {
      // The key is the same whichever action caused the start, so one approval covers them all.
      const key = commandKey('simulator', ['start'])
      if (approvals.allows(key)) return
      // Ends the call instead of waiting for the answer. The call has to be made again after the
      // approval.
      throw new CommandPolicyHold(
        { verdict: 'ask', reason: DOWNLOAD_REASON, command: 'simulator start' },
        key,
      )
    }

    async function preview(): Promise<TaskPreview & { x: number; y: number }> {
      const agent = device.agent()
      if (!agent) throw new Error('Task simulator is not running.')
      const [png, frame] = [await agent.screenshot(), await agent.frame()]
      // `kind` comes after the spread, so nothing in the frame can replace it.
      return { image: `data:image/png;base64,${png}`, ...frame, kind: 'simulator' }
    }

    return {
      tools: {
        simulator: {
          isReadOnly: ({ action }) => action === 'inspect' || action === 'screenshot',
          async run(input, call) {
            // Handled before `device.running`, which would otherwise start a device just to stop
            // it.
            if (input.action === 'stop') {
              await device.close()
              return 'Task simulator stopped.'
            }
            // The question is passed as a function, so it is asked only when the device code finds
            // the agent absent.
            return act(await device.running(() => allowDownload(call)), input)
          },
        },
      },
      list,
      // The id is ignored, because a task has at most one simulator.
      async control(action, _id, input) {
        if (action === 'stop-resource') {
          await device.close()
          return {}
        }
        const { x, y } = input as JsonObject
        // Without a running agent the chain ends before the coordinates are checked, and `preview`
        // then throws. Other actions skip the tap and just get a new picture.
        if (action === 'simulator-input') await device.agent()?.tap(pointOf(x, y))
        return preview()
      },
      suspend: device.remove,
      close: device.close,
      closeNow: device.closeNow,
    }
  }
}
