/*
 * Wires the computer actions together: one run state, the terminal input that reads from it, the
 * checks built on both, and the act table built on the checks. The function that performs an act
 * is returned at once. Focus tracking, the card for an outdated helper and the channels for pages
 * wait for the lifecycle's start.
 */
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import { emitDomainEvent } from '../../../ipc/domain-events.ts'
import type { Lifecycle } from '../../../lifecycle/lifecycle.ts'
import type { CommandPolicy } from '../../../safety/commands/policy.ts'
import { createTerminalInput } from '../../../safety/terminal/terminal-input.ts'
import type { Surfaces } from '../../../surfaces/install.ts'
import { createRunState } from '../focus/run-state.ts'
import { registerComputerChannels } from '../page-ops/channels.ts'
import { createActTable } from './act-table.ts'
import { createChecks } from './checks.ts'
import type { ComputerAct } from './computer-act.ts'
import type { Desktop } from './deps.ts'
import { createWorkActivity } from './work-activity.ts'

const OUT_OF_DATE =
  'Part of Jarn is out of date, so I am being extra careful with system windows. Quit and reopen Jarn to fix it.'

interface ComputerActDeps extends Desktop {
  lifecycle: Lifecycle
  surfaces: Surfaces
  terminals: Terminals
  commandPolicy: CommandPolicy
}

/** Observes the desktop and acts on it, for the hands and for pages. Every input passes the safety checks here. */
export function installComputerAct({
  lifecycle,
  surfaces,
  terminals,
  commandPolicy,
  ...desktop
}: ComputerActDeps): ComputerAct {
  const { platform, guards, permissions } = desktop
  // The terminal input and the checks must share this one object, or they would disagree about the
  // pin, the remembered rows and the front app.
  const run = createRunState(desktop)
  const terminal = createTerminalInput({
    platform,
    terminals,
    classifyShell: commandPolicy.classifyShell,
    // The adapter puts undefined in third place, so explicit and folder move to fourth and fifth.
    judgeCommand: (command, ask, explicit, folder) =>
      desktop.appScripts.judgeCommand(command, ask, undefined, explicit, folder),
    onOpen: () => run.pin.askTargetsTerminal(),
    // Passed as functions so that the pin, rows and listing are read at the time of the call;
    // values taken here would stay as they were at installation.
    armed: () => run.pin.armed(),
    front: run.readFront,
    // A row labelled Name with value Bo gives two texts, and a row labelled OK without a value
    // gives one: Name, Bo, OK.
    axTexts: () => run.memory.freshRows().flatMap(({ label, value }) => (value ? [label, value] : [label])),
    lastWindowListing: () => run.lastFocusListing,
  })
  const showActivity = createWorkActivity((activity) =>
    emitDomainEvent(surfaces.getCharacterWindow(), IPC_DOMAIN.loop, 'jarn:workActivity', activity),
  )
  const table = createActTable(desktop, createChecks(desktop, run, terminal), showActivity)

  lifecycle.onStart('computer actions', () => {
    table.checks.focus.start()
    guards.onSysmodalUnsupported(() =>
      permissions.surfacePermissionCard({ relaunch: true, relaunchFor: 'helper', reason: OUT_OF_DATE }),
    )
    // Pages get the same table as the returned act, and so the same checks and run state.
    registerComputerChannels(desktop, table, showActivity)
  })
  return table.act
}
