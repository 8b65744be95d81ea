/*
 * Runs a shell command in a terminal tab and reports what became of it, or just opens a tab when
 * there is no command. A dev server that already answers is reported instead of started again.
 * Otherwise the command goes through the gate, then to a matching open tab, then to an idle shell
 * in the folder, and last to a new tab. Whichever tab takes it, the same report follows the screen
 * until the command serves, ends or outlasts the wait.
 */
import { isDevServerCommand, isOpenEnded } from '../../../coding/command-watch/command-kind.ts'
import { extractDevServerUrl } from '../../../coding/dev-servers/server-url.ts'
import type { AgentTab } from '../../../coding/session-work/typing.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { Handles } from '../../names/handles.ts'
import { lastSegment } from '../../names/path-key.ts'
import type { SessionToolDeps, ShellPlace, TabWork } from './deps.ts'
import { startFolder } from './folder.ts'
import { refusal } from './gates/refusal.ts'
import { shellGate } from './gates/shell-gate.ts'
import type { SessionMemory } from './memory.ts'
import { runningNote } from './replies.ts'
import { newSince, printed } from './screen-text.ts'
import { startMatch } from './targets/start-match.ts'

/**
 * With a pause of 500 ms this allows at most 40 polls, and fewer when the reads are slow.
 */
const SERVER_WAIT_MS = 20_000
const SERVER_POLL_MS = 500

interface StartedShell {
  id: string
  tty: string
  app: string
  folder: string
  command: string
  reused: boolean
  startedAt: number
  /** What the tab showed before the command. */
  before: string
}

/**
 * An ended command has no url, because the watch stops testing for an end once an address was
 * printed. Waiting covers both a timeout and a cancel.
 */
type Watched =
  | { kind: 'serving'; url: string; text: string }
  | { kind: 'ended'; text: string }
  | { kind: 'waiting'; text: string; url?: string }

type WatchDeps = Pick<SessionToolDeps, 'readTty' | 'tabIdle' | 'serving' | 'sleep'>

/**
 * Drops whitespace, quotes and backslashes, so a command still matches its echo when the terminal
 * wraps the line: both npm run "dev" and a wrapped npm run dev become npmrundev.
 */
