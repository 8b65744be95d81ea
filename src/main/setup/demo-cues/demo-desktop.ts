import type { Clipboard } from '../../../platform/clipboard.ts'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import { messageOf } from '../../../shared/util/message-of.ts'

interface InputReply {
  ok: boolean
  error?: string
}

/** What the beats read and do on the user's desktop. */
export interface DemoDesktop {
  os: Pick<
    OperatingSystem,
    'name' | 'path' | 'homeFolder' | 'run' | 'spawn' | 'openAddress' | 'applicationFor'
  >
  clipboard: Pick<Clipboard, 'writeText'>
  getFrontmostAppInfo(options: { quiet: true }): Promise<{ name: string }>
  frontWindowRect(): Promise<Frame | null>
  pressKeyCombo(combo: string): Promise<InputReply>
  pressKeyComboOpen(combo: string): Promise<InputReply>
  /** `beforeInput` runs right before the first key. What it returns is the reply, and nothing is typed. */
  typeText(text: string, options: { beforeInput(): Promise<InputReply | null> }): Promise<InputReply>
}

/** Takes what closes something that a beat has opened. It runs after the video. */
export type CloseLater = (close: () => Promise<unknown>) => void

const OPEN_TIMEOUT_MS = 5000

export const log = (line: string) => console.log(`[jarn-founder-demo] ${line}`)
export const warn = (line: string) => console.warn(`[jarn-founder-demo] ${line}`)

export const frontApp = (desktop: DemoDesktop): Promise<string> =>
  desktop.getFrontmostAppInfo({ quiet: true }).then(
    ({ name }) => name,
    () => '',
  )

/** Runs a tool. Returns its output, or null after a failure, which is logged after the text of `problem`. */
export async function runTool(
  { os }: DemoDesktop,
  problem: string,
  tool: string,
  args: string[],
  timeoutMs = OPEN_TIMEOUT_MS,
  cwd?: string,
): Promise<string | null> {
  try {
    const { code, stdout, stderr } = await os.run(tool, args, { timeoutMs, ...(cwd && { cwd }) })
    if (code === 0) return stdout
    warn(`${problem}: ${stderr.trim() || `exit code ${code}`}`)
  } catch (error) {
    warn(`${problem}: ${messageOf(error)}`)
  }
  return null
}

/** Opens or activates an app on a Mac. */
export const openMacApp = async (desktop: DemoDesktop, name: string): Promise<boolean> =>
  (await runTool(desktop, `open ${JSON.stringify(name)} FAILED`, '/usr/bin/open', ['-a', name])) !== null

/** Types the text unless `mayType` has become false by the first key. */
export const typeWhile = (
  desktop: DemoDesktop,
  text: string,
  mayType: () => Promise<boolean>,
): Promise<InputReply> =>
  desktop.typeText(text, {
    beforeInput: async () => ((await mayType()) ? null : { ok: false, error: 'another app came forward' }),
  })
