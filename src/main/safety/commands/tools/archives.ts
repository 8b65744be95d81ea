/*
 * Judges the commands that pack, unpack or patch files by working out which paths they would write
 * or replace. Each rule turns its options into paths, passes them to writeTargets and, where
 * existing files can be overwritten, to replacesIn, and lets the worst verdict win. Options whose
 * effect cannot be told in advance lead to a question. The patch rule goes further and reads the
 * patch itself, since the files that it changes are named there.
 */
import { isAbsolute } from 'node:path'
import { type Call, type Rule, rulesFor } from '../context.ts'
import { resolvePath, scriptText } from '../places/place.ts'
import { stdinText } from '../places/stdin.ts'
import { replacesIn, writeTargets } from '../places/targets.ts'
import { has, hasLetter, isOption, operands, optionValues, positional } from '../shell/word.ts'
import { allow, ask, refuse, type Verdict, worst } from '../verdict.ts'
import { compileOptions, readOptions } from './options.ts'
import { commands, edits, judgeBy, reading, reads, unlisted } from './table.ts'

/**
 * These letters take a value, either the rest of their group or the next word. A missing letter
 * here would make its value look like an ordinary word.
 */
const TAR_VALUE_LETTERS = 'fCTXb'
/** The others can start a program, delete files or read a list of them. */
const TAR_PLAIN_LETTERS = 'ctxruvzjJaZkmpPOwhSUlBnoqiGfCTXb'
/**
 * "append" and "update" become "c" because they matter in the same way: they write the archive.
 */
const TAR_LONG_LETTERS = new Map(
  Object.entries({
    extract: 'x',
    get: 'x',
    create: 'c',
    append: 'c',
    update: 'c',
    list: 't',
    'absolute-names': 'P',
    directory: 'C',
    file: 'f',
  }),
)
/** Any other long option may start a program or delete files, and tar accepts abbreviations. */
const TAR_PLAIN_OPTION =
  /^--(?:gzip|bzip2|xz|zstd|verbose|no-same-owner|(?:exclude|strip-components)(?:=.*)?)$/s

/** The one-letter options of a tar command, each with its value. "?" stands for an option that is not understood. */
function tarOptions(args: readonly string[]): [letter: string, value: string][] {
  // "-xzf a.tar -C out" gives x, z, f with "a.tar" and C with "out". Plain long options are left
  // out, and a long option without a letter becomes "?".
  const options: [string, string][] = []
  for (let at = 0; at < args.length; at++) {
    const arg = args[at]!
    const takesValue = (letter: string) => TAR_VALUE_LETTERS.includes(letter)
    if (arg.startsWith('--')) {
      const [, name = '', value] = /^--([^=]*)(?:=(.*))?$/s.exec(arg)!
      const letter = TAR_LONG_LETTERS.get(name) ?? '?'
      if (!TAR_PLAIN_OPTION.test(arg))
        options.push([letter, takesValue(letter) ? (value ?? args[++at] ?? '') : ''])
    } else if (at === 0 && !isOption(arg)) {
      // In the old style without a dash, the values follow in the order of their letters: "xfC
      // a.tar out" gives f "a.tar" and C "out".
      for (const letter of arg) options.push([letter, takesValue(letter) ? (args[++at] ?? '') : ''])
    } else if (isOption(arg)) {
      for (const [index, letter] of [...arg.slice(1)].entries()) {
        options.push([letter, takesValue(letter) ? arg.slice(index + 2) || (args[++at] ?? '') : ''])
        // The rest of the group was the value, so it must not be read as more letters:
        // "-fcopy.tar" holds no "c" option.
        if (takesValue(letter)) break
      }
    }
  }
  return options
}

/**
 * A path that starts with "~" or "$" is left as it is, since the shell may turn it into an
 * absolute one.
 */
const inFolder = (folder: string, path: string) =>
  isAbsolute(path) || /^[~$]/.test(path) ? path : `${folder}/${path}`

const tar: Rule = (call) => {
  const options = tarOptions(call.args)
  const given = (letters: string) => options.some(([letter]) => letters.includes(letter))
  const valuesOf = (wanted: string) =>
    options.filter(([letter]) => letter === wanted).map(([, value]) => value)
  if (given('HsKNI')) return ask('uses tar options whose meaning differs between tar versions')
  const verdicts: Verdict[] = []
  const isUnknown = ([letter]: [string, string]) => !TAR_PLAIN_LETTERS.includes(letter)
  // GNU tar takes "host:file" as an archive on another machine and starts a remote shell to reach
  // it.
  if (options.some(isUnknown) || valuesOf('f').some((archive) => archive.includes(':')))
    verdicts.push(ask('uses tar in a way that can write files or start other programs'))
  // The archive "-" is a stream and not a file, so it is no write target.
  if (given('cru'))
    verdicts.push(
      writeTargets(
        valuesOf('f').filter((archive) => archive !== '-'),
        call,
      ),
    )
  if (given('x') && given('P')) verdicts.push(ask('extracts an archive to the absolute paths inside it'))
  else if (given('x')) {
    let folder = '.'
    for (const next of given('C') ? valuesOf('C') : ['.']) {
      // Each "-C" counts from the one before: "-C out -C sub" judges out and then out/sub, while
      // an absolute folder starts afresh. With "-k", existing files stay, so no replacement is
      // judged.
      folder = folder === '.' ? next : inFolder(folder, next)
      verdicts.push(writeTargets([folder], call), given('k') ? allow() : replacesIn(folder, call))
    }
  }
  return worst(...verdicts)
}

