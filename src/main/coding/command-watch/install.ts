/*
 * Connects the command watcher to the terminals, the pages and the app's lifecycle. Each change of
 * the records is relayed to the surfaces, and pages can also fetch the list or acknowledge a
 * record. How terminals are read is settled once, at installation. The caller gets back only the
 * function that starts a watch.
 */
import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import { createRelayToSurfaces } from '../../surfaces/relay-to-surfaces.ts'
import type { AgentWork } from '../agent-work.ts'
import { firstShellOf } from './first-shell.ts'
import { type CommandWatcherDeps, createCommandWatcher, type TerminalReads } from './watcher.ts'

interface CommandWatchDeps extends Pick<CommandWatcherDeps, 'inMeeting' | 'operations'> {
  platform: Pick<Platform, 'messages'>
  lifecycle: Lifecycle
  surfaces: Pick<Surfaces, 'getCharacterWindow' | 'getIslandWindow'>
  terminals: Pick<Terminals, 'ttyIo' | 'ttyForegroundState' | 'processes'>
  agentWork: Pick<AgentWork, 'windows'>
}

function readsOf({ terminals, agentWork }: CommandWatchDeps): TerminalReads {
  const tabs = agentWork.windows?.tabs
  // Without tabs of its own, the app reads the user's terminals by tty. There the first shell
  // tells whether a tty still belongs to the same tab.
  if (!tabs)
    return {
      text: terminals.ttyIo.text,
      state: terminals.ttyForegroundState,
      // The process list is asked for "ttys001", not "/dev/ttys001".
      shell: async (tty) => firstShellOf(await terminals.processes.onTty(tty.replace(/^\/dev\//, ''))),
    }
  return {
    text: tabs.text,
    async state(tty) {
      // Must come before the exit code, whose null means that the command still runs. A foreign
      // tty would otherwise have no state of its own.
      if (!tabs.isOwn(tty)) return 'unknown'
      return (await tabs.exitCode(tty)) === null ? 'busy' : 'idle'
    },
    exitCode: tabs.exitCode,
  }
}

/** Reports how the commands ended that Jarn started in the user's terminals. */
export function installCommandWatch(deps: CommandWatchDeps) {
  const { platform, lifecycle, surfaces, inMeeting, operations } = deps
  const relayToSurfaces = createRelayToSurfaces(surfaces)
  const watcher = createCommandWatcher({
    terminals: readsOf(deps),
    inMeeting,
    operations,
    // The relay isn't awaited, so the watcher never waits for a window.
    onChange: (records) => void relayToSurfaces('jarn:terminalWatch:update', records),
  })

  lifecycle.onStart('terminal commands', () => {
    const ipc = createDomainIpcShim(platform.messages, IPC_DOMAIN.background)
    ipc.handle('jarn:terminalWatch:list', { callers: TASK_PAGES }, watcher.list)
    ipc.handle('jarn:terminalWatch:ack', { callers: TASK_PAGES, args: [z.string().max(100)] }, (_event, id) =>
      watcher.acknowledge(id),
    )
  })
  // The next user has not started them.
  lifecycle.onAccountChange('terminal commands', watcher.clear)
  // Quitting ends the watches in the same way as a change of account.
  lifecycle.onCleanUp('will-quit', 'terminal commands', watcher.clear)
  return { watch: watcher.watch }
}
