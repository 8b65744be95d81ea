import type { OperatingSystem, SystemName } from '../../../platform/operating-system.ts'
import { localizeOwnLine } from '../../../shared/island/platform-wording.ts'
import type { Environment } from '../blocked-folders/windows-paths.ts'
import type { PolicyContext, PolicyState, Setting } from './context.ts'
import { createDisk } from './places/disk.ts'
import { allWords, parse, simpleCommand } from './shell/parse.ts'
import { plainWord, programName, quoteArg } from './shell/word.ts'
import { isReadByShell, type TerminalCall, type TerminalSessions, typedInput } from './terminal-call.ts'
import { isInterpreter, ownLine } from './tools/interpreters.ts'
import { judgeCode } from './tools/written-script.ts'
import { allow, ask, type CommandDecision, refuse, type Verdict, worst } from './verdict.ts'
import { DESTRUCTIVE_SQL, sqlIn } from './walk/prose.ts'
import { classifyProse, classifyScript, classifySimple } from './walk/script.ts'
import { shellAfter } from './walk/typed-folder.ts'

const WORDS_MAX = 400
/** It does not exist, so every real path counts as outside the task. */
const NO_WORKSPACE = '/nonexistent-task-workspace'
const WINDOWS_SHELLS = ['cmd', 'powershell'] as const
const SEARCHES_OR_PRINTS = /^(?:git|rg|grep|echo|printf)$/

interface CommandPolicyDeps {
  os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'temporaryRoots'>
  env: Environment
  blockedFolders(): readonly string[]
}

