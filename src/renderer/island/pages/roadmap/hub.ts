/*
 * Keeps the state of the roadmap page in one object and tells subscribers when a new object takes
 * its place. Reads go through `loadOverview` and `reloadView`, which drop answers that a later
 * read has overtaken. User actions go through `act`, which lets an action touch the state only
 * while it is still the current one. Calling `start` begins the reading, the timer and the
 * following of the source; the function it returns closes the hub, after which changes to the
 * state are ignored.
 */
import type { RoadmapFolder } from '../../../../shared/ipc/roadmap.ts'
import { projectName } from '../../../../shared/roadmap/project-name.ts'
import type { RoadmapResult, StackPlan } from '../../../../shared/roadmap/roadmap.ts'
import { lastPart } from '../../../shared/projects/names.ts'
import { shortRepoName } from '../../../shared/projects/roadmap/project-status.ts'
import { onPageVisibilityChange } from '../../../shared/use-page-visible.ts'
import type { ProjectView } from './model/records.ts'
import type { RoadmapOverview, RoadmapSource } from './source.ts'

/**
 * Actions are told apart by object identity, not by kind, so two refreshes in a row are two
 * different actions. Build a new object for each run.
 */
type Action = { kind: 'map'; path: string } | { kind: 'find' | 'refresh' | 'remove' | 'plan' }

export interface HubState {
  overview: RoadmapOverview | null
  /** The project whose details are shown; null for the list. */
  openKey: string | null
  /** Null while it loads. */
  view: ProjectView | null
  /** What runs now. Opening another project, or starting another action, takes its place. */
  action: Action | null
  /** The folders that were found on this computer. */
  discovered: RoadmapFolder[]
  error: string
  /** A form that is shown in place of the list. */
  form: 'add' | 'idea' | null
}

type Bridge = Pick<
  Window['jarn'],
  | 'getCodingProjects'
  | 'getLocalRepoSignals'
  | 'roadmapChooseFolder'
  | 'roadmapFromIdea'
  | 'roadmapRefresh'
  | 'roadmapRefreshLocal'
>

const START: HubState = {
  overview: null,
  openKey: null,
  view: null,
  action: null,
  discovered: [],
  error: '',
  form: null,
}

/** Its code may change while a project is open. */
const RELOAD_MS = 20_000

const NOT_LOADED = 'Could not load your projects. Check your connection and try again.'

/**
 * Makes paths comparable: " /Code/Shop/ " and "/code/shop" both give "/code/shop". A path of
 * slashes alone gives an empty key, which `uniqueFolders` skips.
 */
const folderKey = (path: string) =>
  path
    .trim()
    .replace(/[/\\]+$/, '')
    .toLowerCase()

/** Each folder once, by its path. */
function uniqueFolders(folders: readonly RoadmapFolder[]): RoadmapFolder[] {
  const byKey = new Map<string, RoadmapFolder>()
  for (const { name, path } of folders) {
    const key = folderKey(path)
    // The first folder with a key wins and keeps its place, so the order of the input decides
    // which name is shown. A blank name falls back to the last part of the path.
    if (key && !byKey.has(key)) byKey.set(key, { name: name.trim() || lastPart(path), path: path.trim() })
  }
  return [...byKey.values()]
}

export type RoadmapHub = ReturnType<typeof createRoadmapHub>

