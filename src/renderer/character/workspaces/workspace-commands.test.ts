import { expect, test } from 'vitest'
import type { SavedWorkspace, WorkspacePickResult } from '../../../shared/workspaces/workspaces.ts'
import type { CommandHost, WorkspacesBridge } from './command-host.ts'
import { PENDING_NAME_MS } from './pending-name.ts'
import { bridgeForTests, hostForTests, testWindow, testWorkspace } from './restore.testing.ts'
import { createWorkspaceCommands } from './workspace-commands.ts'

function commandsForTests(names: string[], more: WorkspacesBridge = {}, hostMore: Partial<CommandHost> = {}) {
  const saved = names.map((name) => testWorkspace(name))
  const saves: [string, string[] | undefined][] = []
  const clock = { now: 0 }
  const jarn = bridgeForTests(saved, {
    async workspacesSave(name, apps) {
      saves.push([name, apps])
      return { ok: true, workspace: testWorkspace(name) }
    },
    workspacesPreview: async () => ['Notes', 'Files'],
    ...more,
  })
  const commands = createWorkspaceCommands({ jarn, now: () => clock.now, sleep: async () => {} })
  const { host, told, questions } = hostForTests(hostMore)
  return {
    // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
    ...commands,
    saved,
    saves,
    clock,
    told,
    questions,
    ask: (words: string, door = false) => commands.tryWorkspaceCommand(words, host, { door }),
    /** Passes a reply on as the guide does. */
    reply: (words: string) =>
      commands.workspaceNamePending()
        ? commands.tryWorkspaceNameReply(words, () => host)
        : commands.workspaceReplacePending()
          ? commands.tryWorkspaceReplaceReply(words, () => host)
          : commands.tryWorkspacePickReply(words, () => host),
  }
}

const pick = (picked: Partial<WorkspacePickResult>): WorkspacesBridge => ({
  workspacesPick: async () => ({ available: true, cancelled: false, apps: [], names: [], ...picked }),
})

test.each([
  [[], ['No workspaces saved yet.', 'No workspaces yet. Say "save this as a workspace" to make one.']],
  [
    ['Thesis'],
    [
      'You have one workspace.',
      'You have 1 workspace: Thesis. Say "open my Thesis workspace" to bring one back.',
    ],
  ],
  [
    ['Thesis', 'Mail', 'Work'],
    [
      'You have 3 workspaces.',
      'You have 3 workspaces: Thesis, Mail and Work. Say "open my Thesis workspace" to bring one back.',
    ],
  ],
])('lists %j', async (names, lines) => {
  const { ask, told } = commandsForTests(names)
  expect(await ask('what workspaces do I have?')).toBe(true)
  expect(told).toEqual(lines)
})

test('silently asks for a missing name, and saves what was chosen', async () => {
  const { ask, reply, questions, saves, told, workspaceQuestionPending } = commandsForTests(
    [],
    pick({ apps: ['notes', 'music'], names: ['Notes', ''] }),
  )
  expect(await ask('save this as a workspace', true)).toBe(true)
  expect(await reply('save this as a workspace')).toBe(true)
  const held = { spoken: '', holdMs: PENDING_NAME_MS, members: ['Notes', 'music'] }
  expect(questions).toEqual([
    { question: 'What should I call it?', ...held },
    { question: 'Say just the name, like "mobile app".', ...held },
  ])
  expect(await reply('call it mobile app')).toBe(true)
  expect(saves).toEqual([['mobile app', ['notes', 'music']]])
  expect(told).toEqual(['Saved "mobile app", but I could not see anything open to put in it.'])
  expect(workspaceQuestionPending()).toBe(false)
})

