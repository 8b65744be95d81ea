/*
 * Builds the snapshot of this computer that procedures are judged against. It asks git and node
 * for their version and joins the answers with facts that the caller passes in. The snapshot holds
 * for the moment in checkedAt, so a later decision needs a new one.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import type { SkillRuntime } from './capability.ts'

const PROBE = { timeoutMs: 1000, maxBytes: 4096, cleanEnvironment: true }

/** What only the running application knows. */
export interface SkillRuntimeFacts {
  authenticated: boolean
  online: boolean
  desktopAvailable: boolean
  connections: Record<string, 'connected' | 'missing'>
  permissions: string[]
  desktopControlAvailable: boolean
  foregroundBrowserAvailable: boolean
}

interface InspectDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'backgroundEnvironment' | 'findCli'>
}

/** Returns the function that finds out what procedures can use on this computer now. */
export const createRuntimeInspector = ({ os, toolchain }: InspectDeps) =>
  async function inspectSkillRuntime(facts: SkillRuntimeFacts): Promise<SkillRuntime> {
    // Must finish first, since the environment and the program lookups below depend on the login
    // path.
    await toolchain.primeLoginPath()
    const environment = toolchain.backgroundEnvironment()
    // A program that is not found, fails to run or exits with another code than 0 yields an empty
    // list, so one failure does not reject the whole inspection.
    const answers = async (name: string): Promise<string[]> => {
      const program = toolchain.findCli(name)
      const result =
        program && (await os.run(program, ['--version'], { ...PROBE, environment }).catch(() => null))
      return result && result.code === 0 ? [name] : []
    }
    const found = await Promise.all(['git', 'node'].map(answers))
    // Jarn is written after the spread, so the sign-in state wins over a Jarn entry in the passed
    // connections.
    return {
      platform: os.name,
      arch: process.arch,
      tools: [
        'background-worker',
        ...found.flat(),
        ...(facts.desktopControlAvailable ? ['desktop-control'] : []),
        ...(facts.foregroundBrowserAvailable ? ['foreground-browser'] : []),
      ],
      connections: { ...facts.connections, Jarn: facts.authenticated ? 'connected' : 'missing' },
      permissions: facts.permissions,
      desktopAvailable: facts.desktopAvailable,
      online: facts.online,
      checkedAt: Date.now(),
    }
  }
