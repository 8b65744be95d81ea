import { execFile } from 'node:child_process'
import { homedir } from 'node:os'
import { promisify } from 'node:util'
import { declareFunctions } from '../../program/foreign-functions.ts'
import type { SourcesMac } from './sources-mac.ts'

const MAX_OUTPUT_BYTES = 4 * 1024 * 1024

interface AppleEvents {
  AECreateDesc(type: number, data: Buffer, size: number, result: Buffer): number
  AEDeterminePermissionToAutomateTarget(
    target: Buffer,
    eventClass: number,
    event: number,
    asks: boolean,
  ): number
  AEDisposeDesc(descriptor: Buffer): number
}

const declareAppleEvents = () =>
  declareFunctions<AppleEvents>({
    '/System/Library/Frameworks/CoreServices.framework/CoreServices': {
      AECreateDesc: ['int16_t', 'uint32_t', 'void *', 'int64_t', 'void *'],
      AEDeterminePermissionToAutomateTarget: ['int32_t', 'void *', 'uint32_t', 'uint32_t', 'bool'],
      AEDisposeDesc: ['int16_t', 'void *'],
    },
  })

/** The codes "bund" and "****": an app by its bundle id, and any event. */
const [BUNDLE_ID, ANY] = [0x62756e64, 0x2a2a2a2a]
/** A type of four bytes, and a pointer right behind it. */
const DESCRIPTOR_BYTES = 12

/** This Mac, as the user's own sources are read on it. */
export function createSourcesMac(): SourcesMac {
  const events = declareAppleEvents()
  return {
    home: homedir(),
    async runTool(tool, args, timeout) {
      try {
        const options = { timeout, maxBuffer: MAX_OUTPUT_BYTES, killSignal: 'SIGKILL' } as const
        return (await promisify(execFile)(tool, args, options)).stdout
      } catch (cause) {
        const { killed, stderr } = cause as { killed?: boolean; stderr?: string }
        throw new Error(killed ? 'timed out' : stderr, { cause })
      }
    },
    mayControl(bundleId, asks) {
      const name = Buffer.from(bundleId)
      const target = Buffer.alloc(DESCRIPTOR_BYTES)
      const error = events.AECreateDesc(BUNDLE_ID, name, name.length, target)
      if (error) return error
      try {
        // It holds up this process until the user has answered. The process runs only this op.
        return events.AEDeterminePermissionToAutomateTarget(target, ANY, ANY, asks)
      } finally {
        events.AEDisposeDesc(target)
      }
    },
  }
}
