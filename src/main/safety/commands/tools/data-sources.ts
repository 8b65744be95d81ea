import { basename } from 'node:path'
import { readRegularFileSync } from '../../../desktop/toolchain/read-regular-file.ts'
import { pathsInData } from '../code/data-files.ts'
import type { Call, Where } from '../context.ts'
import { literalPlace, resolvePath } from '../places/place.ts'
import { writtenText } from '../places/stdin.ts'
import { allWords, parse, type SimpleCommand, writtenTargets } from '../shell/parse.ts'
import { programName, type ShellWord } from '../shell/word.ts'
import { namedFolders, textsIn } from '../walk/task-folder.ts'

const ENDS_GROUP = /^(?:\}|done|fi|esac)$/
const IS_SHELL_SCRIPT = /\.(?:ba|z)?sh$/

/** Whether a whole loop, branch or subshell gives the command its input, or writes its output into a file. */
const followsGroup = ({ words, before, keywords }: SimpleCommand) =>
  (before.at(-1) === '|' || words.length === 0) &&
  (before.includes(')') || keywords.some((keyword) => ENDS_GROUP.test(keyword)))

/** What a script's own command tells about its data. The arguments that are known are followed in the code. */
function dataIn(simple: SimpleCommand): SimpleCommand {
  const [program, script] = simple.words
  // In "python3 - <<END", the document is the script.
  const inputs = script && script.value !== '-' ? /^</ : /^<$/
  return {
    ...simple,
    words: simple.words.filter(({ dynamic }) => dynamic || programName(program!.value) === 'find'),
    redirects: simple.redirects.filter(({ operator }) => inputs.test(operator)),
  }
}

/**
 * Finds the paths that a script gets as data: through a pipe, as arguments that are known only at run time, or from a
 * file. For a file that an earlier command of the line has yet to write, these are the folders that this command names.
 */
export function createDataSources(
  { commands: own = [], index = 0, ...where }: Where & Partial<Pick<Call, 'commands' | 'index'>>,
  /** The paths that a script in JavaScript or Python names; undefined for any other file. */
  namedInScript: (file: string, text: string) => readonly string[] | undefined,
) {
  const { disk } = where.context
  const outer = where.state.outer?.commands ?? []
  const commands = [...outer, ...own.slice(0, index), ...own.slice(index, index + 1).map(dataIn)]
  const last = commands.length - 1

  const isOutside = (path: string) => literalPlace(path, where.context) === 'outside'
  /** A long list is too big for "read". */
  const textOf = (path: string) =>
    disk.read(path) ?? (disk.isRewritten(path) ? undefined : readRegularFileSync(path))
  const isUnknown = ({ value, dynamic, subs }: ShellWord) =>
    dynamic && subs.length === 0 && !resolvePath(value, where)
  const isWrittenByLine = (path: string) =>
    commands.some((simple) =>
      writtenTargets(simple).some(({ target }) => basename(target.value) === basename(path)),
    )

  /** Whether the command names the file, or runs a script that does. */
  const mayWrite = (simple: SimpleCommand, name: string): boolean =>
    allWords(simple).some(({ value }) => basename(value) === name) ||
    simple.words.some(({ value }) => disk.read(resolvePath(value, where))?.includes(name))

  function inFile(
    path: string,
    fields: readonly string[],
    before = last,
    seen = new Set<number>(),
  ): string[] {
    if (path.startsWith('/dev/')) return ofCommand(last, seen)
    if (isOutside(path) || disk.isFolder(path)) return []
    const text = textOf(path)
    if (text === undefined)
      return commands
        .slice(0, before)
        .flatMap((simple, at) => (mayWrite(simple, basename(path)) ? ofCommand(at, seen) : []))
    if (IS_SHELL_SCRIPT.test(path)) return namedFolders(parse(text), where)
    return [...(namedInScript(path, text) ?? pathsInData(text, fields))]
  }

  function ofCommand(at: number, seen: Set<number>): string[] {
    if (at < 0 || seen.has(at)) return []
    seen.add(at)
    let first = at
    while (commands[first]?.pipedFrom) first--
    const pipeline = commands.slice(first, at + 1)
    const isCertain = !pipeline.some((simple) => followsGroup(simple) || allWords(simple).some(isUnknown))
    // What a command writes word for word into a file is read there.
    const around = commands.slice(0, at + 1).filter((simple) => writtenText(simple) === undefined)
    const files = new Set(textsIn(pipeline).flatMap((text) => resolvePath(text, where) ?? []))
    return [
      ...namedFolders(isCertain ? pipeline : around, where),
      ...[...files].flatMap((file) => {
        if (isOutside(file)) return disk.exists(file) && !disk.isFolder(file) ? [file] : []
        return textOf(file) !== undefined || isWrittenByLine(file) ? inFile(file, [], first, seen) : []
      }),
    ]
  }

  return {
    /** The paths that other commands may give to the script. */
    fed: () => ofCommand(last, new Set()),
    inFile: (path: string, fields: readonly string[]) => inFile(path, fields),
  }
}