test('drops the name question when the user turns to something else', async () => {
  const { ask, reply, clock, told, saves, workspaceNamePending } = commandsForTests([])
  await ask('save this as a workspace')
  expect(await reply('what’s the weather?')).toBe(false)
  expect(workspaceNamePending()).toBe(false)

  await ask('save this as a workspace')
  clock.now += PENDING_NAME_MS + 1
  expect(workspaceNamePending()).toBe(false)
  expect(await reply('mobile app')).toBe(false)

  await ask('save this as a workspace')
  for (let again = 0; again < 3; again++) expect(await reply('save this as a workspace')).toBe(true)
  expect(told).toEqual(['Say "save this as my mobile app workspace" instead.'])
  expect([saves, workspaceNamePending()]).toEqual([[], false])
})

test.each([
  ['yes, replace it', true, [['Thesis', undefined]]],
  ['Keep it', true, []],
  ['open Slack', false, []],
])('asks before it replaces a workspace, and takes “%s” as an answer: %s', async (answer, isTaken, saved) => {
  const { ask, reply, saves, questions } = commandsForTests(['thesis'])
  await ask('save this as my Thesis workspace', true)
  expect(saves).toEqual([])
  expect(questions).toMatchObject([{ question: 'Replace your thesis workspace with what is open now?' }])
  expect(await reply(answer)).toBe(isTaken)
  expect(saves).toEqual(saved)
})

test.each([
  ['the name that was said', ['No, call it Thesis 2']],
  ['a name that it asks for', ['Another name.', 'Thesis 2']],
  ['a name that it asks for after other words for that', ['under a new name', 'Thesis 2']],
])('saves the picked windows under another name than the one that is taken: %s', async (_, replies) => {
  const { ask, reply, renewQuestion, saves } = commandsForTests(
    ['Thesis'],
    pick({ apps: ['Notes'], names: ['Notes'] }),
  )
  await ask('save this as my Thesis workspace', true)
  renewQuestion('Another name')
  for (const words of replies) expect(await reply(words)).toBe(true)
  expect(saves).toEqual([['Thesis 2', ['Notes']]])
})

test('opens and deletes a workspace whose name holds a command or a connective', async () => {
  const { ask, saved, told } = commandsForTests(['Remove backgrounds', 'Trip to Oslo', 'Delete old files'])
  expect(await ask('open my Remove backgrounds workspace', true)).toBe(true)
  expect(await ask('open my Trip to Oslo workspace', true)).toBe(true)
  expect(told.map((line) => /your (.+) workspace/.exec(line)?.[1])).toEqual([
    'Remove backgrounds',
    'Trip to Oslo',
  ])
  expect(await ask('open my Trip to Oslo workspace and play music', true)).toBe(false)
  expect(await ask('delete my Delete old files workspace', true)).toBe(true)
  expect(saved.map(({ name }) => name)).toEqual(['Remove backgrounds', 'Trip to Oslo'])
})

test('a cancelled picker saves nothing; without one everything is saved', async () => {
  const cancelled = commandsForTests([], pick({ cancelled: true, cancelledBy: 'timeout' }))
  await cancelled.ask('save this as a workspace')
  expect(cancelled.told).toEqual(['Okay, I did not save anything.'])
  expect([cancelled.saves, cancelled.questions]).toEqual([[], []])

  const failing: WorkspacesBridge = { workspacesPick: () => Promise.reject(new Error('gone')) }
  for (const more of [pick({ available: false }), failing]) {
    const { ask, saves } = commandsForTests([], more)
    await ask('save this as my thesis workspace')
    expect(saves).toEqual([['thesis', undefined]])
  }
})

const screen = (id: number, label: string) => ({
  id,
  label,
  key: `key ${id}`,
  internal: false,
  scaleFactor: 1,
  workArea: testWindow,
  x: 0,
  y: 0,
  w: 1,
  h: 1,
})
const appOn = (name: string, id: number) => ({
  name,
  bundle: '',
  role: 'app' as const,
  windows: [{ ...testWindow, display: id, displayKey: `key ${id}` }],
})

