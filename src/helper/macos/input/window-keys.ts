import type { MacSystem } from '../system/functions.ts'

/**
 * Returns a function that makes a window the one that gets its app's keys, while the app stays behind. It returns
 * whether the system has accepted that. Apple's pages don't describe the records: window managers use them.
 */
export const createGiveKeys = ({ functions: mac }: MacSystem) =>
  function giveKeys(pid: number, windowId: number): boolean {
    const process = Buffer.alloc(8)
    if (mac.GetProcessForPID(pid, process) !== 0) return false
    const record = Buffer.alloc(0xf8)
    record[0x04] = 0xf8
    record.fill(0xff, 0x20, 0x30)
    record[0x3a] = 0x10
    record.writeUInt32LE(windowId, 0x3c)
    return [1, 2].every((step) => {
      record[0x08] = step
      return mac.SLPSPostEventRecordTo(process, record) === 0
    })
  }
