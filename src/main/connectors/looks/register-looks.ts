import { z } from 'zod'
import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { LookResult } from '../../../shared/connectors/surfaces.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { findTool } from '../../desktop/toolchain/find-tool.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { handlePlainChannel } from '../../ipc/plain-channels.ts'
import type { CommandPolicy } from '../../safety/commands/policy.ts'
import type { LookTools } from './look-tools.ts'
import { runMcpLook } from './mcp-look.ts'
import { runServiceLook } from './service-look.ts'
import { type InventoryDeps, SurfaceInventoryCache } from './surface-inventory.ts'

const FIRST_BUILD_MS = 5000
const Service = z.string().max(40)

export interface LookDeps extends Pick<InventoryDeps, 'connections'> {
  messages: MessageEndpoint
  os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'childPath' | 'backgroundEnvironment'>
  commandPolicy: Pick<CommandPolicy, 'classifyCommand'>
}

function createLookTools({ os, toolchain, commandPolicy }: LookDeps): LookTools {
  return {
    async find(tool) {
      await toolchain.primeLoginPath()
      return findTool(tool, toolchain.childPath(), os.name)
    },
    async run(path, args, { cwd = os.homeFolder, ...options }) {
      const environment = toolchain.backgroundEnvironment()
      try {
        return await os.run(path, args, { ...options, cwd, environment, cleanEnvironment: true })
      } catch (error) {
        return { code: null, timedOut: (error as { code?: unknown }).code === 'ETIMEDOUT', stdout: '' }
      }
    },
    allows: (tool, args) =>
      commandPolicy.classifyCommand(tool, args, { workspace: os.homeFolder }).verdict === 'allow',
  }
}

function logged(way: string, startedAt: number, result: LookResult): LookResult {
  const outcome = result.ok
    ? `ok${result.commands ? ` commands=${result.commands.length}` : ''} chars=${result.text.length}`
    : `declined (${result.reason})`
  const ms = Math.round(performance.now() - startedAt)
  console.log(`[jarn-means] look ${result.service} via ${way} ${outcome} in ${ms}ms`)
  return result
}

const notAllowed = (request: unknown): LookResult => ({
  ...{ ok: false, reason: 'unknown-service' },
  service: String((request as { service?: unknown } | undefined)?.service ?? '').slice(0, 40),
})

/** Lets pages see and use the ways to outside services that need no connection of Jarn's. */
export function registerServiceLooks(deps: LookDeps): void {
  const { messages, os, connections } = deps
  const tools = createLookTools(deps)
  const inventory = new SurfaceInventoryCache({ home: os.homeFolder, tools, connections })
  unrefTimer(setTimeout(() => void inventory.peek(), FIRST_BUILD_MS))

  handlePlainChannel(
    messages,
    'jarn:surfaceInventory',
    { callers: TASK_PAGES, refusal: () => undefined },
    () => inventory.forAsk(),
  )
  handlePlainChannel(
    messages,
    'jarn:serviceLook',
    {
      ...{ callers: TASK_PAGES, refusal: notAllowed },
      args: [z.object({ service: Service, projects: z.array(z.string().max(200)).max(8).optional() })],
    },
    async (_event, request) => {
      const startedAt = performance.now()
      return logged('cli', startedAt, await runServiceLook({ inventory, tools }, request))
    },
  )
  handlePlainChannel(
    messages,
    'jarn:mcpLook',
    {
      ...{ callers: TASK_PAGES, refusal: notAllowed },
      args: [z.object({ service: Service, ask: z.string().max(2000) })],
    },
    async (_event, request) => {
      const startedAt = performance.now()
      return logged('mcp (claude-code)', startedAt, await runMcpLook({ inventory, tools }, request))
    },
  )
}
