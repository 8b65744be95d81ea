import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { clamp } from '../../../shared/util/clamp.ts'
import { type Commands, numbersOf, Refusal } from '../../program/commands/command.ts'

const SCRIPT_MS = 1200

/** Runs a line of AppleScript. These lines address no other app, so they need no permission. */
const runAppleScript = async (line: string): Promise<string> =>
  (await promisify(execFile)('/usr/bin/osascript', ['-e', line], { timeout: SCRIPT_MS })).stdout.trim()

/** The commands for the volume of the sound output. */
export function createVolumeCommands(run = runAppleScript) {
  /** A display or an interface with its own volume has none here. */
  async function ask(line: string): Promise<string> {
    const answer = await run(line).catch(() => 'missing value')
    if (answer === 'missing value') throw new Refusal('unavailable')
    return answer
  }

  return {
    async audiovol({ args }) {
      const [wanted] = numbersOf(args)
      const volume = Number(await ask('output volume of (get volume settings)')) / 100
      if (wanted === undefined) return { ok: true, volume }
      await ask(`set volume output volume ${Math.round(clamp(wanted, 0, 1) * 100)}`)
      return { ok: true, volume: wanted }
    },
    async audiomute({ args: [muted] }) {
      if (muted !== undefined) await ask(`set volume output muted ${muted === '1'}`)
      return { ok: true, muted: (await ask('output muted of (get volume settings)')) === 'true' }
    },
  } satisfies Commands
}