const compact = (text: string) => text.replace(/[\s'"\\]+/g, '')

/** Whether anything follows the command on the screen. A new shell echoes its line before it is ready to run it. */
function hasRun(text: string, command: string): boolean {
  // For the command npm test, the screen "$ npm test" becomes "$npmtest": the match starts at 1
  // and 1 + 7 equals the length 8, so nothing has followed yet. With "ok" on the next line the
  // length is 10, and the command counts as run. If the echo is not found, any text at all counts.
  const [shown, line] = [compact(text), compact(command)]
  const at = shown.lastIndexOf(line)
  return at < 0 ? shown !== '' : at + line.length < shown.length
}

/** Follows a command until it ends, or until the address that it prints answers. */
async function watchStarted(
  deps: WatchDeps,
  { tty, app, command, before }: StartedShell,
  signal: AbortSignal,
): Promise<Watched> {
  let text = ''
  let url: string | undefined
  const startedAt = Date.now()
  // On a busy computer the reads take longer than the pauses.
  for (let waited = 0; Math.max(waited, Date.now() - startedAt) < SERVER_WAIT_MS; waited += SERVER_POLL_MS) {
    // A false result ends the watch early, and the caller then gets the state seen so far as
    // waiting.
    if (!(await deps.sleep(SERVER_POLL_MS, signal))) break
    const screen = await deps.readTty(tty, app).catch(() => null)
    // A failed read keeps the text of the round before, so one bad read does not lose the output.
    if (screen !== null) text = newSince(before, screen)
    // An address once seen is kept, even when a later screen no longer shows it.
    url = extractDevServerUrl(text)?.url ?? url
    if (url && (await deps.serving(url).catch(() => false))) return { kind: 'serving', url, text }
    // An idle tab alone does not prove an end, since a new shell is idle before it runs its line;
    // hasRun rules that out.
    if (!url && hasRun(text, command) && (await deps.tabIdle(tty))) return { kind: 'ended', text }
  }
  return { kind: 'waiting', text, ...(url && { url }) }
}

async function reportStarted(
  deps: SessionToolDeps,
  work: TabWork,
  signal: AbortSignal,
  started: StartedShell,
): Promise<ToolReceipt> {
  const { id, tty, app, folder, command, reused, startedAt } = started
  const where = `${reused ? 'the open' : "Jarn's own new"} Terminal tab ${id} in ${folder}`
  const base = { ok: true, reused } as const
  const data = { id, path: folder }
  // Without a command there is only the tab to look for.
  if (!command) return { ...base, data: { ...data, focused: true }, out: `opened ${where}` }
  const line = `"${command}"`
  const watched = await watchStarted(deps, started, signal)
  const { text } = watched
  if (watched.kind === 'serving')
    return {
      ...base,
      data: { ...data, url: watched.url, serving: true, task_state: 'serving' },
      out: `${line} runs in ${where}; it serves ${watched.url} (the port answers). ${howToShow(watched.url)}`,
    }
  if (watched.kind === 'ended') {
    // The exit code may be unknown, because tabExit is optional and can fail. Zero is falsy, so it
    // is tested apart: 1 gives "ended with exit code 1", 0 gives "finished (exit 0)", and unknown
    // gives just "finished".
    const code = await deps.tabExit?.(tty).catch(() => null)
    const how = code ? `ended with exit code ${code}` : code === 0 ? 'finished (exit 0)' : 'finished'
    return {
      ...base,
      data: { ...data, task_state: 'read', exit_code: code ?? null },
      out: `${line} ran in ${where} and ${how}. Its output:\n${printed(id, text)}`,
    }
  }
  // Only a command that printed no address and is not open-ended is noted as running, as it is the
  // kind whose end can be waited for.
  const isFollowed = !watched.url && !isOpenEnded(command)
  if (isFollowed) work.noteRunning({ tty, app, command, project: lastSegment(folder), startedAt })
  const seen = watched.url
    ? `it printed ${watched.url} but the port does not answer yet`
    : 'no local URL in its output yet'
  return {
    ...base,
    data: {
      ...data,
      ...(watched.url && { url: watched.url }),
      ...(isFollowed && { task_state: 'read', is_running: true }),
    },
    out: `${line} is running in ${where}; ${seen}. ${runningNote(id, isFollowed)} Output so far:\n${printed(id, text)}`,
  }
}

const howToShow = (url: string) => `Show it: open ${url} in a new tab of the default browser, then look.`

/** Runs a command in the idle shell that stands in its folder, or in a new tab. */
export async function startShell(
  deps: SessionToolDeps,
  memory: SessionMemory,
  handles: Handles,
  context: ToolRunContext,
): Promise<ToolReceipt> {
  const { ask_id: askId, step, situation, signal } = context
  const command = step.text?.trim() ?? ''
  const place = await startFolder(deps, context, false)
  if (typeof place !== 'string') return place
  const folder = place
  // The known server is looked up only for a dev server command without input.new, so input.new
  // forces a second server.
  const served = isDevServerCommand(command) && step.input.new !== true && deps.serverIn(folder)
  // A known address counts only if it answers now; a failed check is taken as no answer, and the
  // start goes on.
  if (served && (await deps.serving(served).catch(() => false)))
    return {
      ok: true,
      reused: true,
      data: { path: folder, url: served, serving: true },
      out: `a dev server of ${folder} runs already and serves ${served}; nothing new was started. ${howToShow(served)} If another server is meant, start it with input.new.`,
    }
  // An empty command skips the gate, since it only opens a tab.
  const refused = command && (await shellGate(deps, memory, context, command, { folder }))
  if (refused) return refused
  if (signal.aborted) return { ok: false, error: 'cancelled' }

  const work = deps.work(askId)
  const shells = situation.sessions.filter(({ kind, cli }) => kind === 'shell' && !cli)
  // A target that the handles don't know is dropped, so the match rests on the kind and folder
  // alone.
  const query = { id: handles.get(step.target ?? '') ? step.target : undefined, kind: 'shell', cwd: folder }
  const match = step.input.new === true ? undefined : startMatch(query, shells, deps.home)
  const named = match?.kind === 'one' ? handles.get(match.id) : undefined
  // Stays undefined when the match isn't a single session, yet the idle shell of the folder is
  // still tried below.
  const open = named?.kind === 'session' ? named : undefined

  /** Runs the command in an open tab. Returns undefined when that did not take the line. */
  async function runIn(tab: AgentTab & ShellPlace): Promise<ToolReceipt | undefined> {
    const { tty, app } = tab
    // Must be read before the line is typed, or older output in the tab could be reported as that
    // of the command.
    const before = (await deps.readTty(tty, app).catch(() => null)) ?? ''
    const startedAt = Date.now()
    if ((await work.runInShell(tab, folder, command, signal)) !== 'ok') return undefined
    const handle = { kind: 'session', app, tty, cwd: folder } as const
    // An id that the tab already has is kept, so the conversation goes on using the same name for
    // it.
    const id = handles.find(handle) ?? handles.idFor('s', handle)
    const started = { id, tty, app, folder, command, startedAt, before, reused: true }
    return reportStarted(deps, work, signal, started)
  }

  // input.new leaves match undefined, so such a start goes straight to a new tab, as does one
  // without a command.
  if (command && match) {
    const inKnown = open?.tty ? await runIn({ tty: open.tty, app: open.app, cwd: open.cwd }) : undefined
    if (inKnown) return inKnown
    const idle = await work.idleShellIn(folder)
    // The tab that has just failed to take the line is not tried a second time.
    const inIdle = idle && idle.tty !== open?.tty ? await runIn(idle) : undefined
    if (inIdle) return inIdle
  }

  // Taken before the tab is opened, because newShellTab receives the command itself.
  const startedAt = Date.now()
  const opened = await work.newShellTab(folder, command, signal)
  if (!opened.ok)
    return opened.error === 'cancelled'
      ? { ok: false, error: 'cancelled' }
      : refusal(opened.error, `no terminal tab could be opened in ${folder}; nothing ran`)
  const { tty, app } = opened
  const id = handles.idFor('s', { kind: 'session', app, tty, cwd: folder })
  return reportStarted(deps, work, signal, {
    id,
    tty,
    app,
    folder,
    command,
    startedAt,
    before: '',
    reused: false,
  })
}
