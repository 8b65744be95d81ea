import type { RunHelper } from '../helper/run-result.ts'

const TIMEOUT_MS = 1500

/** Runs an audio command of the helper. Resolves with null for any failure, and for "unavailable". */
export type RunAx = (...args: string[]) => Promise<string | null>

export const createRunAx =
  (runHelper: RunHelper): RunAx =>
  async (...args) => {
    const output = (await runHelper(args, { timeout: TIMEOUT_MS }).catch(() => null))?.stdout.trim()
    return output && output !== 'unavailable' ? output : null
  }

/** The output volume from 0 to 1, or NaN. */
export const readVolume = async (runAx: RunAx) => Number((await runAx('audiovol')) ?? Number.NaN)
