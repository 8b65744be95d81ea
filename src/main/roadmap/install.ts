/*
 * Connects the pages' roadmap channels to the service, the local folders and the dispatcher of
 * steps. Most calls go through `request`, which asks the service and puts the returned store into
 * `latest`; naming, refreshing, removing and dispatching then read from there. A folder is
 * surveyed on this computer, after `lists.folderOf` has accepted its path, and the survey is what
 * goes to the service. An account change empties `latest`, so one user's roadmaps do not stay for
 * the next.
 */
import { z } from 'zod'
import type { FileRequest } from '../../platform/file-picker.ts'
import type { Platform } from '../../platform/platform.ts'
import type { RoadmapRequest } from '../../shared/backend/protocol/roadmap.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { RoadmapFolder } from '../../shared/ipc/roadmap.ts'
import { projectName } from '../../shared/roadmap/project-name.ts'
import type { RoadmapResult, StackPlan } from '../../shared/roadmap/roadmap.ts'
import { validStackPlanChoices } from '../../shared/roadmap/stack-plan.ts'
import { cutCharsSafe } from '../../shared/util/cut-text.ts'
import type { Account } from '../account/install.ts'
import type { Backend } from '../backend/install.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import { NO_PAGE, TASK_PAGES } from '../ipc/own-pages.ts'
import { frameAlive } from '../ipc/page-send.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Projects } from '../projects/install.ts'
import type { ProjectKnowledge } from '../projects/install-knowledge.ts'
import type { PlanTarget } from '../projects/plans/plan-store.ts'
import type { Storage } from '../storage/install.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { createDispatch } from './dispatch/dispatch.ts'
import { createKeptLists, projectKey } from './kept-lists.ts'
import { createLatestStore } from './latest-store.ts'
import { createRoadmapCalls } from './roadmap-calls.ts'
import { createRoadmapSelectionQueue } from './selection-queue.ts'
import { createSurvey } from './survey/survey.ts'

interface RoadmapDeps {
  platform: Pick<Platform, 'os' | 'messages' | 'filePicker'>
  lifecycle: Pick<Lifecycle, 'onStart' | 'onAccountChange'>
  storage: Pick<Storage, 'settings'>
  account: Account
  backend: Pick<Backend, 'access'>
  surfaces: Pick<Surfaces, 'getCharacterWindow' | 'isGuideActive' | 'nudgeFocus'>
  projects: Pick<Projects, 'git'>
  projectKnowledge: Pick<ProjectKnowledge, 'isReadable' | 'readLinks' | 'readSignals' | 'records'>
  removePlans(target: PlanTarget): boolean
}

const FOLDER_REQUEST: FileRequest = {
  title: 'Choose a project folder',
  buttonLabel: 'Choose',
  filters: [],
  folder: true,
}
/**
 * The length is checked after the transform, so a key that comes out empty is refused.
 */
const KEY = z.string().transform(projectKey).pipe(z.string().min(1))
const PATH = z.string().max(4096)
/**
 * With the 6 characters of `local:`, this leaves 14 of the 200 in a key for the space and the
 * number that `nameOf` may add.
 */
const NAME_CHARS = 180

