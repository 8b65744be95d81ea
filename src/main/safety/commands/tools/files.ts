/*
 * Judges commands that delete, copy, move, link, create or change the permissions of files. Each
 * rule works out which paths the command would touch and hands them to removal or writeTargets,
 * then worst joins the partial verdicts so that the strictest one counts. The copy rule does the
 * most: it finds the destination, derives the names that appear under it and notes the copies, so
 * that later commands of the same line can be judged by them.
 */
import { basename, dirname, join } from 'node:path'
import { type Call, type Rule, rulesFor } from '../context.ts'
import { expandGlob } from '../places/glob.ts'
import { onlyTidies } from '../places/in-sight.ts'
import { GLOB, placeOf, resolvePath } from '../places/place.ts'
import {
  copyDestination,
  holdsSettings,
  noteCopies,
  removal,
  replacesIn,
  writeTargets,
} from '../places/targets.ts'
import { hasLetter, hasLong, isOption, operands, positional } from '../shell/word.ts'
import { allow, ask, refuse, worst } from '../verdict.ts'
import { listedFiles } from './fed-files.ts'
import { reading } from './table.ts'

/** The operands, including those after "--" that begin with a dash. */
function fileOperands(args: readonly string[]): string[] {
  const end = args.indexOf('--')
  // For "rm -f a -- -b" this gives "a" and "-b".
  return end < 0 ? positional(args) : [...positional(args.slice(0, end)), ...args.slice(end + 1)]
}

/**
 * Matches "+x", "u+rx", "755" and "644", but not "777", "664", "g+r" or "u+w".
 */
const USUAL_MODE = /^(?:[ua]*\+[xr]+|[u+]?[67][0-5][0-5])$/

const isFolder = (word: string, call: Call) => call.context.disk.isFolder(resolvePath(word, call) ?? '')

const remove: Rule = (call) => {
  const recursive = hasLetter(call.args, 'rR') || hasLong(call.args, '--recursive')
  // A word without wildcards or run-time parts is a plain name: in rm "*.log" the star belongs to
  // the name of one file. When state.shell is set, no word is treated this way.
  const quoted = call.state.shell ? [] : call.rawArgs.filter(({ dynamic, globs }) => !dynamic && !globs)
  const globs = call.rawArgs.filter((word) => !quoted.includes(word)).map(({ value }) => value)
  // A value that occurs both quoted and as a pattern counts as the pattern, since removal gets
  // bare strings and could not tell the two apart.
  const literal = quoted.map(({ value }) => value).filter((value) => !globs.includes(value))
  const fed = call.fedArgs ? listedFiles(call.commands, call.index - 1) : []
  return removal(
    fed ? [...fed, ...fileOperands(call.args)] : [],
    { recursive, linkItself: true, literal },
    call,
  )
}

/** A task may run a script that the same line copies, as into the folder of "mktemp -d". */
function noteCopied(source: string, target: string, call: Call): void {
  const { disk } = call.context
  const [from, to] = [source, target].map((each) => disk.realTarget(resolvePath(each, call) ?? ''))
  if (!from || !to) return
  const inFolder = join(to, basename(source))
  // A folder that the line makes does not exist yet, so the target may be one.
  for (const each of disk.isFolder(to) ? [inFolder] : [inFolder, to])
    if (!disk.exists(each)) disk.noteCopy(from, each)
}

