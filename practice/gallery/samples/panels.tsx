/*
 * Defines the gallery samples of the panel outside its questions and rich answers: at rest, in
 * use, signed out, with chips, with live work and with swapped pages. The constants at the top are
 * shared fixtures, and PANELS combines them with state, sessions, tasks, events and clicks. Within
 * an events function, emit pushes a message as the main process would, while answer registers a
 * reply for a later request. Several clicks find their target by fixture text, so the wording of a
 * title and its selector must change together.
 */
import { sampleTask } from '../../../src/renderer/island/tasks/task.testing.ts'
import { AgentPlan } from '../../../src/renderer/island/tiles/agent-plan.tsx'
import { GenerationLoader } from '../../../src/renderer/shared/icons/generation-loader.tsx'
import { ConnectorMark, MARKS } from '../../../src/renderer/shared/icons/marks/connector-mark.tsx'
import type { AgentSession } from '../../../src/shared/coding/live-work.ts'
import type { OperationOutcome } from '../../../src/shared/daily/operations.ts'
import { OPERATIONS_IPC } from '../../../src/shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import { LOOP_IPC } from '../../../src/shared/ipc/loop.ts'
import { RECEIPT } from './history.ts'
import { ConnectorViews, TaskViews } from './rich/results.tsx'
import type { Sample } from './sample.ts'

const { background, island, ptt } = IPC_DOMAIN
/**
 * The fixtures call this while the module loads, so their times are fixed from then on and grow
 * older as the gallery stays open. minutesAgo(9) lies 540,000 ms before the load.
 */
const minutesAgo = (minutes: number) => Date.now() - minutes * 60_000

/**
 * The subagents come from a list of labels, and each label is also the agentId, so labels must
 * differ. The index sets the rest: the first is done, the second alone has a current tool, and the
 * starts are 3, 2.4, 1.8 and 1.2 minutes ago. A seventh label would get a start in the future, as
 * 3 − 6 × 0.6 is below zero.
 */
const WORKING: AgentSession = {
  sessionId: 'one',
  agent: 'claude-code',
  projectPath: '/Users/ada/code/storefront',
  projectName: 'storefront',
  title: 'Fix the checkout totals',
  model: 'Opus 4.1',
  hostApp: 'Terminal',
  state: 'working',
  question: null,
  currentTool: 'Edit src/cart/totals.ts',
  firstUserAsk: 'Find out why the tax is added twice',
  lastUserAsk: 'Find out why the tax is added twice',
  lastMessage: '',
  doneSummary: '',
  turnEnded: false,
  startedAt: minutesAgo(9),
  recentActivity: [
    { at: minutesAgo(9), kind: 'tool', line: 'Grep addTax' },
    { at: minutesAgo(6), kind: 'tool', line: 'Read src/cart/totals.ts' },
    { at: minutesAgo(2), kind: 'tool', line: 'Bash Run the cart tests' },
  ],
  subagents: ['Read the tax rules', 'Check the fixtures', 'Search old orders', 'Write a test'].map(
    (label, index) => ({
      agentId: label,
      toolUseId: '',
      label,
      state: index === 0 ? 'done' : 'working',
      currentTool: index === 1 ? 'Read fixtures/orders.json' : '',
      startedAt: minutesAgo(3 - index * 0.6),
      updatedAt: minutesAgo(0),
    }),
  ),
  updatedAt: minutesAgo(0),
}

/**
 * The spread has to come first so that the fields below win. The explicit undefined for title is
 * needed, since leaving the line out would keep the checkout title, which 'panel session' uses to
 * find the other session. The copy is shallow: recentActivity is the same array in both.
 */
const WAITING: AgentSession = {
  ...WORKING,
  sessionId: 'two',
  agent: 'codex',
  projectPath: '/Users/ada/code/billing',
  projectName: 'billing',
  title: undefined,
  state: 'awaiting_input',
  question: { text: 'Run the migration now?', options: [] },
  subagents: [],
  updatedAt: minutesAgo(12),
}

const SESSIONS = [WAITING, WORKING]
/**
 * The SVG must be encoded because its fill colour contains a #, which would otherwise start a URL
 * fragment and cut the image short.
 */
const SITE_ICON = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><rect width="8" height="8" rx="2" fill="#7c3aed"/></svg>')}`
/**
 * Plays the kinds of live work that are not agent sessions: a tool in a terminal, a development
 * server and a simulator. The server and the simulator carry the project name of the WORKING
 * session, while the docs tool belongs to a project without a session.
 */