/** Where the user's projects stand. The service assesses them; this process tells it what their folders hold. */
export function installRoadmap(deps: RoadmapDeps) {
  const { platform, lifecycle, storage, account, backend, surfaces, projects, projectKnowledge } = deps
  const { os, messages, filePicker } = platform
  const { isReadable, readLinks, readSignals } = projectKnowledge
  const accountId = async () => (await account.auth.sessions.read())?.user.id
  /** Grows with each sign-in and sign-out. */
  let generation = 0

  const lists = createKeptLists({ settings: storage.settings, os })
  const latest = createLatestStore((offer) =>
    emitDomainEvent(surfaces.getCharacterWindow(), IPC_DOMAIN.setup, 'roadmap:offer', offer),
  )
  const callRoadmapFn = createRoadmapCalls({
    access: backend.access,
    lists,
    account: accountId,
    // Passed as a getter, because the number can change while a call waits.
    generation: () => generation,
  })
  const survey = createSurvey({
    os,
    readChanges: (folder) => projects.git.readChanges(folder, ''),
    readLinks,
  })

  // A result without a store leaves the last known one in place.
  const publish = ({ store }: RoadmapResult): void => {
    if (store) latest.set(store)
  }
  async function request(body: RoadmapRequest) {
    const result = await callRoadmapFn(body)
    publish(result)
    return result
  }

  const select = createRoadmapSelectionQueue({
    generation: () => generation,
    account: accountId,
    // Calls the service directly and not through `request`, since the queue is given `publish`
    // itself. The owner goes along with the key to the call.
    save: (key, owner) => callRoadmapFn({ mode: 'set_active', repo_full_name: key }, owner),
    publish,
  })

  const projectAt = (folder: string) =>
    Object.values(latest.get()?.projects ?? {}).find(({ repo }) => repo.project_path === folder)

  /** "local:" and the name is the key of the folder's project, so two folders never share one. */
  function nameOf(folder: string, wanted = os.path.basename(folder)): string {
    // A folder that is already mapped keeps its name, even when another one is wanted; a new name
    // would make a second project of it.
    const own = projectAt(folder)?.repo.full_name
    if (own?.startsWith('local:')) return projectName(own)
    // A name is also free when its project has no folder path or already belongs to this folder.
    const isFree = (name: string) => {
      const path = latest.get()?.projects[projectKey(`local:${name}`)]?.repo.project_path
      return !path || path === folder
    }
    if (isFree(wanted)) return wanted
    // Keys are cut, and the number must stay.
    const withParent = cutCharsSafe(`${wanted} (${os.path.basename(os.path.dirname(folder))})`, NAME_CHARS)
    // For `/work/app`, when `app` belongs to another folder, the names tried are `app (work)`,
    // `app (work) 2`, `app (work) 3` and so on.
    let name = withParent
    for (let count = 2; !isFree(name); count++) name = `${withParent} ${count}`
    return name
  }

  // Without an accepted folder or readable signals, the service is still asked to refresh, only
  // with no survey.
  async function refresh(key: string): Promise<RoadmapResult> {
    const folder = lists.folderOf(latest.get()?.projects[key]?.repo.project_path)
    const signals = folder ? await readSignals(folder) : null
    return request({
      mode: 'refresh',
      repo_full_name: key,
      ...(folder && signals && { survey: await survey(folder, signals) }),
    })
  }

  // Surveys a folder and has the service assess it under a `local:` key. The folder joins the kept
  // list only once the returned store holds that key, so a failed assessment leaves the list as it
  // was.
  async function mapFolder(name: string, path: string, signals: unknown): Promise<RoadmapResult> {
    const folder = lists.folderOf(path)
    if (!folder || !(await isReadable(folder))) return { ok: false }
    // A blank name becomes undefined, which makes `nameOf` fall back to the folder's own name.
    const key = projectKey(`local:${nameOf(folder, name.trim() || undefined)}`)
    const result = await request({
      mode: 'map_folder',
      repo_full_name: key,
      survey: await survey(folder, signals),
    })
    // The user may have removed the project while it was assessed.
    if (result.store?.projects[key]) lists.addFolder(folder)
    return result
  }

  /** Works without the service: the project then stays hidden on this computer. */
  async function removeRoadmapProject(key: string, path: string | null): Promise<RoadmapResult> {
    // The path from the page comes first, then the one in the store. This has to be read before
    // the store is replaced below, as the project is gone from it afterwards.
    const folder = lists.folderOf(path) ?? lists.folderOf(latest.get()?.projects[key]?.repo.project_path)
    if (folder) {
      lists.forgetFolder(folder)
      projectKnowledge.records.erase(folder)
    }
    // Marked before the call, so the project is hidden even if the service cannot be reached.
    lists.markRoadmapDeleted(key)
    deps.removePlans({
      repoKey: key,
      ...(folder && { projectPath: folder, projectName: projectName(key) }),
    })
    // Goes round `request`, which would publish the store as it came, possibly with the removed
    // project still in it. The store is filtered by `visible` first.
    const result = await callRoadmapFn({ mode: 'remove_project', repo_full_name: key })
    if (result.signedOut) return result
    const known = result.store ?? latest.get()
    const store = known && lists.visible(known)
    if (store) latest.set(store)
    // A failed call still answers `ok: true`, because the mark on this computer already hides the
    // project.
    return { ok: true, store, saved: result.ok ? (result.saved ?? true) : true }
  }

  const startRoadmapDispatch = createDispatch({
    store: latest.get,
    isGuideActive: surfaces.isGuideActive,
    // A session that cannot be read counts as signed out, so the sign-in opens instead of the
    // dispatch failing.
    async requireSignIn() {
      if (await accountId().catch(() => undefined)) return true
      account.openSignIn('roadmap')
      return false
    },
    runAsk(text) {
      const character = surfaces.getCharacterWindow()
      // The window can outlive its page's frame, and an ask sent then would be lost while the
      // dispatch reported success.
      if (!character || !frameAlive(character.page)) return false
      // Keys that Jarn presses for this ask must reach the user's app.
      surfaces.nudgeFocus(false)
      emitDomainEvent(character, IPC_DOMAIN.island, 'guide:ask', text)
      return true
    },
  })

  // Runs at sign-in and sign-out. The raised number lets holders of the getter notice that the
  // account changed while they waited.
  lifecycle.onAccountChange('roadmap', () => {
    generation++
    latest.clear()
  })
  lifecycle.onStart('roadmap', () => {
    const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.background)
    const callers = TASK_PAGES
    const folderOf = (path: string): RoadmapFolder => ({ name: nameOf(path), path })
    handle('jarn:roadmap:get', { callers }, () => request({ mode: 'list' }))
    handle('jarn:roadmap:setActive', { callers, args: [KEY] }, (_event, key) => select(key))
    handle('jarn:roadmap:refresh', { callers, args: [KEY] }, (_event, key) => refresh(key))
    handle(
      'jarn:roadmap:refreshLocal',
      { callers, args: [z.string().max(200), PATH, z.unknown()] },
      (_event, name, path, signals) => mapFolder(name, path, signals),
    )
    handle('jarn:roadmap:folders', { callers }, () => lists.folders().map(folderOf))
    // Only names the chosen folder; it is kept later, when `mapFolder` succeeds. A picker that
    // returns no path gives null.
    handle('jarn:roadmap:chooseFolder', { callers }, async () => {
      const [path] = await filePicker.pickFiles(FOLDER_REQUEST)
      return path ? folderOf(path) : null
    })
    handle(
      'jarn:roadmap:removeProject',
      { callers, args: [KEY, PATH.nullable()], refusal: () => ({ ok: false }) },
      (_event, key, path) => removeRoadmapProject(key, path),
    )
    // Takes the folder off the list and nothing more: unlike a project's removal, it sets no mark
    // and erases no records.
    handle('jarn:roadmap:removeFolder', { callers: NO_PAGE, args: [PATH] }, (_event, path) => {
      const folder = lists.folderOf(path)
      if (folder) lists.forgetFolder(folder)
      return { ok: folder !== null }
    })
    handle(
      'jarn:roadmap:saveStackPlan',
      { callers, args: [KEY, z.custom<StackPlan>(validStackPlanChoices)] },
      (_event, key, plan) => request({ mode: 'save_stack_plan', repo_full_name: key, plan }),
    )
    handle('jarn:roadmap:fromIdea', { callers, args: [z.string().max(4000)] }, (_event, idea) =>
      request({ mode: 'from_idea', idea }),
    )
    // Declares no `args`, because the dispatcher reads the raw payload itself and accepts a string
    // or an object.
    handle('jarn:roadmap:dispatch', { callers }, (_event, payload) => startRoadmapDispatch(payload))
  })

  return {
    /** Plans an idea, which becomes the project that the user works on now. Undefined when the service did not. */
    async addIdea(idea: string) {
      // The new project is looked up as the store's active one, so a reply without an active key
      // gives undefined even when `ok` is true.
      const { ok, store } = await request({ mode: 'from_idea', idea })
      return ok && store?.active_repo ? store.projects[store.active_repo] : undefined
    },
    /** The roadmaps that the pages saw last. */
    roadmaps: () => Object.values(latest.get()?.projects ?? {}),
  }
}
