/*
 * Builds the parts that know the user's applications and connects them: the atlas store, lessons,
 * sharing, documentation and the answers drawn from them. The order of construction matters, since
 * the documentation part takes functions of the store and of sharing, and the knowledge part takes
 * functions of the store, lessons and documentation. Message handlers and the store's start wait
 * for the lifecycle's start. The returned object is the face that other parts of the program use,
 * with the bundled tools already filled in.
 */
import { join } from 'node:path'
import type { Platform } from '../../platform/platform.ts'
import { createCallAsUser } from '../backend/call-as-user.ts'
import type { Backend } from '../backend/install.ts'
import type { Apps } from '../desktop/apps/install.ts'
import type { PackControl } from '../desktop/menus/ui-map/pack-controls.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Memory } from '../memory/install.ts'
import type { Storage } from '../storage/install.ts'
import { resourceCandidates } from '../surfaces/resource-files.ts'
import type { AppVersions } from './atlas/app-versions.ts'
import { createAtlasStore } from './atlas/store.ts'
import { createToolPacks } from './atlas/tool-packs.ts'
import { installDocs } from './docs/install.ts'
import { createBackgroundDocsNote } from './for-ask/background-note.ts'
import { createAtlasKnowledge } from './for-ask/knowledge.ts'
import { registerAtlasKnowledgeIpc } from './for-ask/knowledge-ipc.ts'
import { BUNDLED_TOOLS } from './for-ask/tools/bundled-tools.ts'
import { namesAccountSite } from './for-ask/tools/named-tools.ts'
import { registerLearningIpc } from './learning-ipc.ts'
import { installLessons } from './lessons/install.ts'
import { installSharing } from './sharing/install.ts'

const PACK_CONTROLS_MAX = 12

interface AppKnowledgeDeps {
  platform: Platform
  lifecycle: Lifecycle
  storage: Pick<Storage, 'settings'>
  backend: Pick<Backend, 'access'>
  apps: Pick<Apps, 'installedAppsCached'>
  versions: AppVersions
  memory: Pick<Memory, 'isEnabled'>
}

/** Returns the names as they were last read, and reads them again in the background. */
function latestNames(read: () => Promise<string[]>): () => readonly string[] {
  // Shared by all calls of the returned function, and replaced whole when a read succeeds. A
  // failed read leaves the earlier names in place.
  let names: readonly string[] = []
  return () => {
    // The read isn't awaited, so callers never wait for it. The empty rejection handler is needed,
    // because a failed read would otherwise become an unhandled rejection.
    read().then(
      (read) => {
        names = read
      },
      () => {},
    )
    // These are the names from before the read that was just started: the first call returns an
    // empty list, and a later call sees what has arrived by then.
    return names
  }
}

/** What Jarn knows of the user's applications: their commands, their documentation and its own experience. */
export function installAppKnowledge(deps: AppKnowledgeDeps) {
  const { platform, lifecycle, storage, backend, apps, versions } = deps
  const callAsUser = createCallAsUser(backend.access)
  // `docs` is declared further down, so it is reached through a function that looks it up when
  // called. Passing `docs.forgetAsked` directly would throw here, as the constant has no value
  // yet.
  const folder = lifecycle.keep('appKnowledge', { memory: () => docs.forgetAsked() })
  const store = createAtlasStore({
    access: backend.access,
    cachePath: join(folder, 'atlas.json'),
    suspectsPath: join(folder, 'suspects.json'),
    versions,
    toolPacks: createToolPacks({ os: platform.os, folders: resourceCandidates(platform, 'tool-packs') }),
  })
  const installedApps = latestNames(apps.installedAppsCached)
  const lessons = installLessons({
    platform,
    lifecycle,
    appVersion: versions.cachedAppVersion,
    remembers: deps.memory.isEnabled,
  })
  // Must come before `installDocs`, which reads `sharing.uploadPack` while it is being set up.
  const sharing = installSharing({ platform, lifecycle, storage, callAsUser })
  const docs = installDocs({
    platform,
    lifecycle,
    callAsUser,
    tools: BUNDLED_TOOLS,
    onPacks: store.setLocalPacks,
    // Both conditions are asked again at each call, so a change in the store's capabilities or in
    // the sharing setting takes effect without a new installation.
    searchAllowed: () => store.capabilities().docsSearch && sharing.sharingEnabled(),
    upload: sharing.uploadPack,
    folder: join(folder, 'packs'),
  })
  const { forAsk, commandSearch, describeCommands } = createAtlasKnowledge({
    store,
    tools: BUNDLED_TOOLS,
    lessonsFor: lessons.lessonsFor,
    installedApps,
    requestDocs: docs.requestDocs,
  })

  // The handlers are registered only once the lifecycle starts, by which time all the parts they
  // use exist.
  lifecycle.onStart('app knowledge', () => {
    registerAtlasKnowledgeIpc(platform.messages, forAsk)
    registerLearningIpc(platform, callAsUser, sharing.sharingEnabled)
    // The result is ignored on purpose: this call starts the first read, so that a later ask is
    // less likely to meet the empty list.
    installedApps()
  })
  // Registered apart from the step above because it alone carries the `last` option.
  lifecycle.onStart('app knowledge', store.start, { last: true })
  return {
    store,
    forAsk,
    describeCommands,
    docsNote: createBackgroundDocsNote(forAsk),
    // Binds the bundled tools, so callers pass the goal alone and use the same list as the
    // documentation and knowledge parts.
    namesAccountSite: (goal: string): boolean => namesAccountSite(goal, BUNDLED_TOOLS),
    /** Finds the controls that an application's documentation calls by this label. */
    packControls: (app: string, label: string): readonly PackControl[] =>
      commandSearch({ app, query: label, limit: PACK_CONTROLS_MAX }).controls ?? [],
  }
}
