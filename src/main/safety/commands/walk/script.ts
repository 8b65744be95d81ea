/*
 * Judges a shell script by splitting it into simple commands and folding the worst verdict over
 * them. `classifyScript` parses the text, `classifyCommands` walks the commands in order and
 * tracks the folder, `classifySimple` checks redirects, substitutions and reach, and
 * `classifyWords` removes wrappers and asks the rule of the program. Rules can call back through
 * `again`, `script` and `prose`, each of which goes one level deeper. The context and its word
 * budget are shared by all levels, while the state is copied for each deeper level. Within one
 * level the state object is mutated, so the order of commands matters.
 */
import { blockedFolderInText } from '../../blocked-folders/matching.ts'
import type { Call, OuterScript, PolicyState, Setting, Where } from '../context.ts'
import { resolvePath } from '../places/place.ts'
import { writtenText } from '../places/stdin.ts'
import { writeTargets } from '../places/targets.ts'
import {
  allWords,
  isMisread,
  parse,
  type SimpleCommand,
  simpleCommand,
  writtenTargets,
} from '../shell/parse.ts'
import { parseWindows } from '../shell/windows.ts'
import { plainWord, programName, type ShellWord } from '../shell/word.ts'
import { printsSecretVariable } from '../tools/builtins.ts'
import { isInterpreter } from '../tools/interpreters.ts'
import { projectChoosesProgram } from '../tools/project-programs.ts'
import { SHELLS } from '../tools/readers.ts'
import { classifyCommandWords } from '../tools/rules.ts'
import { judgeVariables } from '../tools/variables.ts'
import { isExpression, WINDOWS_RULES } from '../tools/windows.ts'
import { allow, ask, type CommandDecision, type Verdict, worst } from '../verdict.ts'
import { crewVerdict } from './crew.ts'
import { createFollowedFiles } from './followed-files.ts'
import { judgeProse } from './prose.ts'
import { blockedReach, blockedRefusal, blockedTouch, ownDataReach } from './reach.ts'
import { secretReads } from './secret-reads.ts'
import { changeTaskFolder } from './task-folder.ts'
import { trappedCommands } from './traps.ts'
import { withFolders, withKnownVariables } from './variables.ts'
import { asItIs, isSystemProgram, unwrapCommand } from './wrappers.ts'

/**
 * Levels 0 to 6 are judged; a script or an inner command that would go beyond them gets a question
 * instead, which also ends the recursion.
 */
const DEPTH_MAX = 6
const SCRIPT_MAX_CHARS = 10_000
const APPENDING_REDIRECTS: ReadonlySet<string> = new Set(['>>', '&>>'])
const TOO_LONG = 'is too long to check'
/** The text of "$((…))", which runs nothing but its own substitutions. */
const ARITHMETIC = /^\((?:[^()`;\n]|(?<!\$)\([^()`;\n]*\))*\)$/

/**
 * The state is copied, so a folder change inside does not leak out. `outer` is dropped unless
 * `changes` sets it, because the inner text does not otherwise see the commands around it.
 */
const deeper = ({ state, context }: Where, changes?: Partial<PolicyState>): Where => ({
  context,
  state: { ...state, depth: state.depth + 1, outer: undefined, ...changes },
})

/**
 * Commands named in a text have no shell of their own, so they are judged as if run from the
 * workspace.
 */
export function classifyProse(text: string, context: Setting, depth: number): CommandDecision {
  return judgeProse(text, (script) =>
    classifyScript(script, { context, state: { cwd: context.workspace, depth: depth + 1, prose: true } }),
  )
}

/** What a command's words reach from another folder than the shell's. */
function reachVerdict(simple: SimpleCommand, where: Where): Verdict {
  const folder = blockedTouch(simple, where)
  return folder ? blockedRefusal(folder) : worst(secretReads(simple, where), blockedReach(simple, where))
}

type Position = Where & Pick<Call, 'commands' | 'index' | 'fedArgs' | 'prefix' | 'isDirect'>

/**
 * Judges one command without its redirects. Wrappers are removed first, so that the rule is chosen
 * by the program that really runs, and their variables and folders are judged along with it.
 */
