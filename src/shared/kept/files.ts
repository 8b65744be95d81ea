/**
 * What the user can have deleted: facts that Jarn remembers, asks of the history (one, several or all), and
 * everything that Jarn remembers.
 */
export type Deletion = 'facts' | 'asks' | 'memory'

/**
 * One entry of a table of stored things, here of files in the data folder and in page-keys.ts of
 * storage keys; both tables are checked against it. `deletes` and `stays` complement each other: a
 * row that lists all three deletions needs no `stays`, as with `actionLog`, while one that lists
 * fewer says why the rest pass it by. The compiler doesn't enforce this, since `stays` is
 * optional. `at` is no unique id: three rows share "loop" and two have an empty one, so a row is
 * told apart by its key in the table. Removing the whole place for one row would take its
 * neighbours along.
 */
export interface KeptRow {
  /** Its name in the data folder. Empty for what lies elsewhere, or only in memory until Jarn quits. */
  at: string
  /** True for files of builds, which lie apart from the data folder on macOS. */
  builds?: true
  /** In the user's words, as in "Jarn could not read your timers". */
  holds: string
  /** The deletions that reach it. Its area has to hand in the code for each, which may delete only a part. */
  deletes: readonly Deletion[]
  /**
   * How it keeps accounts apart. "folder": each has a file or a folder of its own. "record": each record, or folder below
   * the place, belongs to an account. "computer": not at all.
   */
  of: 'folder' | 'record' | 'computer'
  /** Why the other deletions leave it. */
  stays?: string
}

/**
 * For stores about the machine rather than the person. Each row that gives this reason is kept per
 * "computer", and none lists 'asks' or 'facts'; `rooms`, `appLessons` and `appKnowledge` still go
 * when the whole memory is deleted, so for them it explains only the two narrower deletions. The
 * reason holds just as long as no text of an ask gets into the store. A store that begins to quote
 * asks needs 'asks' among its deletions and another reason here.
 */
const DESCRIBES = 'It describes this computer, its apps or its windows, and quotes no ask.'
/**
 * For work that outlives the ask which started it. How much the reason covers depends on the row's
 * `deletes`: `timers` lists none, so a reminder survives even the deletion of the whole memory,
 * `jobs` goes with the memory but not with single asks, and `taskHistory` lists 'asks' and
 * 'memory', which leaves only 'facts' to explain. No row with this reason is kept per "computer",
 * as what was ordered belongs to an account.
 */
const ORDERED = 'The user has ordered it and expects it to go on.'
/**
 * For records of things in progress, such as the processes in `taskProcesses` or the windows in
 * `workerWindows`. Each row that gives this reason has an empty `deletes`, so not even the
 * deletion of the whole memory touches it, and each is kept per "computer". The reason fits only a
 * store whose entries lose their use when the thing they describe has ended; one that piles up a
 * history needs deletions of its own.
 */
const RUNNING = 'Only what runs now is in it.'
/**
 * For diagnostic stores. The reason doesn't by itself exempt a row from deletion: `phoneLog` holds
 * what the phones have asked, so it lists 'memory' and the text explains only why 'facts' and
 * 'asks' leave it. The other rows that use it, `judgeRecord`, `turnJournal` and `debug`, list no
 * deletion at all.
 */
const DEVELOPER = 'Only developers turn it on.'
/**
 * For choices that are undone where they were made, not by a deletion. Of the rows here that give
 * this reason only `approvals` lists a deletion: what Jarn may do without asking goes with the
 * whole memory, but stays when single facts or asks are deleted. page-keys.ts has a constant of
 * the same name and wording, which isn't shared, so new wording has to go into both.
 */
const SETTING = 'The user has set it, and takes it back there.'

/**
 * Everything that Jarn keeps in its data folder. Deletions run in this order, so that a store which repeats what
 * another one tells comes after it.
 */
