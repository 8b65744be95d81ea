/*
 * Assembles the table of tools that the agent's loop runs. An entry is either made here, by a
 * factory that gets slices of the app's areas and of the loop's own parts, or arrives finished and
 * is put in as it is. What several tools must agree on is unpacked or made once and then shared:
 * the log, the handles, the outflow record of an ask, the project lookup and the check for blocked
 * paths. Tasks are reached through a function, so a tool sees the tasks of the moment it is
 * called, not those of the moment the table was built.
 */
import { pause } from '../../../shared/util/pause.ts'
import { createRunGit } from '../../desktop/toolchain/git/run-git.ts'
import { guardedFetch } from '../../network/guarded-fetch.ts'
import { fetchNamedSource } from '../../network/named-source.ts'
import { fetchPageText } from '../../network/page-text.ts'
import { narrowScope } from '../../tasks/delegation/narrow-scope.ts'
import { resultOfAsk, searchTaskResults } from '../../tasks/reports/task-results.ts'
import type { ActionLog } from '../loop/action-log/action-log.ts'
import type { LoopBridge } from '../loop/confirm/bridge.ts'
import type { LoopOs } from '../loop/os/loop-os.ts'
import type { LoopTool, LoopTools } from '../loop/tool-contract.ts'
import type { Handles } from '../names/handles.ts'
import { delegateTool } from '../tools/delegate/delegate-tool.ts'
import { focusForGuide } from '../tools/guide/focus.ts'
import { guideTool } from '../tools/guide/guide-tool.ts'
import { lookTool } from '../tools/look/look-tool.ts'
import { askBeforeKeeping } from '../tools/memory/asked-to-keep.ts'
import { withSkills } from '../tools/memory/save-skill.ts'
import type { AppClosing } from '../tools/open/close-target.ts'
import { openTool } from '../tools/open/open-tool.ts'
import { developerToolsOperation } from '../tools/projects/developer-tools.ts'
import { projectOperations } from '../tools/projects/operations.ts'
import { projectsTool } from '../tools/projects/projects-tool.ts'
import { roadmapOperation } from '../tools/projects/roadmap-operation.ts'
import { docsFetchTool } from '../tools/search/docs-fetch.ts'
import { historySearchTool } from '../tools/search/history-search.ts'
import { memorySearchTool } from '../tools/search/memory-search.ts'
import { screenHistoryTool } from '../tools/search/screen-history.ts'
import { toolsSearchTool } from '../tools/search/tools-search.ts'
import { worldSearchTool } from '../tools/search/world-search.ts'
import type { AgentDeps } from './agent-deps.ts'
import { createLiveFolders } from './commands/live-folders.ts'
import { liveRunTool } from './commands/live-run.ts'
import type { AskSafety } from './live/ask-safety.ts'
import type { AskFootprints } from './live/footprints.ts'
import { liveAnswerTool } from './live/live-answer.ts'
import type { LiveProbe } from './live/live-probe.ts'
import type { LiveServices } from './live/live-services.ts'
import { createLookReaders } from './live/look-readers.ts'
import type { LoopMemory } from './live/loop-memory.ts'
import type { LoopWorld } from './live/loop-world.ts'
import type { LiveSituation } from './live/situation.ts'
import type { Opener } from './open/opener.ts'
import type { PlannerCall } from './planner-call/install.ts'
import { liveSessionTool } from './sessions/live-sessions.ts'

/**
 * The loop's own pieces, made by the caller before the tools. They hold state that goes beyond one
 * tool, so a second instance of the log, handles or footprints would split that state between
 * tools.
 */
interface ToolParts {
  log: ActionLog
  bridge: LoopBridge
  /**
   * This function takes just the outflows from it. The gate in the same object is not wired to a
   * tool here.
   */
  safety: AskSafety
  handles: Handles
  footprints: AskFootprints
  /**
   * Its frames go to the look tool, and its attachment paths to the delegate tool.
   */
  planner: PlannerCall
  world: LoopWorld
  memory: LoopMemory
  services: LiveServices
  situation: LiveSituation
  loopOs: LoopOs
  opener: Opener
  closing: AppClosing
  probe: LiveProbe
  /**
   * Like `files`, this comes finished, so whatever it depends on must be wired before
   * createLiveTools runs.
   */
  computer: LoopTool
  files: LoopTool
}