test.each<[Partial<SavedWorkspace> | null, string]>([
  [null, 'I could not save "thesis" just now. Try again in a moment.'],
  [
    {
      apps: [appOn('Notes', 1), appOn('Safari', 1)],
      tabs: Array.from({ length: 3 }, () => ({ browser: 'Safari', url: 'https://example.org/' })),
    },
    'Saved "thesis" with 2 apps and 3 tabs. Window positions are in there too.',
  ],
  [
    { terminals: [{ app: 'Terminal', cwd: '/work', command: '' }], geometryCaptured: false },
    'Saved "thesis" with 1 terminal. I could not read window positions this time, so the layout will not come back.',
  ],
  [
    { apps: [appOn('Notes', 1), appOn('Mail', 2)], displays: [screen(1, 'Studio'), screen(2, 'Beamer')] },
    'Saved "thesis" with 2 apps. Window positions are in there too. It spans Studio and Beamer. If one of them is not connected when you open it, its windows come to the screen you have.',
  ],
  [
    { apps: [appOn('Notes', 1), appOn('Mail', 2)], displays: [screen(1, 'Studio'), screen(2, ' ')] },
    'Saved "thesis" with 2 apps. Window positions are in there too. It spans 2 screens. If one of them is not connected when you open it, its windows come to the screen you have.',
  ],
])('lists the contents after a save of %j', async (workspace, line) => {
  const { ask, told } = commandsForTests([], {
    workspacesSave: async (name) =>
      workspace ? { ok: true, workspace: testWorkspace(name, workspace) } : { ok: false, error: 'no' },
  })
  await ask('save this as my thesis workspace')
  expect(told).toEqual([line])
})

const mobiles = ['Mobile app', 'Mobile site', 'Mobile tests', 'Mobile docs', 'Mobile mail', 'Thesis']

test.each(['Work', 'Work setup', 'Back to school', 'Don’t save, delete'])(
  'opens the workspace with the quoted name “%s”',
  async (name) => {
    const { ask, told } = commandsForTests(['Work setup', 'Work', 'Back to school', 'Don’t save, delete'])
    expect(await ask(`Open my workspace “${name}”`, true)).toBe(true)
    expect(told[0]).toContain(` your ${name} workspace.`)
  },
)

test('passes on an ambiguous ask at the first check, and otherwise asks which workspace', async () => {
  const { ask, reply, questions, told, workspacePickPending } = commandsForTests(mobiles)
  expect(await ask('open my mobile workspace', true)).toBe(false)
  expect(await ask('open my mobile workspace')).toBe(true)
  expect(questions).toEqual([
    {
      question: 'Which workspace?',
      spoken: expect.stringMatching(/^Which one, Mobile \w+, Mobile \w+, Mobile \w+ or Mobile \w+\?$/),
      holdMs: PENDING_NAME_MS,
      choices: questions[0]!.choices,
    },
  ])
  expect(questions[0]!.choices!.length).toBe(4)
  const [choice] = questions[0]!.choices!
  expect(await reply(`the ${choice!.toLowerCase()} one, please`)).toBe(true)
  expect(told).toEqual([expect.stringContaining(`${choice} workspace`)])
  expect(workspacePickPending()).toBe(false)
})

test('deletes a workspace only for its bare name, said in time', async () => {
  const { ask, reply, saved, clock, questions, told } = commandsForTests([
    'Mobile app',
    'Mobile site',
    'Phase one',
  ])
  const asks = async () => expect(await ask('delete my mobile workspace')).toBe(true)
  for (const other of [
    'how is the mobile app doing?',
    'open the mobile app on my phone',
    'no',
    'open my phase one workspace',
    '',
  ]) {
    await asks()
    expect(await reply(other)).toBe(false)
    // Any reply drops the question.
    expect(await reply('mobile app')).toBe(false)
  }
  await asks()
  clock.now += PENDING_NAME_MS + 1
  expect(await reply('mobile app')).toBe(false)
  expect(saved.length).toBe(3)

  await asks()
  expect(await reply('mobile')).toBe(true)
  expect(questions.at(-1)).toMatchObject({ question: 'Which workspace should I delete?' })
  expect(await reply('Mobile app')).toBe(true)
  expect(told).toEqual(['Deleted.', 'Deleted "Mobile app".'])
  expect(saved.map(({ name }) => name)).toEqual(['Mobile site', 'Phase one'])
})