/** What the roadmap page shows, and what its user can do. */
export function createRoadmapHub(source: RoadmapSource, jarn: Bridge) {
  // Replaced as a whole by `set` and not changed in place, so START stays intact for the next
  // reset.
  let state = START
  let isClosed = false
  // Each object stands for the latest read; the answers to earlier ones are dropped.
  let latestOverview = {}
  let latestView = {}
  const listeners = new Set<() => void>()

  function set(patch: Partial<HubState>): void {
    // Answers that arrive after closing end here, so callers need no check of their own before a
    // last `set`.
    if (isClosed) return
    state = { ...state, ...patch }
    for (const listener of listeners) listener()
  }

  /** Returns null when the answer came too late. */
  async function loadOverview(force = false): Promise<RoadmapOverview | null> {
    // A fresh object equals nothing but itself, so it works as a ticket: if another call starts
    // during the wait, `latestOverview` holds that call's ticket and this answer is dropped.
    const own = {}
    latestOverview = own
    const overview = await source.overview(force)
    if (isClosed || own !== latestOverview) return null
    // With no account or no projects, an open project can't stay open, and an action that ran in
    // it ends too. Signing out also clears the found folders and the form. An outdated overview is
    // still shown, together with the error.
    const isGone = overview.state === 'signed_out' || overview.state === 'empty'
    set({
      overview,
      ...(overview.isOutdated && { error: NOT_LOADED }),
      ...(isGone && state.openKey !== null && { openKey: null, view: null, action: null }),
      ...(overview.state === 'signed_out' && { discovered: [], action: null, form: null }),
    })
    return overview
  }

  /** Reads the project again and keeps showing it meanwhile. */
  async function reloadView(): Promise<void> {
    const key = state.openKey
    if (key === null) return
    const own = {}
    latestView = own
    const view = await source.project(key)
    // The ticket alone is not enough: `showList` clears `openKey` without starting a new read, so
    // the key must be compared as well.
    if (own !== latestView || key !== state.openKey) return
    if (view) set({ view })
    else
      set({
        openKey: null,
        view: null,
        error: 'This project is no longer available. Choose another project or refresh the list.',
      })
  }

  async function openProject(key: string): Promise<void> {
    // Clearing `action` makes `isCurrent` false for whatever was running, so a slower action can't
    // later pull the user away from this project.
    set({ openKey: key, view: null, action: null, error: '', form: null })
    await reloadView()
    // During the read the user may have left, or the project may have turned out to be gone. In
    // both cases it must not be saved as the active one.
    if (state.openKey !== key || !state.view) return
    const isSaved = await source.setActive(key)
    if (!isSaved && state.openKey === key && !isClosed)
      set({ error: 'Opened this project, but could not save it as your active project.' })
  }

  async function openOnlyProject(overview: RoadmapOverview): Promise<void> {
    const [only, ...others] = overview.projects
    // Opens a project by itself when it is the single one, and leaves an already open project
    // alone.
    if (only && others.length === 0 && state.openKey === null) await openProject(only.key)
  }

  /** Runs an action. Its steps go on only while `isCurrent` returns true. */
  async function act(
    action: Action,
    failure: string,
    work: (isCurrent: () => boolean) => Promise<void>,
  ): Promise<void> {
    // Turns false once another action starts, a project is opened, the list is shown or the hub
    // closes. Work must ask again after each wait before it changes the state.
    const isCurrent = () => state.action === action && !isClosed
    set({ action, error: '' })
    try {
      await work(isCurrent)
    } catch {
      // The failure of an action that was replaced stays silent, since its message would appear
      // under something else.
      if (isCurrent()) set({ error: failure })
    }
    // Skipped when the work ended its own action, as `openProject` does, or when a newer action
    // holds the place.
    if (isCurrent()) set({ action: null })
  }

  function expectOk(result: RoadmapResult): RoadmapResult {
    // A refusal becomes an exception so that `act` shows the same message for it as for a failed
    // call. The text of the error itself is not shown.
    if (!result.ok) throw new Error('refused')
    return result
  }

  async function assessFolder({ name, path }: RoadmapFolder): Promise<RoadmapResult> {
    const signals = await jarn.getLocalRepoSignals(path)
    if (!signals) throw new Error('unreadable folder')
    return expectOk(await jarn.roadmapRefreshLocal(name, path, signals))
  }

  /** Opens the project that an action has made. */
  async function showNewProject(
    { store }: RoadmapResult,
    fallbackKey: string,
    isCurrent: () => boolean,
  ): Promise<void> {
    if (!isCurrent()) return
    // The list must be read before the project is opened, because the new key is looked up in it.
    // Null means a later read took over, and then the result is not opened here.
    const overview = await loadOverview(true)
    if (!overview || !isCurrent()) return
    // The key that the service reports as active comes first. Without one, mapping a folder named
    // "shop" looks for "local:shop".
    const key = store?.active_repo ?? fallbackKey
    // The form closes this late so that a failed action leaves it, and the text typed in it, on
    // the page.
    set({ form: null })
    if (overview.projects.some((project) => project.key === key)) await openProject(key)
  }

  const mapFolder = (folder: RoadmapFolder): Promise<void> =>
    act(
      { kind: 'map', path: folder.path },
      `Could not map ${folder.name}. Check it is a project folder Jarn can read.`,
      async (isCurrent) => {
        const result = await assessFolder(folder)
        // Taken off the list as soon as the mapping succeeds, without waiting for the overview to
        // be read.
        if (isCurrent()) set({ discovered: state.discovered.filter(({ path }) => path !== folder.path) })
        await showNewProject(result, `local:${folder.name}`, isCurrent)
      },
    )

  return {
    state: () => state,
    subscribe(listener: () => void): () => void {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },

    /** Reads the projects, and follows the account until the returned function is called. */
    start(): () => void {
      // Allows the same hub to be started again after it was closed.
      isClosed = false
      const load = (force = false) =>
        void loadOverview(force).then((overview) => overview && openOnlyProject(overview))
      const stop = source.subscribe(() => {
        // START has a value for each field, so nothing of the earlier state survives. The load
        // that follows also takes a new ticket, which drops an overview read still under way.
        set(START)
        load()
      })
      load()
      function reloadIfSeen(): void {
        // A hidden page does no reads on the timer; the visibility listener runs the same
        // function.
        if (document.hidden) return
        if (state.view) void reloadView()
        // An earlier page of the panel may have had a folder assessed, which was not ready when this one opened.
        else if (state.overview?.state === 'empty' && !state.form && !state.action) load(true)
      }
      const timer = setInterval(reloadIfSeen, RELOAD_MS)
      const stopWatching = onPageVisibilityChange(reloadIfSeen)
      return () => {
        // Set before the rest is torn down, so reads still under way can no longer change the
        // state.
        isClosed = true
        clearInterval(timer)
        stopWatching()
        stop()
      }
    },

    openProject,
    // Leaving for the list also ends the running action. A request already sent is not cancelled;
    // its remaining steps just stop at the next `isCurrent` check.
    showList: () => set({ openKey: null, view: null, action: null, error: '', form: null }),
    showForm: (form: HubState['form']) => set({ form, error: '' }),

    retry: async (): Promise<void> => {
      set({ error: '' })
      await loadOverview(true)
    },

    refreshProject: (key: string): Promise<void> =>
      act(
        { kind: 'refresh' },
        `Could not refresh ${shortRepoName(key)}. Its previous assessment is still here. Try again.`,
        async (isCurrent) => {
          expectOk(await jarn.roadmapRefresh(key))
          // The overview is read first because it may close the project, in which case
          // `reloadView` returns at once. The second check covers a user who left during that
          // read.
          if (isCurrent() && (await loadOverview(true)) && isCurrent()) await reloadView()
        },
      ),

    refreshAll: (): Promise<void> =>
      act({ kind: 'refresh' }, 'Could not refresh all projects. Try again.', async (isCurrent) => {
        const keys = state.overview?.projects.map(({ key }) => key) ?? []
        const failed: string[] = []
        for (const key of keys) {
          if (!isCurrent()) return
          // Projects are refreshed one after another, and a failure is noted rather than thrown.
          // If the second of three fails, the third is still refreshed and the message names only
          // the second.
          const result = await jarn.roadmapRefresh(key).catch(() => null)
          if (!result?.ok) failed.push(shortRepoName(key))
        }
        if (!isCurrent()) return
        await loadOverview(true)
        // Set after the overview is read, so this message replaces a loading error that the read
        // may have left.
        if (failed.length > 0 && isCurrent())
          set({ error: `Could not refresh ${failed.join(', ')}. Try again.` })
      }),

    mapFolder,

    chooseFolder: async (): Promise<void> => {
      // A failed call counts as no folder, so nothing happens and no error is shown.
      const folder = await jarn.roadmapChooseFolder().catch(() => null)
      if (folder) await mapFolder(folder)
    },

    /** The service continues a plan with the folder that has its name. */
    connectFolder: async (key: string): Promise<void> => {
      const folder = await jarn.roadmapChooseFolder().catch(() => null)
      if (folder) await mapFolder({ ...folder, name: projectName(key) })
    },

    planIdea: (idea: string): Promise<void> =>
      act(
        { kind: 'plan' },
        'Could not plan this idea. Your text is still here. Try again.',
        async (isCurrent) => showNewProject(expectOk(await jarn.roadmapFromIdea(idea)), '', isCurrent),
      ),

    discoverProjects: (): Promise<void> =>
      act(
        { kind: 'find' },
        'Jarn could not look for projects just now. Choose a folder on this Mac instead.',
        async (isCurrent) => {
          const found = await jarn.getCodingProjects(true)
          if (!isCurrent()) return
          const overview = await loadOverview(true)
          if (!overview || !isCurrent()) return
          // Compared by key, so a found "/Code/Shop/" is left out when "/code/shop" is already a
          // project.
          const mapped = new Set(overview.projects.map(({ folder }) => folderKey(folder)))
          const discovered = uniqueFolders([...found, ...overview.unmapped]).filter(
            ({ path }) => !mapped.has(folderKey(path)),
          )
          set({
            discovered,
            ...(discovered.length === 0 && {
              error:
                'Jarn could not find any projects automatically. Choose a folder on this Mac or start from an idea.',
            }),
          })
        },
      ),

    /** Resolves to whether the plan was saved. */
    saveStackPlan: async (key: string, plan: StackPlan): Promise<boolean> => {
      const isSaved = await source.saveStackPlan(key, plan)
      if (isSaved) await reloadView()
      return isSaved
    },

    removeProject: (key: string): Promise<void> =>
      act(
        { kind: 'remove' },
        'Could not remove this project from the list. Try again.',
        async (isCurrent) => {
          // Read before the waiting and before the view is cleared below, since the folder is
          // known only while this project's view is loaded. Otherwise null is passed.
          const folder = (state.view?.key === key && state.view.roadmap.repo.project_path) || null
          const isRemoved = await source.remove(key, folder)
          if (!isCurrent()) return
          if (!isRemoved) throw new Error('refused')
          // The project is closed before the list is read again, because `openOnlyProject` opens
          // the one that remains only when `openKey` is null.
          set({ openKey: null, view: null })
          const overview = await loadOverview(true)
          if (overview && isCurrent()) await openOnlyProject(overview)
        },
      ),
  }
}