const copy: Rule = (call) => {
  const { name, args } = call
  const { at, value, targetDir } = copyDestination(args)
  // Leaves out the destination by position, not by value, so a source that is spelt the same stays
  // in the list.
  const sources = fileOperands(args.filter((_, index) => index !== at))
  if (at < 0) return allow()
  if (sources.length === 0 || (!targetDir && args.slice(at).some(isOption)))
    return ask('copies or links in a way this task cannot check')

  // A file of the same name in the destination folder may be a link that leads elsewhere.
  const named = sources.flatMap((source) => {
    // A pattern becomes the existing files that it matches, or nothing if it cannot be resolved or
    // expanded. A plain name is kept as it is, even if no such file exists.
    const path = GLOB.test(source) && resolvePath(source, call)
    return path ? (expandGlob(path, call.context.disk) ?? []) : GLOB.test(source) ? [] : source
  })
  const inFolder = isFolder(value, call) ? named.map((source) => `${value}/${basename(source)}`) : []
  // Fewer names than sources means that some pattern stayed unknown or the destination is no
  // folder, so the destination itself is judged too. For "cp a.txt b.txt out" with a folder "out",
  // the targets are "out/a.txt" and "out/b.txt" alone.
  const targets = inFolder.length >= sources.length ? inFolder : [value, ...inFolder]
  const staysInSight = name === 'mv' && onlyTidies({ ...call, sources, named, target: value })
  noteCopies(named, value, call, name === 'mv')
  // Limited to cp and mv because "-n" has another meaning for ln, where it concerns links to
  // folders.
  const keepsFiles = /^(?:cp|mv)$/.test(name) && (hasLetter(args, 'n') || hasLong(args, '--no-clobber'))
  // A recursive copy merges into a folder that is already there and can replace files deep inside
  // it, which the target's own name does not show.
  const merges =
    hasLetter(args, 'rRa') && !keepsFiles ? targets.map((target) => replacesIn(target, call)) : []
  const writes = worst(writeTargets(targets, call, keepsFiles ? 'appends' : 'replaces'), ...merges)
  if (name === 'cp' && call.context.sourcePath !== undefined)
    for (const source of named) noteCopied(source, value, call)
  // Its new name does not exist yet, so a later write through it would be judged in the wrong place.
  const carriesLink =
    (name === 'mv' || hasLetter(args, 'RraPd')) &&
    sources.some((source) => call.context.disk.isLink(resolvePath(source, call) ?? ''))
  if (carriesLink)
    return worst(writes, ask('moves or copies a link, which may lead outside the task workspace'))
  if (hasLong(args, '--strip-program')) return worst(writes, ask('starts another program on the copy'))
  if (name === 'mv') {
    const staysInside =
      placeOf(value, call) === 'workspace' || (!!call.state.scriptFolder && !resolvePath(value, call))
    const isCopy = call.context.workspace !== call.context.home
    // A move also takes the source away, so each source is judged as a removal. It is free only if
    // both ends lie in a workspace that is separate from home. A folder that leaves the workspace
    // counts as a recursive removal.
    const moved = sources.map((source) =>
      isCopy && staysInside && placeOf(source, call) === 'workspace'
        ? allow()
        : removal(
            [source],
            {
              recursive: !staysInside && isFolder(source, call),
              what: 'moves',
              linkItself: true,
              staysInSight,
            },
            call,
          ),
    )
    return worst(writes, ...moved)
  }
  const links = name === 'ln' || hasLetter(args, 'sl') || hasLong(args, '--symbolic-link', '--link')
  // The link does not exist yet, so a later write through it would be judged in the wrong place.
  const isSymbolic = hasLetter(args, 's') || hasLong(args, '--symbolic', '--symbolic-link')
  const folder = isFolder(value, call) ? value : dirname(value)
  // A relative symbolic link is read from the folder that holds it, not from the current one. "ln
  // -s ../lib/a.js bin/a.js" is therefore judged as "bin/../lib/a.js". Hard links keep the path as
  // written.
  const linked = (source: string) => (isSymbolic && /^[^~/$]/.test(source) ? `${folder}/${source}` : source)
  const linkedFiles = links ? writeTargets(sources.map(linked), call, 'creates') : allow()
  const leadsOut = links && sources.some((source) => placeOf(linked(source), call) !== 'workspace')
  // With "install -d" every operand is a folder to make. The last one was taken as the destination
  // above, so the others are judged here.
  const makesFolders =
    name === 'install' && hasLetter(args, 'd') ? writeTargets(sources, call, 'creates') : allow()
  return worst(
    writes,
    makesFolders,
    leadsOut ? ask('makes a link that may lead outside the task workspace') : linkedFiles,
  )
}

/**
 * The takesFiles mark says what a program does with names that are added at run time; mayTakeFed
 * and mayTakeListed in fed-files.ts decide by such a use.
 */
export const FILE_RULES = rulesFor({
  'rm unlink rmdir': Object.assign(remove, { takesFiles: 'delete' as const }),
  'rimraf trash del del-cli': (call) =>
    removal(fileOperands(call.args), { recursive: true, linkItself: true }, call),
  'shred srm truncate': (call) =>
    removal(operands(call.args, '-s', '-n'), { recursive: false, what: 'erases' }, call),
  'cp mv ln install': copy,
  'mkdir touch': Object.assign(
    (call: Call) => writeTargets(operands(call.args, '-m', '-t', '-d', '-r'), call, 'creates'),
    { takesFiles: 'write' as const },
  ),
  tee: reading((call) => {
    const appends = hasLetter(call.args, 'a') || hasLong(call.args, '--append')
    return writeTargets(fileOperands(call.args), call, appends ? 'appends' : 'replaces')
  }),
  chmod: (call) => {
    // Drops the mode from the front: "chmod +x run.sh" leaves "run.sh". Only the first operand can
    // be a mode, so a later file named "755" stays in the list.
    const files = fileOperands(call.args).filter(
      (arg, index) => index > 0 || !/^(?:[0-7]+|[ugoa]*[+=-][\w,+=-]*)$/.test(arg),
    )
    // Permissions leave the text of a script as it is, so this is not recorded as a write.
    const outside = files.find((file) => !['workspace', 'scratch'].includes(placeOf(file, call)))
    if (outside) return refuse(`changes permissions outside the task workspace (${outside})`)
    const { context } = call
    const isOwn = context.workspace === context.home
    const real = (file: string) => context.disk.realTarget(resolvePath(file, call) ?? '') ?? ''
    // Reads the mode from the first argument only, so an option in front of it, as in "chmod -R
    // 755 src", leads to the question as well.
    if (
      isOwn &&
      (!USUAL_MODE.test(call.args[0] ?? '') || files.some((file) => holdsSettings(real(file), context)))
    )
      return ask('changes who may read your files')
    return context.sourcePath === undefined &&
      (hasLetter(call.args, 'R') || hasLong(call.args, '--recursive'))
      ? ask('changes the permissions of a whole folder')
      : allow()
  },
  'chown chgrp chflags xattr': () => ask('changes who owns files or how the system treats them'),
  // Joined with a question, so even a harmless "of=" target is never allowed outright, while a
  // stricter verdict on the target still wins.
  dd: (call) =>
    worst(
      writeTargets(
        call.args.filter((arg) => arg.startsWith('of=')).map((arg) => arg.slice(3)),
        call,
      ),
      ask('copies raw data'),
    ),
})
