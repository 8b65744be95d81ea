import { readsInput } from '../../../src/helper/program/commands/reads-input.ts'
import { printedRun } from '../../../src/helper/program/printed.ts'
import type { Answers } from '../../../src/platform/chromium/peer.ts'
import type { HelperCalls } from '../../../src/platform/chromium/protocol.ts'
import type { SystemName } from '../../../src/platform/operating-system.ts'
import type { BeyondMac } from './beyond.ts'
import { modesOf } from './program/modes.ts'

/** The call of the program `jarn-ax`. Every text but `next` and `code` is in hex digits. */
export interface OneShotCalls {
  runOnce(run: { args: string[]; system: string; input?: string }):
    | { next: 'exit' | 'crash'; code: string; stdout: string; stderr: string }
    /** The program must call again, with its standard input. */
    | { next: 'input' }
    /** The program itself must print the uses of the pointer. */
    | { next: 'watch' }
    /** The command keeps running, in this Node. */
    | { next: 'node'; node: string }
}

export const XCODEBUILD = '/usr/bin/xcodebuild'

const toHex = (text: string) => Buffer.from(text).toString('hex')
const fromHex = (digits: string) => Buffer.from(digits, 'hex').toString()

const ending = (next: 'exit' | 'crash', code: number, stdout: string, stderr = '') => ({
  next,
  code: String(code),
  stdout: toHex(stdout),
  stderr: toHex(stderr),
})

/** The command keeps running, in a Node of its own. */
const inNode = () => ({ next: 'node' as const, node: toHex(process.execPath) })

function toolReadsInput(tool: string, args: string[]): boolean {
  if (tool === '/usr/bin/osascript') return !args.includes('-e') && (args.includes('-') || args.length === 0)
  return tool === '/usr/bin/plutil' && args.at(-1) === '-'
}

/** Runs a helper command or a system tool for a process that ends after it. */
export function answerOneShots(
  mac: Pick<Answers<HelperCalls>, 'runCommand' | 'runTool'>,
  beyond: readonly BeyondMac[] = [],
): Answers<OneShotCalls> {
  async function runTool([tool = '', ...args]: string[], input: string | undefined) {
    if (tool === XCODEBUILD) return inNode()
    if (input === undefined && toolReadsInput(tool, args)) return { next: 'input' as const }
    try {
      const { code, stdout, stderr } = await mac.runTool({ tool, args, input: input ?? '' })
      return ending('exit', code, stdout, stderr)
    } catch (error) {
      return ending('exit', 1, '', `${tool}: ${(error as Error).message}\n`)
    }
  }

  return {
    async runOnce(run) {
      const args = run.args.map(fromHex)
      const input = run.input === undefined ? undefined : fromHex(run.input)
      if (args[0] === '--tool') return runTool(args.slice(1), input)
      // Jarn starts this one in most asks.
      if (args[0] === 'watchclicks') return { next: 'watch' }
      const system = fromHex(run.system) as SystemName
      if (modesOf(system, beyond).includes(args[0] ?? '')) return inNode()
      if (input === undefined && readsInput(args)) return { next: 'input' }
      const { reply, fault } = await mac.runCommand({ id: 1, args, input, system })
      const { out, code } = printedRun(args, reply)
      if (!fault) return ending('exit', code, out)
      return ending('crash', code, fault === 'half' ? out.slice(0, out.length / 2) : '')
    },
  }
}
