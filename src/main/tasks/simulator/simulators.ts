import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { createAgentSource } from './agent/agent-source.ts'
import { type SimulatorAvailability, simulatorAvailability } from './availability.ts'
import { removeLeftDevices } from './device.ts'
import { createSimctl } from './simctl.ts'
import { createTaskSimulator } from './task-simulator.ts'

interface SimulatorsDeps {
  os: Pick<OperatingSystem, 'name' | 'run' | 'spawn'>
  tasksFolder: string
  /** Keeps the program that uses simulated iPhones. */
  agentFolder: string
  assertNotBlocked(path: string): void
}

/** Simulated iPhones for the tasks that try an iOS app. */
export function createSimulators({ os, tasksFolder, agentFolder, assertNotBlocked }: SimulatorsDeps) {
  const simctl = createSimctl(os)
  const agentSource = createAgentSource({ os, folder: agentFolder })
  return {
    create: createTaskSimulator({ os, simctl, agentSource, assertNotBlocked }),
    availability: (): Promise<SimulatorAvailability> =>
      simulatorAvailability(tasksFolder, { system: os.name, simctl }),
    /** For the start of the application. */
    removeLeft: () => removeLeftDevices(tasksFolder, simctl),
  }
}
