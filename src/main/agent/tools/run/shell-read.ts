import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { workerGitEnvironment } from '../../../desktop/toolchain/child-environment.ts'
import { githubEnvironment } from '../../../desktop/toolchain/github/run-gh.ts'
import { parse } from '../../../safety/commands/shell/parse.ts'
import { programName } from '../../../safety/commands/shell/word.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { RunDeps } from './deps.ts'
import { directWords } from './direct-words.ts'
import { inferGitRepoFromContext } from './infer-repo.ts'
import { OUT_CAP, QUIET_TIMEOUT_MS, type QuietLineResult, runQuietLine } from './quiet-line.ts'

const NOT_FOUND_CODE = 127
/** A read must not run the repository's monitor command, fetch missing objects or take the index lock. */
const READ_ONLY_GIT = {
  ...workerGitEnvironment({
    'core.fsmonitor': 'false',
    'core.hooksPath': '/dev/null',
    // Otherwise git prints "ä" as "\303\244".
    'core.quotePath': 'false',
    // These would run git in former submodules, whose settings nobody has checked.
    'diff.submodule': 'short',
    'status.submoduleSummary': 'false',
  }),
  GIT_OPTIONAL_LOCKS: '0',
  GIT_NO_LAZY_FETCH: '1',
}

const notRun = (error: string, why: string): ToolReceipt => ({ ok: false, error, out: `Not run: ${why}` })

/** The folder that a line goes to before it reads, as "cd ~/shop && git log" and "git -C ~/shop log" do. */
const namedFolder = (line: string) =>
  /^(?:cd|git -C) +(?:"((?:~|\/)[^"$`]*)"|((?:~|\/)[\w./~-]*))(?= *(?:&&|;)| )/
    .exec(line)
    ?.slice(1)
    .find(Boolean)

/** The repository that a git or GitHub read runs in, or the refusal. */
export async function repoFolder(
  deps: RunDeps,
  context: ToolRunContext,
  line = '',
): Promise<string | ToolReceipt> {
  const asked = trimmedText(context.step.input.cwd) || namedFolder(line) || inferGitRepoFromContext(context)
  if (!asked) return notRun('not_found', 'name the repository in input.cwd, as a folder or a project name')
  const repo = await deps.gitRoot(asked)
  if (!repo.ok) return notRun('not_found', `${asked} is ${repo.why}`)
  const setting = await deps.riskyGitSetting(repo.root)
  return setting
    ? notRun('not_allowed', `that repository's settings can make git start other programs (${setting})`)
    : repo.root
}

async function folderFor(
  deps: RunDeps,
  programs: string[],
  context: ToolRunContext,
  line: string,
): Promise<string | ToolReceipt> {
  const asked = trimmedText(context.step.input.cwd)
  if (programs.includes('git')) return repoFolder(deps, context, line)
  if (programs.includes('gh')) {
    // Many reads of gh name their repository or need none.
    const folder = await repoFolder(deps, context, line)
    return typeof folder === 'string' || asked ? folder : deps.os.homeFolder
  }
  const folder = await deps.readableFolder(asked || '~')
  return folder.ok ? folder.root : notRun('not_allowed', `${asked} is ${folder.why}`)
}

async function runDirectly(
  { toolchain, execOut }: RunDeps,
  [program = '', ...args]: readonly string[],
  options: Parameters<RunDeps['execOut']>[3],
): Promise<QuietLineResult> {
  const result = await execOut(toolchain.resolveExecutable(program), args, QUIET_TIMEOUT_MS, options)
  return { out: cutCharsSafe(result?.out ?? '', OUT_CAP), code: result?.code ?? null, timedOut: false }
}

/**
 * Runs a line in the login shell if the policy finds that it only reads; on Windows, only git and gh, and without a
 * shell. Throws a MissingToolError.
 */
export async function shellRead(deps: RunDeps, line: string, context: ToolRunContext): Promise<ToolReceipt> {
  const { os, toolchain } = deps
  const direct = os.name === 'win32' ? directWords(line) : undefined
  if (direct === null)
    return notRun(
      'unsupported',
      'on Windows, run reads only ports, processes, memory, disks, docker, names, and one plain git or gh command',
    )
  await toolchain.primeLoginPath()
  const commands = parse(line)
  const programs = commands.map((command) => programName(command.words[0]?.value))
  const needsRepo = /^git (?:--)?version$/.test(line) ? [] : programs

  const folder = await folderFor(deps, needsRepo, context, line)
  if (typeof folder !== 'string') return folder
  const { verdict, reason, blocked } = deps.judgeRead(context.ask_id, line, folder)
  if (verdict !== 'allow')
    return notRun(
      'not_allowed',
      `that command ${reason}.${blocked ? '' : ' run only reads; do anything else another way.'}`,
    )
  // Without the Command Line Tools, /usr/bin/git would open their installer.
  if (programs.includes('git')) toolchain.resolveExecutable('git')

  const env = {
    ...toolchain.backgroundEnvironment(),
    ...READ_ONLY_GIT,
    ...(programs.includes('gh') && githubEnvironment(process.env)),
  }
  const { out, code, timedOut } = direct
    ? await runDirectly(deps, direct, { cwd: folder, signal: context.signal, environment: env })
    : await runQuietLine(folder, line, context.signal, { spawn: os.spawn, env })
  const text = (out.trim() || '(no output)') + (out.length >= OUT_CAP - 1 ? '\n...(truncated)' : '')
  if (timedOut)
    return { ok: false, error: 'timeout', out: `${text}\n(stopped after ${QUIET_TIMEOUT_MS / 1000}s)` }
  if (code === NOT_FOUND_CODE) toolchain.resolveExecutable(commands[0]?.words[0]?.value ?? '')
  // For these, 1 means "no match" or "they differ".
  const isAnswer =
    code === 0 || (code === 1 && /^(?:[ef]?grep|rg|pgrep|lsof|which|diff|cmp)$/.test(programs.at(-1) ?? ''))
  return isAnswer
    ? { ok: true, out: text }
    : { ok: false, error: 'command_failed', out: `(exit ${code ?? 'unknown'})\n${text}` }
}
