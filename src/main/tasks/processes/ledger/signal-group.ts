import { errorCode } from '../../../storage/disk-full.ts'

/** Returns false when the signal reached nothing although the group exists. */
export function signalGroup(group: number, signal: NodeJS.Signals): boolean {
  try {
    process.kill(-group, signal)
    return true
  } catch (error) {
    if (errorCode(error) === 'ESRCH') return true
  }
  try {
    return process.kill(group, signal)
  } catch {
    return false
  }
}

export function isGroupAlive(group: number): boolean {
  try {
    return process.kill(-group, 0)
  } catch {
    return false
  }
}
