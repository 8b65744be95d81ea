import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { agentFolder, tasksFolder } from '../work-folder.ts'
import { createAgentSource } from './agent/agent-source.ts'
import { type SimulatorAvailability, simulatorAvailability } from './availability.ts'
import { removeLeftDevices } from './device.ts'
import { createSimctl } from './simctl.ts'
import { createTaskSimulator } from './task-simulator.ts'

interface SimulatorsDeps {
  os: Pick<OperatingSystem, 'name' | 'run' | 'spawn'>
  userData: string
  assertNotBlocked(path: string): void
}

/** Simulated iPhones for the tasks that try an iOS app. */
export function createSimulators({ os, userData, assertNotBlocked }: SimulatorsDeps) {
  const simctl = createSimctl(os)
  const tasks = tasksFolder(userData)
  const agentSource = createAgentSource({ os, folder: agentFolder(userData) })
  return {
    create: createTaskSimulator({ os, simctl, agentSource, assertNotBlocked }),
    availability: (): Promise<SimulatorAvailability> =>
      simulatorAvailability(tasks, { system: os.name, simctl }),
    /** For the start of the application. */
    removeLeft: () => removeLeftDevices(tasks, simctl),
  }
}
