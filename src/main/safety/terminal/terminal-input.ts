import type { Platform } from '../../../platform/platform.ts'
import { isTerminalTarget } from '../../desktop/focus/app-keys.ts'
import { writeClipboardForUser } from '../../desktop/input/user-copy.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import { ttyTabState } from '../../desktop/terminals/tty-agents.ts'
import type { PolicyContext } from '../commands/context.ts'
import { knownHostsOf } from './host-names.ts'
import { createTerminalInputCheck, type FrontApp, type TerminalCheckDeps } from './input-check.ts'
import { terminalRaiseRefusal } from './refusals.ts'
import { TerminalInputGate } from './terminal-input-gate.ts'

const LISTING_MAX_AGE_MS = 30_000

interface WindowListing {
  at: number
  titlesReadable: boolean
  /** Without `z`, the rows are in stacking order. */
  rows: readonly { app: string; title: string; onScreen?: boolean; z?: number }[]
}

interface TerminalInputDeps extends Pick<TerminalCheckDeps, 'armed' | 'front' | 'axTexts' | 'judgeCommand'> {
  platform: Pick<Platform, 'os' | 'clipboard'>
  terminals: Terminals
  /** The armed ask turned out to reach one of the user's machines. */
  onOpen(): void
  lastWindowListing(): WindowListing | null | undefined
  /** The command policy. Without it no line counts as allowed. */
  classifyShell?(line: string, context: PolicyContext): { verdict: string; reason?: string }
}

/** The title of the application's front window, taken from a recent listing so that no process is started. */
function frontTitles(app: string, listing: WindowListing | null | undefined, now = Date.now()): string[] {
  if (!listing?.titlesReadable || now - listing.at > LISTING_MAX_AGE_MS) return []
  const [front] = listing.rows
    .filter((row) => row.onScreen !== false && row.app.toLowerCase() === app.toLowerCase())
    .sort((a, b) => (a.z ?? 0) - (b.z ?? 0))
  return front?.title ? [front.title] : []
}

export type TerminalInput = ReturnType<typeof createTerminalInput>

/** The terminal input gate, connected to the user's terminals and the clipboard. */
export function createTerminalInput(deps: TerminalInputDeps) {
  const { platform, terminals, armed, axTexts } = deps
  const { os, clipboard } = platform
  const isMac = os.name === 'darwin'
  const gate = new TerminalInputGate({
    hosts: async () => knownHostsOf(await terminals.readLocalFacts()),
    onOpen: deps.onOpen,
  })

  async function readFrontTab(app: string) {
    const [selectedTty, tabs] = await Promise.all([
      terminals.selectedTerminalTty(app),
      terminals.terminalShellTabs(),
    ])
    return { selectedTty, tabs, tab: tabs.find(({ tty }) => tty === selectedTty) }
  }

  const check = createTerminalInputCheck({
    system: os.name,
    gate,
    armed,
    axTexts,
    front: deps.front,
    terminals: async () => (await terminals.getActiveWorkContext()).terminals,
    frontTitles: (app) => frontTitles(app, deps.lastWindowListing()),
    frontTabIdle: async (app) => (await readFrontTab(app)).tab?.idle ?? null,
    async shellFolder(app) {
      const { tab } = await readFrontTab(app)
      // What is typed into a running program may reach a shell that stands elsewhere.
      return tab?.idle && tab.cwd ? tab.cwd : undefined
    },
    async freshTexts(app) {
      const text = await terminals.frontTerminalText(app)
      return text ? [text] : axTexts()
    },
    copyToClipboard: async (text) => (await writeClipboardForUser(text, clipboard)).ok,
    judgeCommand: isMac ? deps.judgeCommand : undefined,
    classifyLine: (line, cwd) =>
      deps.classifyShell?.(line, {
        workspace: os.homeFolder,
        cwd,
        env: {},
        guardWorkspaceSecrets: true,
        written: gate.writtenFiles(),
      }) ?? { verdict: 'ask', reason: 'could not be checked' },
    log: (line) => console.log(line),
  })

  /** Why the run may not bring this application forward; null when it may. */
  async function terminalRaiseRefused(app: FrontApp): Promise<string | null> {
    if (!armed() || !isTerminalTarget(app.name, app.bundle ?? '')) return null
    const { tab, ...read } = await readFrontTab(app.name)
    const refusal = terminalRaiseRefusal({
      ...read,
      app,
      gates: gate.gates(),
      agentAsk: gate.agentAsk(),
      commandRoute: isMac,
    })
    if (refusal)
      console.log(
        `[jarn-focus] activate_app(${app.name}) refused: front tab ${read.selectedTty} is ${tab ? 'busy' : 'not a known shell'} and the ask is not a terminal job`,
      )
    return refusal
  }

  async function terminalTabDone(app: string): Promise<boolean | null> {
    const [tty, rows] = await Promise.all([terminals.selectedTerminalTty(app), terminals.processes.all()])
    if (!tty || rows.length === 0) return null
    const { agentPid, onlyShell } = ttyTabState(rows, tty)
    // A coding agent's process stays when its turn has ended.
    return agentPid ? null : onlyShell
  }

  return { gate, check, terminalRaiseRefused, terminalTabDone }
}
