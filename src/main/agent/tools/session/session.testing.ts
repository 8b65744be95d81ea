/*
 * Builds the session tool over in-memory fakes, so that a test can drive it without a real
 * terminal. One call makes fresh handles, three session rows and two lists that record what was
 * typed and what was asked; the fakes fill the lists while the tool runs, and the test reads them
 * afterwards. The returned helpers wrap a partial step in a full context that carries the same
 * rows. Overrides from the test are spread last, so they replace the defaults.
 */
import { vi } from 'vitest'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import type { SessionRow } from '../../../../shared/loop/situation.ts'
import { testReader } from '../../../safety/blocked-folders/folder-reader.testing.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { Handles } from '../../names/handles.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import type { SessionToolDeps, TabWork } from './deps.ts'
import { sessionTool } from './session-tool.ts'

interface Given {
  /** What the tab shows at each read; the last text stays. */
  screens?: (string | null)[]
  /** The shell's tab belongs to a terminal that can't be scripted. */
  isUnscripted?: boolean
  /** The thread of Codex, when Jarn knows it. */
  thread?: string
  deps?: Partial<SessionToolDeps>
  work?: Partial<TabWork>
}

/** The session tool over scripted tabs: s1 is a shell, s2 runs Claude Code and s3 runs Codex. */
export function sessionForTests({ screens = [''], isUnscripted, thread, deps, work }: Given = {}) {
  const handles = new Handles()
  handles.beginAsk()
  // The tty, agent and thread go only into the handle, not into the returned row, so the tool has
  // to look them up by id. Number 2 gives the folder /Users/a/code/p2 and the tty /dev/ttys002.
  const rowOf = (kind: string, number: number): SessionRow => {
    const tab = { app: 'Terminal', cwd: `/Users/a/code/p${number}` }
    // Spreading false adds no key, so an unscripted shell gets a handle without any tty.
    const tty = !(isUnscripted && kind === 'shell') && { tty: `/dev/ttys00${number}` }
    const agent = kind === 'shell' ? {} : { agent: kind }
    // With thread "t", Codex gets "t" itself and Claude Code gets "t-2", so the two never share a
    // session id.
    const session =
      kind !== 'shell' && thread ? { sessionId: kind === 'codex' ? thread : `${thread}-${number}` } : {}
    const id = handles.idFor('s', { kind: 'session', ...tab, ...agent, ...session, ...tty })
    return { id, kind, state: 'open', ...tab }
  }
  const sessions = ['shell', 'claude-code', 'codex'].map((kind, index) => rowOf(kind, index + 1))
  // Several fakes push here, so the entries stand in the order of the calls. push returns the new
  // length, at least 1, so the fakes that test it report success.
  const typed: string[] = []
  const questions: string[] = []
  const tabWork = {
    commandPolicy: vi.fn<TabWork['commandPolicy']>(async () => ({ verdict: 'allow', reason: '' })),
    idleShellIn: vi.fn<TabWork['idleShellIn']>(async () => undefined),
    folderOf: vi.fn<TabWork['folderOf']>(async ({ cwd = '' }) => cwd),
    runInShell: vi.fn<TabWork['runInShell']>(async (_tab, _folder, line) =>
      typed.push(line) ? 'ok' : 'error',
    ),
    newShellTab: vi.fn<TabWork['newShellTab']>(async () => ({
      ok: true,
      tty: '/dev/ttys009',
      app: 'Terminal',
    })),
    noteRunning: vi.fn<TabWork['noteRunning']>(),
    noteEnded: vi.fn<TabWork['noteEnded']>(),
    handOff: vi.fn<TabWork['handOff']>(async () => ({
      ok: true,
      tty: '/dev/ttys009',
      app: 'Terminal',
      inOpenTab: false,
      isRunning: true,
    })),
    ...work,
  }
  // Wrapped after the overrides are merged, so a plain handOff given in work is recorded too, and
  // the returned mock is the one that the tool calls.
  const handOff = vi.fn(tabWork.handOff)
  const tool = sessionTool(
    {
      system: 'darwin',
      home: '/Users/a',
      work: () => ({ ...tabWork, handOff }),
      isBlockedPath: () => false,
      folders: testReader(),
      projectByName: async (name) => `/Users/a/code/${name}`,
      // Reads of all tabs share one queue: screens "a", "b" give "a", "b", "b". The list needs at
      // least one entry, and the caller's own array is used up.
      readTty: async () => (screens.length > 1 ? screens.shift()! : screens[0]!),
      readText: async () => null,
      pasteToTerminal: async (_tab, line) => (typed.push(line) ? 'ok' : 'missing'),
      tabIdle: async () => true,
      programIn: async () => 'npm',
      interrupt: async () => typed.push('Control+C') > 0,
      serverIn: () => undefined,
      serving: async () => false,
      hasKeyboard: async () => true,
      typeIntoAgent: async (_tab, _agent, text) => (typed.push(text) ? 'sent' : 'missing'),
      async sendFollowUp() {},
      focus: async () => ({ ok: true }),
      briefPolicy: (command) => ({ verdict: 'allow', reason: '', command }),
      agentPresent: async () => true,
      ghUser: async () => null,
      // Resolves at once, so polling code runs without real pauses; a loop that counts its pauses
      // still comes to an end.
      sleep: async () => true,
      ...deps,
    },
    handles,
  )

  function contextOf(
    said: string,
    step: Partial<LoopStep>,
    answer?: boolean | null,
    more?: Partial<ToolRunContext>,
  ): ToolRunContext {
    return {
      ask_id: 'a',
      situation: { ...bareSituation('a', { said, via: 'typed' }, [], 'now'), sessions },
      signal: new AbortController().signal,
      saveArtifact: async () => '',
      batch: [],
      step: {
        id: 'x',
        tool: 'session',
        uses: [],
        after: [],
        wait_for: [],
        done_when: [],
        input: {},
        effect: 'change',
        channel: 'gui',
        ...step,
      },
      ...(answer !== undefined && {
        // The method exists only when an answer was passed. Null counts as an answer, while
        // undefined leaves the context with no way to ask.
        async confirm(question: string) {
          questions.push(question)
          return answer
        },
      }),
      ...more,
    }
  }
  const run = (...given: Parameters<typeof contextOf>) => tool.run(contextOf(...given))
  async function precheck(said: string, step: Partial<LoopStep>) {
    // The step is taken from the built context, so precheck sees the defaults merged in, as run
    // does.
    const context = contextOf(said, step)
    return tool.precheck?.(context.step, context)
  }
  return { run, precheck, typed, questions, handOff }
}