const PATCH_VALUE_OPTIONS = '-p --strip -d --directory -o --output -i --input -F -z -B -D -V -Y -r -g'.split(
  ' ',
)

const patch: Rule = (call) => {
  const { args } = call
  const files = operands(args, ...PATCH_VALUE_OPTIONS)
  // The patch file is the second operand unless "-i" names it: "patch a.txt fix.diff" leaves a.txt
  // as the file to change. A single operand is that file, and the patch then comes from the
  // standard input.
  const input = optionValues(args, '-i', '--input').at(-1) ?? (files.length > 1 ? files.pop() : undefined)
  const folder = optionValues(args, '-d', '--directory').reduce(inFolder, '.')
  const text = input === undefined ? stdinText(call) : scriptText(inFolder(folder, input), call)
  const written = [...files, ...optionValues(args, '-o', '--output', '-r', '--reject-file')]
  // The paths on the command line are judged before the patch is read, and a verdict other than
  // allow ends the rule here.
  const named = writeTargets([folder, ...written.map((file) => inFolder(folder, file))], call)
  if (named.verdict !== 'allow') return named
  if (!text || !resolvePath(folder, call) || hasLetter(args, 'e'))
    return ask('applies a patch this task cannot read in advance')

  // Without "-p" this is NaN, which makes the code below try several depths.
  const strip = Number(optionValues(args, '-p', '--strip').at(-1))
  const headers = new Set([...text.matchAll(/^(?:\+\+\+|---|\*\*\*) "?(\S+)/gm)].map((match) => match[1]!))
  // It stands for the missing side of a created or deleted file and is never written.
  headers.delete('/dev/null')
  const verdicts = [...headers].map((name) => {
    const parts = name.split('/')
    // This looks at the name before any part is stripped, so "../x" is refused even if "-p1" would
    // leave "x".
    if (isAbsolute(name) || parts.includes('..')) return refuse(`writes outside the task workspace (${name})`)
    // With "-p1", "a/src/x.ts" becomes "src/x.ts". Without a depth, the full name, the name less
    // its first part and the bare "x.ts" are all judged, because slice(-1) keeps the last part.
    const stripped = (Number.isInteger(strip) && strip >= 0 ? [strip] : [0, 1, -1]).map((count) =>
      parts.slice(count).join('/'),
    )
    return writeTargets(
      stripped.map((path) => `${folder}/${path}`),
      call,
    )
  })
  return worst(...verdicts)
}

const unzipOptions = compileOptions('-lZvtpqojnfuaLCXd=x=P=')

const unzip: Rule = (call) => {
  const { unlisted: option } = readOptions(call.args, unzipOptions)
  if (option) return unlisted(call, option)
  const given = call.args.filter(isOption)
  // These modes list, test or print the contents and unpack nothing to disk. The letter must begin
  // its group, or follow a "q" there.
  if (given.some((group) => /^-q?[lZvtp]/.test(group))) return allow()
  const folder = optionValues(call.args, '-d')[0] ?? '.'
  // Without "-o", unzip asks before it replaces a file.
  return worst(writeTargets([folder], call), hasLetter(given, 'o') ? replacesIn(folder, call) : allow())
}

/** Python's own module, as in "python3 -m zipfile -c a.zip src". */
const zipModule: Rule = (call) => {
  const [mode = '', archive, folder = '.'] = call.args
  // "-e a.zip out" is judged for writing to out and for replacing what is in it. An "-e" without
  // an archive falls to the packing rule.
  return /^(?:-e|--extract)$/.test(mode) && archive
    ? worst(writeTargets([folder], call), replacesIn(folder, call))
    : packsZip(call)
}
const packsZip = edits('-c>l=t= --create> --list= --test=')

/** In place of a file, these leave its packed or unpacked form. */
const packs = edits('-kfvdlt# -# --keep --decompress --list --test --best --fast', {
  // "a.txt" gives "a.txt.gz", and "a.tar.gz" gives "a.tar".
  writes: (files) =>
    files.map((file) => (/\.(?:gz|bz2|xz|zst)$/.test(file) ? file.replace(/\.\w+$/, '') : `${file}.gz`)),
})
const onlyPrints = compileOptions('-cltvd# -# --stdout --to-stdout --list --test --decompress')
const packsOrPrints = reading((call) => {
  const prints = hasLetter(call.args, 'clt') || has(call.args, '--stdout', '--to-stdout', '--list', '--test')
  // "-dc" only prints, but "-c" beside an option outside the list is judged as an edit.
  if (prints && !readOptions(call.args, onlyPrints).unlisted) return allow()
  // The original is replaced by its packed or unpacked form.
  const replaced = hasLetter(call.args, 'k') || has(call.args, '--keep') ? [] : positional(call.args)
  return judgeBy((inner: Call) => worst(packs(inner), writeTargets(replaced, inner)), call)
})
packsOrPrints.takesFiles = 'edit'

/**
 * In "zip out.zip a b" only out.zip is written, so the other operands are dropped.
 */
export const ARCHIVE_RULES = rulesFor({
  'tar gtar bsdtar': reading(tar),
  patch,
  unzip: reading(unzip),
  zipinfo: reads('*'),
  zipfile: zipModule,
  zip: edits('-rqjyx=i=ev# -#', { writes: (files) => files.slice(0, 1) }),
  'gzip gunzip bzip2 bunzip2 xz unxz zstd unzstd': packsOrPrints,
  '7z 7za 7zz': commands('', { 'l t': reads('*') }),
})