function classifyWords(written: readonly ShellWord[], position: Position): Verdict {
  const { context } = position
  const isOfWindows = position.state.shell && WINDOWS_RULES.has(programName(written[0]?.value))
  const { words, prefix, folders, fedArgs, isWrapped } = isOfWindows
    ? asItIs(written)
    : unwrapCommand(written)
  // Without wrapper folders this stays the shell's own state object, so a rule for "cd" can change
  // the folder for later commands. With them it becomes a copy, and the change ends with the
  // command.
  let { state } = position
  // Each folder is resolved against the one before it. If one can't be resolved, the last known
  // folder is kept but marked as unknown.
  for (const folder of folders) {
    const cwd = resolvePath(folder, { state, context })
    state = { ...state, cwd: cwd ?? state.cwd, cwdUnknown: !cwd }
  }
  // "IFS= read" changes how that one line is read.
  const variables = [...prefix].filter(([name]) => name !== 'IFS' || words[0]?.value !== 'read')
  const exported = words.length === 0 ? context.fullEnv : undefined
  const environment = worst(
    judgeVariables(variables, { ...state, exported }),
    folders.length > 0 ? reachVerdict(simpleCommand(words), { state, context }) : allow(),
  )
  const [command, ...rawArgs] = words
  // Another variable would print the key under its own name.
  if (!command) return worst(environment, printsSecretVariable(written, position))

  // Variables of outer wrappers are kept, and an inner one of the same name wins because it comes
  // later in the map.
  const here = {
    ...position,
    state,
    fedArgs: fedArgs || position.fedArgs,
    prefix: new Map([...position.prefix, ...prefix]),
  }
  const args = rawArgs.map(({ value }) => value)
  const cwdBefore = state.cwd
  const verdict = classifyCommandWords(command, {
    ...here,
    name: programName(command.value),
    title: programName(command.value),
    isDirect: state.depth === 0 && position.isDirect && !command.expanded && words.length === written.length,
    original: command.value,
    args,
    rawArgs,
    // The order of the spreads matters: `isDirect` and the result of `deeper` come after
    // `changes`, so a rule can neither make an inner command direct again nor undo the increased
    // depth.
    again: (inner, changes) =>
      state.depth > DEPTH_MAX
        ? ask('is nested too deeply to check')
        : classifyWords(inner, {
            ...here,
            ...changes,
            isDirect: false,
            ...deeper({ context, state: changes?.state ?? state }),
          }),
    // The shell is cleared, so inner text is parsed as a POSIX script unless the rule names
    // another shell in `changes`.
    script: (text, changes) => classifyScript(text, deeper(here, { shell: undefined, ...changes })),
    prose: (text) => classifyProse(text, context, state.depth + 1),
  })
  // "command cd" changes the shell's folder and "nohup cd" does not.
  if (isWrapped && state.cwd !== cwdBefore) state.cwdUnknown = true
  return worst(environment, verdict, crewVerdict([command.value, ...args], context))
}

/**
 * Accepts exactly two fixed words and no redirect: "node --version" passes, while "node --version
 * x" goes on to the full check.
 */
function isVersionQuery({ words, redirects }: SimpleCommand): boolean {
  const [command, query] = words
  return (
    words.length === 2 &&
    redirects.length === 0 &&
    words.every(({ dynamic, unsure }) => !dynamic && !unsure) &&
    /^(?:\S+ --(?:version|help)|(?:node|npm|pnpm|yarn|bun|ruby|php|rustc) -v|(?:python|pip)3? -V|(?:java|javac|ffmpeg|ffprobe|xcodebuild) -version|openssl version)$/.test(
      `${programName(command!.value)} ${query!.value}`,
    ) &&
    // A script of the project does whatever it likes with its arguments.
    isSystemProgram(command!.value) &&
    !/^(?:sudo|su|doas)$|=/.test(programName(command!.value))
  )
}

/** A task may run a script that the same line writes. */
function noteWrittenText(simple: SimpleCommand, where: Where): void {
  // Only a single ">" tells the whole content of the file. After ">>" the earlier content would be
  // unknown, so nothing is noted.
  const [only, ...others] = writtenTargets(simple)
  const text = only?.operator === '>' && others.length === 0 ? writtenText(simple) : undefined
  if (text === undefined || where.context.sourcePath === undefined) return
  const { disk } = where.context
  const real = disk.realTarget(resolvePath(only!.target.value, where) ?? '')
  if (real) disk.noteText(real, text)
}

/**
 * Judges one command with everything that hangs on it. `around` gives its substitutions the
 * variables and commands of the surrounding script.
 */