/** The planner is offered exactly these tools, in this order. */
export function createLiveTools(areas: AgentDeps, parts: ToolParts): LoopTools {
  const { platform, apps, blockedFolders, commandPolicy, folders, projects, terminals, toolchain } = areas
  const { log, bridge, safety, handles, planner, world, memory, services, situation, opener, closing } = parts
  // `parts.probe` holds a `probe` of its own beside `readHandle`. From here on, `probe` means the
  // inner one, which open and look share, while readHandle serves look and session.
  const { probe, readHandle } = parts.probe
  const { os, network } = platform
  const { isBlockedPath } = blockedFolders
  // Delegate, guide and answer must use the same record, because it is looked up by ask id and
  // tells what was said and read in that ask.
  const { outflows } = safety
  const runGit = createRunGit({ os, toolchain })
  // Shared by the run tool and the project folders, so that both work with the same blocked paths,
  // projects and active work context.
  const folderDeps = {
    os,
    toolchain,
    isBlockedPath,
    getActiveWorkContext: terminals.getActiveWorkContext,
    projects,
  }
  /** The Situation names a project as "project:shop". */
  const findFolder = (name: string) => projects.findFolder(name.replace(/^project:/, ''))

  // Some of these keys are matched as plain strings elsewhere. close-looked-at.ts compares the
  // tool of a finished step with names such as `look` and `docs_fetch`, and coaching.ts tests for
  // `open` and `computer`. Renaming a key means changing those too, or the hook and the coaching
  // stop recognising the step.
  return {
    open: openTool({
      openDeps: opener.openDeps,
      closing,
      handles,
      probe,
      installedApps: apps.installedAppsCached,
      searchUrl: areas.browsers.searchUrl,
      findProject: findFolder,
      sleep: pause,
    }),
    look: lookTool({
      ...createLookReaders({
        isMac: os.name === 'darwin',
        helper: areas.helper,
        browsers: areas.browsers,
        perception: areas.perception,
        accessibility: areas.accessibility,
        apps,
        input: areas.input,
        activate: parts.loopOs.activate,
        frames: planner.frames,
        footprints: parts.footprints,
        userFront: situation.userFront,
        screenTextNow: situation.screenTextNow,
        readHandle,
      }),
      handles,
      probe,
    }),
    computer: parts.computer,
    files: parts.files,
    run: liveRunTool({ ...folderDeps, userData: areas.lifecycle.dataFolder, log, commandPolicy }),
    projects: projectsTool({
      operations: {
        ...projectOperations(projects, areas.projectKnowledge, os.homeFolder),
        ...developerToolsOperation(areas.buildTools),
        ...roadmapOperation(areas),
      },
      projectFolder: createLiveFolders(folderDeps).projectFolder,
    }),
    service: services.tool,
    docs_fetch: docsFetchTool({
      // Pages are read through the guarded fetch, and the signal is passed along so that the fetch
      // can be given up together with its step. A named source gets the network itself instead.
      fetchPage: (url, signal) => fetchPageText(url, signal, guardedFetch(network)),
      fetchNamedSource: (url) => fetchNamedSource(url, network),
    }),
    history_search: historySearchTool(
      log,
      (askId) => resultOfAsk(askId, areas.tasks()),
      async (words) => {
        // Two places can know about earlier work: the reports of tasks and the coding history. A
        // coding search that rejects counts as nothing found, so the task results still come back.
        const work = [
          searchTaskResults(words, areas.tasks()),
          await areas.coding.history.search(words).catch(() => ''),
        ]
        // An empty part is dropped before joining. With results from tasks alone, the text is just
        // those results, without a trailing blank line.
        return work.filter(Boolean).join('\n\n')
      },
    ),
    screen_history: screenHistoryTool(areas.perception.history),
    world_search: worldSearchTool(world.searchFacts),
    tools_search: toolsSearchTool(services.searchTools),
    memory_search: memorySearchTool(memory.search),
    memory_write: askBeforeKeeping(withSkills(memory.writeTool, areas.saveSkill)),
    session: liveSessionTool(areas, {
      log,
      handles,
      opener,
      findFolder,
      // Gives the session tool the text alone. A read that fails rejects here too, and the session
      // tool has to deal with it.
      sessionText: async (handle) => (await readHandle(handle)).text,
    }),
    delegate: delegateTool({
      os,
      findFolder,
      folders: folders.inBackground,
      // Binds git and the blocked-path check, so the delegate tool chooses the folder and the
      // words but cannot leave out the check.
      narrowScope: (folder, words) => narrowScope(runGit, folder, words, isBlockedPath),
      attachedPaths: planner.attachments.pathsOf,
      classifyText: commandPolicy.classifyText,
      // `said` comes after the spread, so the words recorded for the ask replace any that the
      // input brings. The record is found by ask id, so the input must carry one although its type
      // lets it be absent.
      startTask: (input) =>
        areas.startTask({ ...input, said: outflows.of(input.askId!).said.map(({ text }) => text) }),
      tasks: areas.tasks,
      changeTask: areas.changeTask,
      changeCrew: areas.changeCrew,
      crewOf: areas.crewOf,
      cancelTask: areas.cancelTask,
      answerTask: areas.answerTask,
      startCrew: areas.startCrew,
      askJobs: areas.askJobs,
      jobs: areas.jobs,
      commandJobs: areas.commandJobs,
    }),
    guide: guideTool({
      // The open dependencies are made for the ask that wants the guide, so they are built at each
      // call and not shared between asks.
      focus: (target, askId) => focusForGuide(target, opener.openDeps(askId), handles),
      // The check gives null when it has no objection and a finding otherwise, so the result is
      // turned round: null becomes true, and a finding becomes false.
      maySearch: async (askId, text) => !(await outflows.of(askId).check({ to: 'search', text })),
      start: bridge.runGuide,
    }),
    answer: liveAnswerTool(areas, { log, outflows, emit: bridge.emit }),
  }
}
