/*
 * Connects the looks to the rest of the main process. One set of tools and one inventory are made
 * here and shared by the page channel and the two returned functions, so a list built for one of
 * them serves the others. Each returned function notes its start time, runs its look and passes
 * the result through the logger, which hands it back unchanged.
 */
import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { LookResult } from '../../../shared/connectors/surfaces.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { findTool } from '../../desktop/toolchain/find-tool.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { handlePlainChannel } from '../../ipc/plain-channels.ts'
import type { CommandPolicy } from '../../safety/commands/policy.ts'
import type { ServiceLooks } from '../asks/run/look-answer.ts'
import type { LookTools } from './look-tools.ts'
import { runMcpLook } from './mcp-look.ts'
import { runServiceLook } from './service-look.ts'
import { type InventoryDeps, SurfaceInventoryCache } from './surface-inventory.ts'

const FIRST_BUILD_MS = 5000

export interface LookDeps extends Pick<InventoryDeps, 'connections'> {
  messages: MessageEndpoint
  os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'childPath' | 'backgroundEnvironment'>
  commandPolicy: Pick<CommandPolicy, 'classifyCommand'>
}

function createLookTools({ os, toolchain, commandPolicy }: LookDeps): LookTools {
  return {
    async find(tool) {
      // Has to finish before childPath is read, so that the search goes by the path of the user's
      // terminal.
      await toolchain.primeLoginPath()
      return findTool(tool, toolchain.childPath(), os.name)
    },
    async run(path, args, { cwd = os.homeFolder, ...options }) {
      const environment = toolchain.backgroundEnvironment()
      try {
        return await os.run(path, args, { ...options, cwd, environment, cleanEnvironment: true })
      } catch (error) {
        // Turns an error into a result, since callers rely on run never rejecting. They compare
        // the code with 0, so null counts as a failure, and only ETIMEDOUT is reported as a
        // timeout.
        return { code: null, timedOut: (error as { code?: unknown }).code === 'ETIMEDOUT', stdout: '' }
      }
    },
    // Judged with the home folder as the workspace, which is also where run starts a tool by
    // default. A command that would need a question counts as not allowed.
    allows: (tool, args) =>
      commandPolicy.classifyCommand(tool, args, { workspace: os.homeFolder }).verdict === 'allow',
  }
}

/**
 * Logs counts, the time taken and the reason of a refusal, but neither the question nor the text
 * that was read.
 */
function logged(way: string, startedAt: number, result: LookResult): LookResult {
  const outcome = result.ok
    ? `ok${result.commands ? ` commands=${result.commands.length}` : ''} chars=${result.text.length}`
    : `declined (${result.reason})`
  const ms = Math.round(performance.now() - startedAt)
  console.log(`[jarn-means] look ${result.service} via ${way} ${outcome} in ${ms}ms`)
  return result
}

/** Finds the ways to outside services that need no connection of Jarn's, and returns the functions that read through them. */
export function registerServiceLooks(deps: LookDeps): ServiceLooks {
  const { messages, os, connections } = deps
  const tools = createLookTools(deps)
  const inventory = new SurfaceInventoryCache({ home: os.homeFolder, tools, connections })
  // Called for its effect, not its result: peek sets off the first build in the background, so
  // that a later question can find the list ready.
  unrefTimer(setTimeout(() => void inventory.peek(), FIRST_BUILD_MS))

  handlePlainChannel(
    messages,
    'jarn:surfaceInventory',
    { callers: TASK_PAGES, refusal: () => undefined },
    () => inventory.forAsk(),
  )
  return {
    async commandLine(service) {
      const startedAt = performance.now()
      return logged('cli', startedAt, await runServiceLook({ inventory, tools }, { service }))
    },
    async claudeCode(service, ask) {
      const startedAt = performance.now()
      return logged('mcp (claude-code)', startedAt, await runMcpLook({ inventory, tools }, { service, ask }))
    },
  }
}