export function classifySimple(
  commands: readonly SimpleCommand[],
  index: number,
  where: Where,
  around?: OuterScript,
): Verdict {
  const simple = commands[index]!
  const words = allWords(simple)
  // The budget is shared with nested scripts, so many small substitutions use it up just as one
  // long script does.
  where.context.budget.words -= words.length
  if (where.context.budget.words < 0) return ask(TOO_LONG)
  // This comes before the shortcut for version queries, so that a program inside a blocked folder
  // is refused even with "--version".
  const folder = blockedTouch(simple, where)
  if (folder) return blockedRefusal(folder)
  const startsItself =
    !where.context.readOnly || !projectChoosesProgram(programName(simple.words[0]?.value), where)
  if (startsItself && isVersionQuery(simple)) return allow()

  // The text of "$((1 + 2))" is dropped, but "(1 + $(rm x))" does not match the pattern because of
  // its inner "$(", and so it is still judged as a script.
  const substitutions = words.flatMap(({ subs }) => subs).filter((sub) => !ARITHMETIC.test(sub))
  // No shell runs what "cat" copies into a file. Interpreters of other languages judge their scripts themselves.
  const program = simple.words[0]?.value ?? ''
  // The pipe matters: in "cat <<EOF | sh" the body reaches a shell, so it is judged as commands,
  // while a plain "cat <<EOF > a.txt" only stores it.
  const isOtherText =
    (!simple.pipesTo && /^(?:cat|tee)$/.test(program)) || (isInterpreter(program) && !SHELLS.has(program))
  const documents = isOtherText ? [] : words.flatMap(({ body }) => body ?? [])
  // A body in which the shell expands variables is checked as a dynamic word, since a secret
  // variable in it would end up in the text.
  const texts = simple.redirects.flatMap(({ operator, target }) =>
    !target || !operator.startsWith('<<')
      ? []
      : target.expandsBody
        ? { ...target, value: target.body!, dynamic: true }
        : target,
  )
  const writes = writtenTargets(simple).map(({ operator, target }) =>
    writeTargets([target.value], where, APPENDING_REDIRECTS.has(operator) ? 'appends' : 'replaces'),
  )
  // It must happen before the next command is judged, because that one may run the file just
  // written.
  noteWrittenText(simple, where)
  const position = { ...where, commands, index, fedArgs: false, isDirect: true, prefix: new Map() }
  // Words that may be absent lead to a second judgement without them: if the first word vanishes,
  // the next one becomes the program.
  const always = simple.words.filter(({ isOptional }) => !isOptional)
  // Arguments are evaluated from left to right. The checks of reads and reach stand before
  // `classifyWords`, which may change the folder, so they resolve paths against the folder in
  // which the command starts.
  return worst(
    secretReads(simple, where),
    printsSecretVariable(texts, { commands, state: where.state }),
    ...writes,
    ...substitutions.map((sub) => classifyScript(sub, deeper(where, { outer: around }))),
    ...documents.map((body) => classifyScript(body, deeper(where, { prose: true }))),
    blockedReach(simple, where),
    ownDataReach(simple, where),
    classifyWords(simple.words, position),
    always.length < simple.words.length ? classifyWords(always, position) : allow(),
    !where.state.prose && !where.state.scriptFolder && isMisread(simple)
      ? ask('is written in a way this task cannot check')
      : allow(),
    simple.redirects.some(
      ({ operator, target }) =>
        operator === '<' &&
        target &&
        !target.subs.length &&
        (!resolvePath(target.value, where) || /^\/dev\/(?:tcp|udp)\//.test(target.value)),
    )
      ? ask('reads from a place it cannot name in advance')
      : allow(),
  )
}

/** PowerShell also takes "-Path:a.txt" for "-Path a.txt". */
function withSeparateValues(simple: SimpleCommand): SimpleCommand {
  // Switch values such as "-Force:$true" stay in one word; split off, "$true" would look like an
  // operand.
  if (!WINDOWS_RULES.has(programName(simple.words[0]?.value))) return simple
  const words = simple.words.flatMap((word) => {
    const [, name, value] = /^([-–—][a-z]{2,}):(?!\$(?:true|false)$)(.+)$/is.exec(word.value) ?? []
    return name ? [plainWord(name), { ...word, value: value! }] : word
  })
  return { ...simple, words }
}

/**
 * Looks at every word, not just the first, so that "command cd x" counts too.
 */
const changesFolder = ({ words }: SimpleCommand) =>
  words.some(({ value }) => /^(?:cd|chdir|sl|(?:set|push|pop)-location|pushd|popd)$/i.test(value))

/** Judges the commands in order, and follows which folder each of them runs in. */
function classifyCommands(parsed: readonly SimpleCommand[], { state: first, context }: Where): Verdict {
  const all = [...parsed, ...trappedCommands(parsed)]
  // The commands are copied into a new array because the loop below replaces entries once their
  // variables are filled in.
  const commands = [...withKnownVariables(all, first.scriptFolder !== undefined, first.outer?.variables)]
  const follow = createFollowedFiles(commands, context)
  // In a loop or a branch, the order of the text is not the order of the run.
  const losesFolder = commands.some(changesFolder) && commands.some(({ keywords }) => keywords.length > 0)
  /** `holds` says for how long the folder is certain after a change. */
  let shell: { state: PolicyState; holds?: 'until-background' | 'while-and' } = { state: { ...first } }
  // In "(cd a; rm x); rm y", the "(" sets the current shell aside and works on a copy, and the ")"
  // brings it back, so "rm y" is judged in the folder from before.
  const outerShells: (typeof shell)[] = []
  let verdict = allow()
  for (const [index, simple] of commands.entries()) {
    // After "cd a && make; rm x", the ";" makes the folder uncertain if the "cd" may have failed,
    // since "rm x" runs either way. After a change that is expected to work, only "&" does so,
    // because a background "cd" changes just its own subshell.
    for (const operator of simple.before) {
      if (operator === '(') {
        outerShells.push(shell)
        shell = { state: { ...shell.state } }
      } else if (operator === ')') shell = outerShells.pop() ?? shell
      else if (
        shell.holds === 'while-and' ? operator !== '&&' && operator !== '|' : shell.holds && operator === '&'
      )
        shell.state.cwdUnknown = true
    }
    const { state } = shell
    if (losesFolder) state.cwdUnknown = true
    // A script that changes to a folder it computes nearly always stays in its project.
    if (state.scriptFolder) state.cwdUnknown = false
    const { withFollowedFiles, valuesOf, valuesOfWord } = follow(index, state)
    if (allWords(simple).some(({ dynamic }) => dynamic))
      commands[index] = withFolders(withFollowedFiles(simple), { state, context })
    // Outer commands come first, so a nested script sees them in front of its own.
    const around: OuterScript = {
      variables: simple.variables ?? new Map(),
      valuesOf,
      commands: [...(first.outer?.commands ?? []), ...commands],
    }
    // Kept because judging a "cd" may move `state.cwd`; for a followed script file, that move is
    // undone below and `changeTaskFolder` decides instead.
    const { cwd } = state
    verdict = worst(verdict, classifySimple(commands, index, { state, context }, around))
    // Once the budget is spent, `classifySimple` asks before it looks at anything else, so going
    // on would add nothing.
    if (context.budget.words < 0) break
    if (!changesFolder(simple)) continue
    if (state.scriptFolder && !state.shell && context.sourcePath !== undefined) {
      state.cwd = cwd
      changeTaskFolder(simple, { state, context }, { commands, valuesOf: valuesOfWord })
    }
    // Parts of a pipeline usually run in subshells, and what follows "||" may be skipped, so it is
    // unclear whether the shell itself moved.
    if (simple.pipedFrom || simple.pipesTo || simple.before.includes('||')) state.cwdUnknown = true
    // A "cd" after "&&" may be skipped, a redirect may fail, and the folder may not exist. The new
    // folder is then certain only along the "&&" chain.
    const mayNotHappen =
      simple.before.includes('&&') || simple.redirects.length > 0 || !context.disk.isFolder(state.cwd)
    shell.holds = mayNotHappen ? 'while-and' : 'until-background'
  }
  return verdict
}

/**
 * Entry point for script text at any depth. The verdict on the parsed commands gives way to a
 * refusal when the raw text itself names a blocked folder.
 */
export function classifyScript(script: string, where: Where): Verdict {
  const { blocked, platform, fullEnv, home, budget } = where.context
  if (where.state.depth > DEPTH_MAX) return ask('is nested too deeply to check')
  // A function and not a constant, because judging the commands spends the budget: the second call
  // below can be true where the first was false.
  const isTooLong = () => script.length > SCRIPT_MAX_CHARS || budget.words < 0
  const { shell, hashIsText, depth } = where.state
  if (shell === 'powershell' && isExpression(script)) return allow()
  // Parsing waits until the length is checked, so an overlong script is never parsed. The
  // `hashIsText` setting counts only at depth 0; nested scripts are read with "#" as a comment.
  const read = () =>
    shell ? parseWindows(script, shell).map(withSeparateValues) : parse(script, !hashIsText || depth > 0)
  const verdict = isTooLong() ? ask(TOO_LONG) : classifyCommands(read(), where)
  // The reader drops the backslashes of a Windows path, and padding must not hide a blocked folder.
  const searchesText = platform === 'win32' || (isTooLong() && where.state.depth === 0)
  // Commands past the budget were not looked at one by one, so the raw text is searched instead.
  // For length, depth 0 is enough, as its text includes the nested scripts written in it.
  const folder = searchesText && blockedFolderInText(script, blocked, fullEnv, home)
  return folder ? blockedRefusal(folder) : verdict
}
