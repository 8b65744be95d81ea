import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { Account } from '../account/install.ts'
import { profileOf } from '../account/profile.ts'
import { createRunGh } from '../desktop/toolchain/github/run-gh.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Memory } from '../memory/install.ts'
import type { BlockedFolders } from '../safety/blocked-folders/blocked-folders.ts'
import type { FolderReaders } from '../safety/blocked-folders/install-readers.ts'
import { isDir, readText } from '../storage/read-files.ts'
import type { NearScore } from './facts/search.ts'
import { createBrowserHistory } from './history/browser-history.ts'
import { appDirsFor } from './readers/app-folders.ts'
import { liveReaders, type ReaderSources } from './readers/live-readers.ts'
import { registryFolders } from './readers/projects/registry.ts'
import { rememberSlackSelfName } from './readers/slack/self-names.ts'
import { createWorld } from './world.ts'

const REGISTRY_MAX_BYTES = 2_000_000

interface WorldAreaDeps extends ReaderSources {
  platform: Platform
  lifecycle: Lifecycle
  account: Account
  memory: Memory
  browsers: { defaultBrowser(): string }
  blockedFolders: BlockedFolders
  folders: Pick<FolderReaders, 'inBackground'>
  toolchain: Toolchain
  coding: { liveAgentSessions(): readonly { projectPath: string }[] }
  nearScore: NearScore
}

export type World = ReturnType<typeof installWorld>

/** The user's accounts, apps, repositories and sites, and the aliases and working paths that asks have taught. */
export function installWorld(deps: WorldAreaDeps) {
  const { platform, lifecycle, account, memory, apps, connectors, coding } = deps
  const { application, messages, os, power } = platform
  const { defaultBrowser } = deps.browsers
  const isBlocked = deps.blockedFolders.isBlockedPath
  const dir = lifecycle.keep('world', { facts: (facts) => world.factsForgotten(facts) })
  const dirs = appDirsFor(os, process.env)
  const history = createBrowserHistory({ os, dirs, defaultBrowser, isBlocked })
  // The stored session, because an ask must not wait for a token refresh.
  const profile = async () => profileOf((await account.auth.sessions.read())?.user)
  const readRegistry = () => readText(lifecycle.placeOf('projects'), REGISTRY_MAX_BYTES)
  const sessionFolders = () => coding.liveAgentSessions().map(({ projectPath }) => projectPath)

  const world = createWorld({
    dir,
    home: os.homeFolder,
    appVersion: application.version,
    platform: os.name,
    power,
    nearScore: deps.nearScore,
    isBlocked,
    isDir,
    account: async () => (await profile())?.id,
    async wipedAt(accountId) {
      const { scope, wipedAt = 0 } = await memory.userModel.get()
      return scope === accountId ? wipedAt : 0
    },
    readers: liveReaders({
      os,
      dirs,
      dir,
      apps,
      connectors,
      history,
      runGh: createRunGh({ os, toolchain: deps.toolchain, env: process.env }),
      profile,
      defaultBrowser,
      isBlocked,
      folders: deps.folders.inBackground,
      readRegistry,
      sessionFolders,
    }),
  })

  lifecycle.onStart('world', () => {
    registerDomainOp(messages, IPC_DOMAIN.memory, 'jarn:world:names', { callers: TASK_PAGES }, async () => {
      await world.sync()
      return world.names().map(({ name }) => name)
    })
    registerDomainOp(
      messages,
      IPC_DOMAIN.memory,
      'jarn:world:projects',
      { callers: TASK_PAGES },
      async () => {
        await world.sync()
        return world.projects()
      },
    )
    memory.onWiped(world.memoryWiped)
    void world.start()
  })
  lifecycle.onAccountChange('world', world.accountChanged)
  lifecycle.onCleanUp('will-quit', 'world', world.stop)

  return {
    ...world,
    history,
    profile,
    registryFolders: async () => registryFolders(await readRegistry(), os),
    rememberSlackSelfName: (team: string, name: string) => rememberSlackSelfName(dir, team, name),
  }
}