const pushLiveWork: Sample['events'] = (main) => {
  main.emit(background, 'running-tools:update', [
    {
      id: 't',
      projectPath: '/Users/ada/code/docs',
      projectName: 'docs',
      command: 'hugo',
      hostApp: 'iTerm',
    },
  ])
  // Registered before the server list goes out, so that an icon request set off by the list
  // already finds its reply.
  main.answer(background, 'jarn:liveSiteIcon', () => SITE_ICON)
  main.emit(background, 'jarn:devServers', [{ url: 'http://localhost:5173', projectName: 'storefront' }])
  main.answer(background, 'jarn:liveSimulators:list', () => [
    {
      id: 's',
      name: 'iPhone 16',
      runtime: 'iOS 18 2',
      platform: 'ios',
      state: 'running',
      projectName: 'storefront',
    },
  ])
}

/**
 * Has one row for each of six statuses, and only the running row carries a detail. 'panel tabs'
 * uses it as the content of every tab it replaces.
 */
const PlanPage = () => (
  <AgentPlan
    style={{ padding: 12 }}
    title="Set up the project"
    rows={[
      { id: '1', label: 'Install the packages', status: 'done' },
      { id: '2', label: 'Create the database', status: 'running', detail: 'the migrations pass' },
      { id: '3', label: 'Add the API key', status: 'needs_you' },
      { id: '4', label: 'Seed sample data', status: 'failed' },
      { id: '5', label: 'Deploy a preview', status: 'skipped' },
      { id: '6', label: 'Open the site', status: 'queued' },
    ]}
  />
)

/**
 * Reads the names from MARKS, so a newly added mark turns up here without an edit. The extra
 * 'unknown' shows what is drawn for a name that is not among the marks. The loader's full width
 * pushes it onto a row of its own in the wrapping layout.
 */
const MarksPage = () => (
  <div style={{ display: 'flex', flexWrap: 'wrap', gap: 12, padding: 12 }}>
    {[...MARKS.keys(), 'unknown'].map((icon) => (
      <ConnectorMark key={icon} icon={icon} name={icon} />
    ))}
    <GenerationLoader label="Building the skill" style={{ width: '100%' }} />
  </div>
)

/**
 * A lead line and three headlines, split by line breaks. It serves both as a missed notification
 * and as a notice, so both samples have to cope with several lines.
 */
const HEADLINES =
  "Here are today's headlines.\nStorm in Lyon closes the airport\nTrains to Basel run again\nThe museum of tides opens on Friday"

/**
 * Fills in an outcome from its title and text. 'Timer' gives id 'Timer' and operationId
 * 'background:Timer', and spoken repeats the text. The spread comes last, so an entry can replace
 * any default, as the timer does with kind while it keeps the status 'completed'. Titles must
 * differ within a list, or ids repeat.
 */
const missed = (outcome: Partial<OperationOutcome> & { title: string; text: string }): OperationOutcome => ({
  id: outcome.title,
  operationId: `background:${outcome.title}`,
  kind: 'background-task',
  status: 'completed',
  spoken: outcome.text,
  voice: 'speak',
  at: 0,
  state: 'away',
  ...outcome,
})

const MISSED = [
  missed({
    title: 'Update the packages',
    status: 'failed',
    text: 'Update the packages failed. Two tests broke.',
  }),
  missed({
    title: 'Fix the checkout totals',
    label: 'storefront',
    status: 'waiting_for_input',
    text: 'storefront needs your input. Should the tax be rounded for each line, or once for the whole order?',
    actionTag: 'Needs review',
    why: 'You asked to hear of blockers.',
  }),
  missed({
    title: 'Timer',
    label: 'Timer',
    kind: 'notification',
    text: 'Timer: Your 8 minute timer is done.',
  }),
  missed({ title: 'Tell me the news', label: 'Tell me the news', kind: 'notification', text: HEADLINES }),
]

