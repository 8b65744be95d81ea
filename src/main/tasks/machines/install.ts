/*
 * Connects the grants, the handlers for the task pages, the folder gate and the remote commands.
 * The handlers and the returned object share one store of grants, so a yes that a task remembers
 * shows in the pages' list, and one that the user takes back also leaves hostGrants. The handlers
 * are registered only when the lifecycle runs its start step.
 */
import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { Terminals } from '../../desktop/terminals/install.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import { perAccount } from '../../lifecycle/kept.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { announceIfPromptVisible } from '../../permissions/consent-notice.ts'
import { probeTwice } from '../../safety/blocked-folders/folder-access.ts'
import { remoteReadGrant } from '../../safety/commands/verdict.ts'
import type { TaskPlaces } from '../manager/deps.ts'
import { discoverRemoteHosts } from './discover-hosts.ts'
import { createFolderGate } from './folder-gate.ts'
import { createHostGrants } from './host-grants.ts'
import { remoteHostsNote } from './hosts-note.ts'
import { remoteCommands } from './remote-commands.ts'
import { sshConfigHosts, tailscalePeers } from './remote-host.ts'

interface MachinesDeps {
  platform: Pick<Platform, 'os' | 'messages'>
  lifecycle: Pick<Lifecycle, 'keepApart' | 'onStart'>
  terminals: Pick<Terminals, 'readLocalFacts'>
  /** Takes an approval from the tasks that run. */
  revokeApproval(key: string): void
}

/** The user's other machines, at which tasks may look, and the folders that the system guards. */
export function installMachines(deps: MachinesDeps): TaskPlaces {
  const { platform, lifecycle, terminals, revokeApproval } = deps
  const { os, messages } = platform
  const grants = perAccount(lifecycle.keepApart('taskMachines'), createHostGrants)

  lifecycle.onStart('host grants', () => {
    const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.background)
    handle('jarn:backgroundHostGrants:list', { callers: TASK_PAGES }, () => [...grants.list()])
    handle(
      'jarn:backgroundHostGrants:forget',
      { callers: TASK_PAGES, args: [z.string().max(200)] },
      (_event, host) => {
        // The stored grant and the approval that running tasks hold are separate, so both must go.
        // With the first alone, a running task would keep its approval. The second is revoked even
        // if no grant was stored.
        const wasGranted = grants.forgetHostGrant(host)
        revokeApproval(remoteReadGrant(host.trim()))
        return wasGranted
      },
    )
    handle('jarn:backgroundHosts:configured', { callers: TASK_PAGES }, async () => {
      const machines = await terminals.readLocalFacts()
      return [...sshConfigHosts(machines), ...tailscalePeers(machines)].map(({ name }) => name)
    })
  })

  return {
    folderGate: createFolderGate({
      os,
      probe: (folder) => probeTwice({ os, announceIfPromptVisible }, folder),
    }),
    async remoteHosts(goal, facts) {
      // The note and the commands come from the same list, so a name that the worker reads in the
      // note is one that remoteTarget can resolve.
      const hosts = discoverRemoteHosts(await terminals.readLocalFacts(), goal, facts)
      return { note: remoteHostsNote(hosts), ...remoteCommands(hosts) }
    },
    rememberHostGrant: grants.rememberHostGrant,
    hostGrants: () => grants.list().map(({ host }) => remoteReadGrant(host)),
  }
}
