import { settledWithin } from '../../../shared/util/settled-within.ts'
import { isTerminalApp, terminalAppOf } from '../../../shared/workspaces/terminals.ts'
import type { SavedWorkspace, WorkspaceTerminal } from '../../../shared/workspaces/workspaces.ts'
import { type BoundedHost, RESTORE_STEP_MS } from './bounded.ts'
import type { WorkspacesBridge } from './command-host.ts'
import type { RestoreTally } from './restore-summary.ts'
import { resolveWorkspaceTerminal, type TerminalPlan } from './terminal-plan.ts'
import { liveTerminalDirs, withoutSlash } from './what-is-open.ts'

const TERMINAL_SETTLE_MS = 900
const TERMINAL_FRONT_ATTEMPTS = 4
const TERMINAL_REACTIVATE_MS = 700
const NEW_TAB_SETTLE_MS = 600
const COMMAND_SETTLE_MS = 250

export interface RestoreDeps {
  jarn: WorkspacesBridge
  sleep(ms: number): Promise<unknown>
}

interface PlannedTerminal extends WorkspaceTerminal {
  plan: TerminalPlan
}

const shortDir = (folder: string) => withoutSlash(folder).split('/').at(-1) || folder

/** Opens the terminals of a workspace in their folders, with what ran there. */
export async function restoreTerminals(
  workspace: SavedWorkspace,
  host: BoundedHost,
  tally: RestoreTally,
  { jarn, sleep }: RestoreDeps,
): Promise<void> {
  const saved = workspace.terminals
  if (saved.length === 0) return
  const live = await liveTerminalDirs(jarn)
  if (host.stale()) return
  const missing = saved.filter(({ cwd }) => !live.has(withoutSlash(cwd)))
  tally.terminalsOpened += saved.length - missing.length
  if (missing.length === 0) {
    console.log(
      `[jarn-workspaces] all ${saved.length} terminal folder(s) already have a shell — repositioning what is open instead of opening more`,
    )
    return
  }

  const planned = missing.flatMap((terminal): PlannedTerminal[] => {
    const plan = resolveWorkspaceTerminal(terminal, host.platform)
    return plan ? [{ ...terminal, plan }] : []
  })
  tally.terminalsSkipped += missing.length - planned.length
  if (planned.length === 0) return

  const app = terminalAppOf(planned[0]!.app)
  host.narrate(`Opening ${app}…`)
  if (!(await host.openApp(app)).ok) {
    tally.terminalsSkipped += planned.length
    tally.appsFailed.push(app)
    return
  }
  await sleep(TERMINAL_SETTLE_MS)
  let front = ''
  for (let attempt = 0; attempt < TERMINAL_FRONT_ATTEMPTS && !isTerminalApp(front); attempt++) {
    if (host.stale()) return
    if (attempt > 0) {
      await host.openApp(app)
      await sleep(TERMINAL_REACTIVATE_MS)
      if (host.stale()) return
    }
    front = await host.frontmostApp()
  }
  if (!isTerminalApp(front)) {
    console.log(
      `[jarn-workspaces] terminal restore skipped — frontmost is ${JSON.stringify(front)}, not a terminal`,
    )
    tally.terminalsSkipped += planned.length
    return
  }

  const windows = [...Map.groupBy(planned, ({ window }) => window).values()]
  console.log(
    `[jarn-workspaces] opening ${planned.length} terminal session(s) in ${windows.length} window(s); ${saved.length - missing.length} folder(s) were already open`,
  )

  /** Checked before each key: the user may have switched to another app or terminal, and the folder may be gone. */
  async function canType(folder: string): Promise<boolean> {
    const folders: string[] = await settledWithin(jarn.workspacesFolders?.(workspace.id), RESTORE_STEP_MS, [])
    return folders.includes(folder) && (await host.frontmostApp()) === front && !host.stale()
  }
  const press = async (folder: string, chord: string) =>
    (await canType(folder)) && (await host.inputKey(chord)).ok
  const type = async (folder: string, line: string) =>
    (await canType(folder)) && (await host.inputType(line)).ok

  async function open({ cwd, plan }: PlannedTerminal, chord: string): Promise<boolean> {
    // Without a new shell, the lines would go to whatever runs in the front one.
    if (!(await press(cwd, chord))) return false
    await sleep(NEW_TAB_SETTLE_MS)
    if (host.stale()) return false
    host.narrate(`${plan.run ? `${plan.say} in` : 'Opening'} ${shortDir(cwd)}…`)
    if (!(await type(cwd, plan.cd)) || !(await press(cwd, 'enter'))) return false
    if (!plan.run) return true
    await sleep(COMMAND_SETTLE_MS)
    if ((await type(cwd, plan.run)) && plan.tier === 'auto') await press(cwd, 'enter')
    return true
  }

  // An earlier timeout of an application does not stop this step.
  host.timedOut = false
  let reached = 0
  for (const terminals of windows) {
    let hasWindow = false
    for (const terminal of terminals) {
      const isOpen = await open(terminal, hasWindow ? 'cmd+t' : 'cmd+n')
      if (host.stale()) return
      reached++
      hasWindow ||= isOpen
      tally[isOpen ? 'terminalsOpened' : 'terminalsSkipped']++
      // A hung step may still type later, into whatever the next step has focused.
      if (!host.timedOut) continue
      tally.terminalsSkipped += planned.length - reached
      return
    }
  }
}