export const PANELS: Record<string, Sample> = {
  'panel at rest': {},
  'panel in use': {
    events(main) {
      main.answer(IPC_DOMAIN.loop, LOOP_IPC.scope, () => ({
        frontApp: 'Notes',
        otherAppsCount: 2,
        sensors: { screen: false, ax: true, mic: true },
        screenSightPaused: true,
        blockedFoldersCount: 2,
        hotConnectors: [{ id: 'linear', name: 'Linear', write: false }],
      }))
      // Follows the scope reply, so that a request made by the opening panel is answered.
      main.emit(island, 'island:expand')
    },
  },
  'panel with files': {
    state: {
      attachedFiles: [
        { id: 'a', name: 'Invoice March.pdf', size: 1 },
        { id: 'b', name: 'totals.csv', size: 1 },
      ],
    },
    events: (main) => main.emit(island, 'island:notice', 'You’re signed in as ada@example.com.'),
  },
  'panel after a task': {
    state: {
      taskReceipt: { askId: 'a', text: 'Added milk to the shopping list in Notes.', ok: true },
      lingerEndsAt: new Date(2026, 11, 29, 9, 41).getTime(),
    },
  },
  'panel after a task, with its steps': {
    state: { taskReceipt: { askId: 'a', text: 'The site asked for a phone number.', ok: false } },
    // The reply is the same whatever ask is requested. The click then opens the steps through the
    // button whose title is the receipt text above, so the two strings must stay equal.
    events: (main) => main.answer(IPC_DOMAIN.loop, LOOP_IPC.receipt, () => RECEIPT),
    clicks: ['button[title="The site asked for a phone number."]'],
  },
  'panel with chips': {
    state: {
      paused: { text: 'Empty the Trash?', confirmRunId: 'run' },
      nextAction: { label: 'Send the summary to Robin', ask: 'Send the summary to Robin' },
    },
    sessions: SESSIONS,
    events(main) {
      // The port stands both in the URL and in its own field, so a change has to touch both.
      main.emit(background, 'jarn:devServerReady', { url: 'http://localhost:5173', port: 5173 })
      // 'two' is the sessionId of WAITING, the session with an open question. The id must follow
      // if that fixture is renamed.
      main.emit(island, 'island:attention', ['two'])
      main.emit(ptt, 'ptt:health', { alive: false, reason: 'not-trusted' })
    },
  },
  'panel away list': {
    // The count of available outcomes is taken from the list, now 4, so adding an entry to MISSED
    // cannot leave it behind. With no operations, only the missed outcomes are left to show.
    events: (main) =>
      main.emit(background, OPERATIONS_IPC.update, {
        operations: [],
        outcomes: MISSED,
        available: MISSED.length,
        delivered: 0,
      }),
  },
  'panel notice of a routine': { events: (main) => main.emit(island, 'island:notice', HEADLINES) },
  'panel signed out': { signedIn: false },
  'panel sign-in': { signedIn: false, events: (main) => main.emit(island, 'island:compose') },
  'panel nothing live': { clicks: ['[data-tour="live"]'] },
  'panel live': { events: pushLiveWork, sessions: SESSIONS, clicks: ['[data-tour="live"]'] },
  'panel session': {
    events: pushLiveWork,
    sessions: SESSIONS,
    clicks: ['[data-tour="live"]', '[title^="Fix the checkout totals ·"]'],
  },
  'panel new terminal': { clicks: ['[data-tour="live"]', 'section section > [aria-expanded="false"]'] },
  'panel agents at work': {
    tasks: [
      sampleTask({ id: 'one', title: 'Fix the checkout totals', activity: 'Reads the tests' }),
      sampleTask({ id: 'two', title: 'Write the guide', status: 'waiting_for_input', question: 'For whom?' }),
    ],
  },
  'panel marks': {
    pages: { profile: MarksPage },
    // Expands the panel first, because the tab to be clicked is part of it. The click then shows
    // MarksPage, which takes the place of the profile page.
    events: (main) => main.emit(island, 'island:expand'),
    clicks: ['[data-tour="profile"]'],
  },
  'panel connector results': {
    pages: { history: ConnectorViews },
    events: (main) => main.emit(island, 'island:expand'),
    clicks: ['[data-tour="history"]'],
  },
  'panel task results': {
    pages: { history: TaskViews },
    events: (main) => main.emit(island, 'island:expand'),
    clicks: ['[data-tour="history"]'],
  },
  'panel tabs': {
    pages: Object.fromEntries(
      ['skills', 'roadmap', 'workspaces', 'history', 'profile'].map((id) => [id, PlanPage]),
    ),
    // All five tab ids lead to the same PlanPage, so the samples's content stays alike whichever
    // tab the click opens.
    events: (main) => main.emit(island, 'island:expand'),
    clicks: ['[data-tour="roadmap"]'],
  },
}