export const KEPT_FILES = {
  settings: { at: 'jarn-desktop.json', holds: 'your settings', deletes: [], of: 'computer', stays: SETTING },
  privacyGate: {
    at: 'privacy-gate.json',
    holds: 'your privacy settings',
    deletes: [],
    of: 'computer',
    stays: SETTING,
  },
  log: {
    at: '',
    holds: "Jarn's log",
    deletes: ['facts', 'asks', 'memory'],
    of: 'computer',
  },
  clipboard: {
    at: '',
    holds: 'what you copied',
    deletes: ['memory'],
    of: 'record',
    stays: 'It quotes no ask.',
  },
  userFiles: {
    at: 'unfinished-writes',
    holds: 'the earlier text of files',
    deletes: [],
    of: 'computer',
    stays: RUNNING,
  },
  memory: {
    at: 'memory',
    holds: 'your memory',
    deletes: ['asks'],
    of: 'record',
    stays: 'It runs these deletions itself.',
  },
  // Before the history, which tells which of them came from the deleted asks.
  workingPaths: {
    at: 'loop',
    holds: 'the steps that worked',
    deletes: ['asks'],
    of: 'record',
    stays: 'They go with what Jarn knows of your apps and accounts.',
  },
  actionLog: { at: 'loop', holds: 'your history', deletes: ['facts', 'asks', 'memory'], of: 'record' },
  world: {
    at: 'loop',
    holds: 'what Jarn knows of your apps and accounts',
    deletes: ['facts'],
    of: 'record',
    stays: 'It follows a wipe of the memory by itself, also one from another computer.',
  },
  approvals: {
    at: 'standing-approvals.json',
    holds: 'what Jarn may do without asking',
    deletes: ['memory'],
    of: 'folder',
    stays: SETTING,
  },
  screenHistory: {
    at: 'screen-timeline',
    holds: 'your screen history',
    deletes: ['memory'],
    of: 'folder',
    stays: 'It has a switch of its own.',
  },
  taskHistory: {
    at: 'task-history.json',
    holds: 'your background tasks',
    deletes: ['asks', 'memory'],
    of: 'record',
    stays: ORDERED,
  },
  taskReports: {
    at: 'reports',
    holds: 'the reports of your background tasks',
    deletes: [],
    of: 'record',
    stays: 'The reports are files that the user asked for.',
  },
  taskProcesses: {
    at: 'task-processes.json',
    holds: 'what background tasks have running',
    deletes: [],
    of: 'computer',
    stays: RUNNING,
  },
  taskMachines: {
    at: 'host-grants.json',
    holds: 'the machines that tasks may look at',
    deletes: [],
    of: 'folder',
    stays: SETTING,
  },
  jobs: { at: 'jobs.json', holds: 'your routines', deletes: ['memory'], of: 'record', stays: ORDERED },
  mailbox: {
    at: 'task-mailbox.json',
    holds: 'the questions of your background tasks',
    deletes: ['asks', 'memory'],
    of: 'record',
    stays: 'Work waits for the answers.',
  },
  operations: {
    at: 'operations.json',
    holds: 'the list of what Jarn has done',
    deletes: ['asks', 'memory'],
    of: 'record',
    stays: ORDERED,
  },
  notices: {
    at: 'notify.json',
    holds: 'your choices for notices',
    deletes: [],
    of: 'computer',
    stays: SETTING,
  },
  timers: {
    at: 'timers.json',
    holds: 'your timers and reminders',
    deletes: [],
    of: 'record',
    stays: ORDERED,
  },
  headsUps: {
    at: 'heads-ups.json',
    holds: 'the meetings that Jarn has announced',
    deletes: [],
    of: 'computer',
    stays: 'It keeps a meeting from being announced twice.',
  },
  rooms: {
    at: 'rooms.json',
    holds: 'which apps you use together',
    deletes: ['memory'],
    of: 'computer',
    stays: DESCRIBES,
  },
  workspaces: {
    at: 'workspaces.json',
    holds: 'your saved workspaces',
    deletes: [],
    of: 'folder',
    stays: SETTING,
  },
  webAnswers: {
    at: 'quick-answers-cache.json',
    holds: 'the latest answers from the web',
    deletes: ['asks', 'memory'],
    of: 'computer',
    stays: 'It holds public pages.',
  },
  appLessons: {
    at: 'app-lessons.json',
    holds: 'what Jarn has learnt about your apps',
    deletes: ['memory'],
    of: 'computer',
    stays: DESCRIBES,
  },
  appKnowledge: {
    at: 'atlas',
    holds: 'what Jarn knows of your apps',
    deletes: ['memory'],
    of: 'computer',
    stays: DESCRIBES,
  },
  projects: {
    at: 'projects.json',
    holds: 'your projects',
    deletes: ['memory'],
    of: 'folder',
    stays: ORDERED,
  },
  projectPlans: {
    at: 'project-plans.json',
    holds: 'the plans of your projects',
    deletes: ['memory'],
    of: 'record',
    stays: ORDERED,
  },
  projectFolders: {
    at: 'background-projects.json',
    holds: 'the folders of your projects',
    deletes: [],
    of: 'computer',
    stays: DESCRIBES,
  },
  projectFixes: {
    at: 'project-fixes',
    holds: 'the files before a repair',
    deletes: [],
    of: 'computer',
    stays: 'The user may take the repair back.',
  },
  openedFolders: {
    at: 'opened-folders.json',
    holds: 'the folders that you opened to Jarn',
    deletes: [],
    of: 'computer',
    stays: DESCRIBES,
  },
  sessionNames: {
    at: 'session-names.json',
    holds: 'the names of your coding sessions',
    deletes: ['memory'],
    of: 'folder',
    stays: 'It names sessions that the user still has.',
  },
  officialDocs: {
    at: 'official-docs.json',
    holds: 'the setup steps of tools',
    deletes: [],
    of: 'computer',
    stays: 'It holds public pages.',
  },
  crews: {
    at: 'crews',
    builds: true,
    holds: 'your crews',
    deletes: ['memory'],
    of: 'record',
    stays: ORDERED,
  },
  tasks: {
    at: 'tasks',
    builds: true,
    holds: 'the work of your background tasks',
    deletes: [],
    of: 'record',
    stays: 'Each folder goes with its task.',
  },
  simulatorAgent: {
    at: 'simulator-agent',
    builds: true,
    holds: 'the program that uses simulated iPhones',
    deletes: [],
    of: 'computer',
    stays: DESCRIBES,
  },
  ownBrowser: {
    at: 'browser',
    holds: "the sign-ins of Jarn's own browser",
    deletes: ['memory'],
    of: 'folder',
    stays: 'The user signed in there for work to come.',
  },
  workerWindows: {
    at: 'worker-windows.json',
    holds: 'the browser windows of background tasks',
    deletes: [],
    of: 'computer',
    stays: RUNNING,
  },
  launchedFirefox: {
    at: 'launched-firefox.json',
    holds: 'the browser that Jarn has opened',
    deletes: [],
    of: 'computer',
    stays: RUNNING,
  },
  connectors: {
    at: 'connectors.json',
    holds: 'your connected services',
    deletes: [],
    of: 'record',
    stays: SETTING,
  },
  addedServers: {
    at: 'connector-servers.json',
    holds: 'the servers that you added',
    deletes: [],
    of: 'folder',
    stays: SETTING,
  },
  serviceChanges: {
    at: 'connector-changes.json',
    holds: 'the services in which Jarn may change something',
    deletes: [],
    of: 'record',
    stays: SETTING,
  },
  phone: { at: 'phone-companion.json', holds: 'your phones', deletes: [], of: 'folder', stays: SETTING },
  phoneLog: {
    at: 'phone-activity.log',
    holds: 'what your phones have asked',
    deletes: ['memory'],
    of: 'computer',
    stays: DEVELOPER,
  },
  taskView: {
    at: 'task-view.json',
    holds: 'the place of the task window',
    deletes: [],
    of: 'computer',
    stays: DESCRIBES,
  },
  permissions: {
    at: 'permission-memory.json',
    holds: 'the permissions of the system',
    deletes: [],
    of: 'computer',
    stays: DESCRIBES,
  },
  menus: {
    at: 'ui-map.json',
    holds: 'the menus of your apps',
    deletes: [],
    of: 'computer',
    stays: DESCRIBES,
  },
  inputDelivery: {
    at: 'input-delivery.json',
    holds: 'how your apps take input',
    deletes: [],
    of: 'computer',
    stays: DESCRIBES,
  },
  unsentEvents: {
    at: 'jarn-unsent-events.json',
    holds: 'usage counts that were not sent yet',
    deletes: [],
    of: 'computer',
    stays: 'It quotes no ask.',
  },
  exitMarkers: { at: 'exit-markers', holds: 'how Jarn ended', deletes: [], of: 'computer', stays: RUNNING },
  judgeRecord: {
    at: 'judge-dataset',
    holds: 'the decisions of the judge',
    deletes: [],
    of: 'computer',
    stays: DEVELOPER,
  },
  turnJournal: {
    at: 'turn-journal',
    holds: 'the journal of the hands',
    deletes: [],
    of: 'computer',
    stays: DEVELOPER,
  },
  debug: {
    at: 'debug',
    holds: 'the token of the debug server',
    deletes: [],
    of: 'computer',
    stays: DEVELOPER,
  },
  ownService: {
    at: 'service',
    holds: "the data of Jarn's own service",
    deletes: [],
    of: 'record',
    stays: 'The service deletes from it what it is asked to.',
  },
} as const satisfies Record<string, KeptRow>

/**
 * The exact names of the rows, not just any string. This works because the table is declared with
 * `as const satisfies`, which checks each row but keeps the literal keys; annotated as a
 * `Record<string, KeptRow>` it would make this type plain `string`, and a misspelt name would
 * compile. A new row joins the union by itself, so a `Record` keyed by this type fails to compile
 * until it has an entry for that row. The type carries no order; that comes from the table, whose
 * keys are listed as written. For 'facts' that gives `log`, `actionLog`, `world`.
 */
export type KeptName = keyof typeof KEPT_FILES