/** Rewords a reason for the platform, but not the paths and commands that it quotes. */
const localizeReason = (reason: string, platform: SystemName) =>
  reason
    .split(/(\(.*\)|"[^"]*"|`[^`]*`)/s)
    .map((piece, index) => (index % 2 === 0 ? localizeOwnLine(piece, platform) : piece))
    .join('')

/** The rules of these programs look at whose database it is, or only write the text into a file. */
const JUDGES_SQL = /^(?:sqlite3|cat|tee)$/

/** Whether all SQL of a line that deletes data belongs to a command that is judged by its place. */
function onlyOwnSqlIn(line: string): boolean {
  const holders = parse(line).filter((simple) =>
    sqlIn(
      allWords(simple)
        .flatMap(({ value, subs, body = '' }) => [value, ...subs, body])
        .join('\n'),
    ),
  )
  const names = holders.map(({ words }) => programName(words[0]?.value))
  return names.length > 0 && names.every((name) => JUDGES_SQL.test(name) || isInterpreter(name))
}

const OWN_FILES_MAX = 500

export type CommandPolicy = ReturnType<typeof createCommandPolicy>

/** Answers allow, ask or refuse for a command before it runs. It reads files, and runs nothing. */
export function createCommandPolicy({ os, env, blockedFolders }: CommandPolicyDeps) {
  const linksToHome = new Map<string, string | null>()
  const ownFiles = new Set<string>()
  const settingOf = (context: PolicyContext): Setting => ({
    ...context,
    blocked: context.blocked ?? blockedFolders(),
    platform: context.platform ?? os.name,
    home: os.homeFolder,
    ownFiles,
    tempRoots: os.temporaryRoots,
    fullEnv: Object.assign(Object.create(null), env, context.env),
    disk: createDisk({ home: os.homeFolder, linksToHome, writtenBefore: context.written }),
    budget: { words: WORDS_MAX },
  })

  const start = (context: PolicyContext, state?: Partial<PolicyState>) => ({
    context: settingOf(context),
    state: { cwd: context.cwd ?? context.workspace, cwdUnknown: context.cwdUnknown, depth: 0, ...state },
  })

  const decision = (
    verdict: Verdict,
    command: string,
    { platform = os.name }: PolicyContext,
  ): CommandDecision => ({
    ...verdict,
    command,
    reason: localizeReason(verdict.reason, platform),
  })

  /** From now on the file is judged by its text where it is run, like code that a line brings along. */
  function noteOwnFile(path: string): void {
    ownFiles.delete(path)
    ownFiles.add(path)
    const [oldest] = ownFiles
    if (ownFiles.size > OWN_FILES_MAX) ownFiles.delete(oldest!)
  }

  /** A command that runs without a shell. Each argument is one literal word. */
  function classifyCommand(
    command: string,
    args: readonly string[],
    context: PolicyContext,
  ): CommandDecision {
    const text = command.trim()
    const shown = [text, ...args.map(quoteArg)].join(' ')
    const verdict = /\s/.test(text)
      ? classifyScript(shown, start(context))
      : classifySimple([simpleCommand([text, ...args].map(plainWord))], 0, start(context))
    return decision(verdict, shown, context)
  }

  function judgeLine(line: string, context: PolicyContext, state?: Partial<PolicyState>): Verdict {
    const runsSql =
      sqlIn(line) &&
      !SEARCHES_OR_PRINTS.test(programName(parse(line.slice(0, 500))[0]?.words[0]?.value)) &&
      !(context.sourcePath !== undefined && onlyOwnSqlIn(line))
    // The terminal may run either shell, so the line must be harmless in both.
    const shells = (context.platform ?? os.name) === 'win32' ? WINDOWS_SHELLS : [undefined]
    const readings: Partial<PolicyState>[] = shells.map((shell) => ({ ...state, shell }))
    if (line.includes('#')) readings.push({ ...readings[0], hashIsText: true })
    const starts = readings.map((reading) =>
      start(
        context,
        context.sourcePath === undefined ? reading : { ...ownLine(context.workspace), ...reading },
      ),
    )
    const verdicts = starts.map((each) => classifyScript(line, each))
    for (const { disk } of starts.map((each) => each.context))
      for (const file of disk.written()) {
        context.written?.add(file)
        if (context.sourcePath === undefined) noteOwnFile(file)
      }
    const files = starts[0]!.context.disk.changed()
    return {
      ...worst(runsSql ? refuse(DESTRUCTIVE_SQL) : allow(), ...verdicts),
      ...(files.length > 0 && { files }),
    }
  }

  /** A line that a console of JavaScript or Python may run. Many programs open one, so it is read as both. */
  function judgeTypedCode(line: string, earlier: string, context: PolicyContext): Verdict {
    const where = start(context)
    const code = { text: earlier + line, from: earlier.length, file: context.workspace }
    const judge = (script: string) => classifyScript(script, start(context))
    return worst(
      ...(['python', 'javascript'] as const).map((language) =>
        judgeCode([{ ...code, language }], where, judge),
      ),
    )
  }

  return {
    noteOwnFile,
    classifyCommand,
    classifyShell: (line: string, context: PolicyContext) =>
      decision(judgeLine(line, context), line.trim(), context),

    /** Prose or source code that may name commands. */
    classifyText(text: string, context: PolicyContext = { workspace: NO_WORKSPACE }): CommandDecision {
      const found = classifyProse(text, settingOf(context), 0)
      return decision(found, found.command, context)
    },

    /** Undefined for a call that needs no decision. */
    terminalCallDecision(
      call: TerminalCall,
      context: PolicyContext,
      sessions: TerminalSessions,
    ): CommandDecision | undefined {
      if (call.action === 'start') return classifyCommand(call.command ?? '', call.args ?? [], context)
      const typed = call.action === 'input' && typedInput(call, sessions)
      if (!typed) return undefined
      const { sessionId = '' } = call
      const line = typed.line.trim()
      if (!isReadByShell(call, line, sessions)) {
        const found = classifyProse(line, settingOf(context), 0)
        if (found.matched === 'command') return decision(found, found.command, context)
        const acts = judgeTypedCode(line, sessions.code?.(sessionId) ?? '', context)
        return acts.verdict === 'allow' ? undefined : decision(acts, line, context)
      }
      const doubt = typed.doubt ? ask(typed.doubt) : allow()
      const destination = sessions.remote(sessionId)
      const remotes = [destination, sessions.typedRemote?.(sessionId)].flatMap((each) =>
        each ? classifyCommand('ssh', [each, line], context) : [],
      )
      // The shell of a task begins in its copy, and goes where the earlier lines have led it.
      const typedState = () =>
        context.sourcePath === undefined
          ? { cwdUnknown: true }
          : shellAfter(sessions.code?.(sessionId) ?? '', start(context, ownLine(context.workspace)))
      const cwd = sessions.folder?.(sessionId)
      const local = destination ? allow() : judgeLine(line, context, cwd ? { cwd } : typedState())
      return decision(worst(local, ...remotes, doubt), remotes.at(-1)?.command ?? line, context)
    },
  }
}