test.each([
  ['open my mobile workspace', 'open the mobile app', 'Mobile app workspace'],
  ['open my mobile workspace', 'I would like the mobile app', 'Mobile app workspace'],
  ['open my mobile workspace', 'mobile', 'Mobile later workspace'],
  ['delete my mobile workspace', 'The mobile app workspace.', 'Deleted "Mobile app".'],
  ['delete my mobile workspace', 'app', 'Deleted "Mobile app".'],
  ['delete my mobile workspace', 'later', undefined],
  ['delete my mobile workspace', 'open the mobile app', undefined],
])('“%s” answered by “%s”', async (words, answer, line) => {
  const { ask, reply, told } = commandsForTests(['Mobile app', 'Mobile later'])
  await ask(words)
  expect(await reply(answer)).toBe(line !== undefined)
  expect(told.at(-1)).toEqual(line && expect.stringContaining(line))
})

test('deletes a workspace only for words that belong to its name', async () => {
  const { ask, saved, told } = commandsForTests(['Mobile 1', 'dev'])
  expect(await ask('delete my mobile 2 workspace', true)).toBe(false)
  await ask('delete my mobile 2 workspace')
  expect(told).toEqual(['I have no workspace called "mobile 2". You have Mobile 1 and dev.'])
  expect(await ask('delete my dev workspace', true)).toBe(true)
  expect(saved.map(({ name }) => name)).toEqual(['Mobile 1'])
})

test('does not confuse two names that differ only in the noun when deleting', async () => {
  const { ask, reply, saved } = commandsForTests(['Work', 'Work setup'])
  await ask('delete my work setup workspace')
  expect(saved.length).toBe(2)
  await reply('Work setup')
  expect(saved.map(({ name }) => name)).toEqual(['Work'])
})

test('reports a failed delete, and says nothing for a superseded one', async () => {
  const refused = commandsForTests(['Thesis'], { workspacesDelete: async () => ({ ok: false }) })
  await refused.ask('delete my thesis workspace')
  expect(refused.told).toEqual(['I could not delete that.', 'I could not delete "Thesis" just now.'])

  let stale = false
  const overtaken = commandsForTests(
    ['Thesis'],
    {
      async workspacesDelete() {
        stale = true
        return { ok: true }
      },
    },
    { stale: () => stale },
  )
  expect(await overtaken.ask('delete my thesis workspace')).toBe(true)
  expect(overtaken.told).toEqual([])
})

test('an ask that names no workspace opens the only one', async () => {
  const { ask, told, saved, questions } = commandsForTests(['Thesis'])
  expect(await ask('open my workspace')).toBe(true)
  expect(told).toEqual([expect.stringContaining('Thesis workspace')])
  saved.push(testWorkspace('Mail'))
  await ask('open my workspace')
  expect(questions).toMatchObject([{ question: 'Which workspace?', choices: ['Thesis', 'Mail'] }])
})

test.each([
  ['let’s go to the thesis', true],
  ['I have to go to the thesis', false],
])('after "Which workspace?", “%s” picks one: %s', async (words, picks) => {
  const { ask, reply } = commandsForTests(['Thesis', 'Mail'])
  await ask('open my workspace')
  expect(await reply(words)).toBe(picks)
})

test.each(['save this as my thesis workspace', 'open my mobile workspace'])(
  'on Windows “%s” is told to need a Mac',
  async (words) => {
    const { ask, told, saves, questions } = commandsForTests(mobiles, {}, { platform: 'win32' })
    expect(await ask(words)).toBe(true)
    expect([told[0], saves, questions]).toEqual(['Workspaces need a Mac for now.', [], []])
  },
)
