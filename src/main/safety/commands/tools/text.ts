/*
 * Judges commands that search, filter and edit text, such as sed, awk, find and jq, by reading
 * their arguments. Simple programs are described by option lists, while sed, awk and find have
 * rules that parse their small languages with patterns. What the patterns don't recognise ends in
 * a question, and `worst` joins the verdicts on files, nested commands and options into one. For a
 * call with a `sourcePath` that isn't read-only, sed and awk scripts may also write files, and
 * those go through `writeTargets`.
 */
import { type Call, type Rule, rulesFor } from '../context.ts'
import { scriptText } from '../places/place.ts'
import { removal, writeTargets } from '../places/targets.ts'
import { hasLetter, hasLong, isOption, names, operands, optionValues } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'
import { quotedTexts } from '../walk/reach.ts'
import { foundBy } from './fed-files.ts'
import { compileOptions, type OptionList, readOptions } from './options.ts'
import { edits, reading, reads, staysInside, unlisted } from './table.ts'

const startsOthers = ({ name }: Call) =>
  ask(`uses ${name} in a way that can write files or start other programs`)

/**
 * A line number, "$" or a simple pattern. "/foo/" fits, but "/[a-z]/" and "/a\/b/" don't, so a
 * script with them ends in a question.
 */
const ADDRESS = String.raw`(?:\d+|\$|/[^/\\\[\n]*/)`
/**
 * "\1" is the delimiter that `SUBSTITUTES` captures, so this works only behind that group. An
 * escaped character counts as a pair, which keeps "s/a\/b/c/" one command.
 */
const PART = String.raw`(?:(?!\1)[^\\\n]|\\[^\n])*`
/**
 * Takes "2,5", "$!" or nothing at all. It must not capture: a group here would shift "\1" and the
 * file name that `SED_WRITE` holds in group 2.
 */
const SELECTS = String.raw`\s*(?:${ADDRESS}(?:,[+~]?${ADDRESS})?\s*!?\s*)?`
/**
 * Another delimiter, as in "s_a_b_", isn't recognised. "s/a/b/2g" fits, while the "e" of "s/a/b/e"
 * is no listed flag, so the command as a whole doesn't match.
 */
const SUBSTITUTES = String.raw`s([/|#,:@])${PART}\1${PART}\1[gpiI\d]*`
/** Printing, deleting, quitting and substituting. Other sed commands and flags can read, write or execute. */
const SED_COMMAND = new RegExp(String.raw`${SELECTS}(?:[pdqnhHgGx=]|${SUBSTITUTES}) *(?:[;\n]|$)`, 'gy')
/** "w out.txt" and "s/a/b/w out.txt". The name of the file ends with the line. */
const SED_WRITE = new RegExp(`^${SELECTS}(?:${SUBSTITUTES})?w +([^$]+)$`)

/** Inside brackets the delimiter does not end the pattern, so sed would split the command elsewhere. */
const hidesDelimiter = (script: string) => /\[[^\]]*[/|#,:@]/.test(script.replace(/\[:\w+:\]/g, ''))

/**
 * The pattern is sticky, so matches must follow each other from the start, and the first unknown
 * command stops them. "1d;s/a/b/g" leaves nothing, but "1d;e" leaves "e". An empty script is
 * plain.
 */
const isPlainSed = (script: string) =>
  script.length < 2000 && !hidesDelimiter(script) && script.replace(SED_COMMAND, '') === ''

/** The files into which a script of sed writes lines; undefined when it may do more than that. */
function writtenBySed(script: string): string[] | undefined {
  if (isPlainSed(script)) return []
  // `isPlainSed` doesn't tell why it failed. These two reasons rule out splitting the script into
  // commands at all, so they are tested again.
  if (script.length >= 2000 || hidesDelimiter(script)) return undefined
  const files = script.split('\n').map((line) => {
    // Known commands in front of a "w" go first: "1d;w out.txt" leaves "w out.txt".
    const rest = line.replace(SED_COMMAND, '')
    return rest === '' ? '' : SED_WRITE.exec(rest)?.[2]
  })
  // One unclear line spoils the whole script. The empty strings of lines that write nothing are
  // dropped.
  return files.includes(undefined) ? undefined : files.flatMap((file) => file || [])
}

const sed: Rule = (call) => {
  // In "sed -i '' …" the empty word is the suffix of "-i". Left in, it would be taken for the
  // script.
  const args = call.args.filter((arg, index) => arg !== '' || call.args[index - 1] !== '-i')
  const given = args.filter((_, index) => args[index - 1] === '-e')
  const rest = operands(args, '-e')
  // Without "-e" the first operand is the script. `splice` also takes it out of `rest`, which from
  // here on holds just the files.
  const scripts = given.length > 0 ? given : rest.splice(0, 1)
  const options = args.filter(isOption)
  const isOfTask = call.context.sourcePath !== undefined && !call.context.readOnly
  // Undefined marks a script that needs a question. Outside a task that may write, even a script
  // that only writes with "w" gets it.
  const written = isOfTask
    ? scripts.map(writtenBySed)
    : scripts.map((each) => (isPlainSed(each) ? [] : undefined))
  if (
    !options.every((option) => /^(?:-[nErsuz]+|-e|-[nEr]*i(?:\.\w+)?|--version)$/.test(option)) ||
    written.includes(undefined)
  )
    return startsOthers(call)
  // The sed of macOS takes the word after "-i" as a suffix, and so the first file as its script.
  const hasBareInPlace = call.args.some((arg, index) => /^-\w*i$/.test(arg) && call.args[index + 1] !== '')
  // Read as a script, a name with a space, ";" or "{" could hold commands for the files behind it.
  // With a single file, none would be left to edit.
  if (hasBareInPlace && rest.length > 1 && /\s|[;{]/.test(rest[0]!)) return startsOthers(call)
  // With "-i" the operands are changed in place, so they count as written, next to the files that
  // the scripts name.
  return writeTargets(
    [...written.flatMap((files) => files ?? []), ...(hasLetter(options, 'i') ? rest : [])],
    call,
  )
}

/** A task's program may read and write files in its folder, and print to commands that may run by themselves. */
function awkOfTask(program: string, call: Call): Verdict | undefined {
  if (call.context.sourcePath === undefined || call.context.readOnly) return undefined
  // Only a fixed text behind a single "|" counts, as in 'print | "sort -u"'. With a variable or a
  // backslash there, the pipe stays in `rest` and the test below finds it.
  const commands = [...program.matchAll(/(?<!\|)\|\s*"([^"\\]*)"/g)]
  const rest = commands.reduce((text, [piped]) => text.replace(piped, ''), program)
  // Unlike in `awk`, "getline" isn't listed: 'getline < "a.txt"' has its file in quotes, and
  // '"date" | getline' still has its lone pipe.
  if (/system|ENVIRON|ARGV|@|\\\n|(?<!\|)\|(?!\|)/.test(rest)) return undefined
  // The program and the separator of "-F" are no paths, so `staysInside` must not see them as
  // such.
  const others = call.args.filter(
    (arg, at) => arg !== program && !/^-F/.test(arg) && call.args[at - 1] !== '-F',
  )
  // This finds ">>" as well, because its second sign stands before the quote.
  const written = [...rest.matchAll(/>\s*"([^"]+)"/g)].map(([, file]) => file!)
  return worst(
    staysInside([...others, ...quotedTexts(rest)], call),
    writeTargets(written, call),
    ...commands.map(([, line]) => call.script(line!)),
  )
}

const awk: Rule = (call) => {
  const [script] = optionValues(call.args, '-f')
  const [given = ''] = operands(call.args, '-F', '-v')
  const program = script === undefined ? given : scriptText(script, call)
  const isPlain =
    program !== undefined && call.args.filter(isOption).every((option) => /^-[Fvf]/.test(option))
  // "$1 > 5 {print}" passes, since its ">" comes before the print. 'print > "out"' goes on to
  // `awkOfTask`, and to the question if that gives no verdict.
  return isPlain && !/system|getline|ENVIRON|ARGV|@|\\\n|(?<!\|)\|(?!\|)|print[^>]*>/.test(program)
    ? allow()
    : (isPlain && awkOfTask(program, call)) || startsOthers(call)
}

/** What find tests and prints. "-exec", "-delete" and "-fprint" are judged one by one. */
const FIND_WORDS =
  names(`-H -L -P -E -X -x -d -s -depth -maxdepth -mindepth -mount -xdev -follow -name -iname -path -ipath
  -wholename -iwholename -regex -iregex -regextype -type -xtype -size -empty -newer -newermt -newerat -newerct -anewer -cnewer
  -mtime -mmin -atime -amin -ctime -cmin -perm -user -group -uid -gid -nouser -nogroup -links -inum -samefile -lname -ilname
  -readable -writable -executable -not -and -or -a -o -prune -quit -print -print0 -printf -ls -true -false -daystart -noleaf`)

function deletesFound(call: Call): Verdict {
  const found = foundBy(call.args)
  // An empty list means that there is nothing to delete. Undefined is not the same, and still goes
  // to `removal`.
  return found?.length === 0 ? allow() : removal(found ?? [], { recursive: true, linkItself: true }, call)
}

const find: Rule = (call) => {
  const { args, rawArgs } = call
  const verdicts: Verdict[] = []
  // The index also moves inside the loop, past values that belong to a word. The one of "-perm"
  // may be "-u+w", which would look like an unlisted option.
  for (let at = 0; at < args.length; at++) {
    const arg = args[at]!
    if (arg === '-delete') verdicts.push(deletesFound(call))
    else if (/^-f(?:print[0f]?|ls)$/.test(arg)) verdicts.push(writeTargets([args[++at] ?? ''], call))
    else if (/^-(?:exec|ok)(?:dir)?$/.test(arg)) {
      // A "+" ends the command only right behind "{}"; elsewhere it is an argument.
      const end = args.findIndex(
        (each, index) => index > at && (each === ';' || (each === '+' && args[index - 1] === '{}')),
      )
      // "-execdir" and "-okdir" run in the folder of each match, so relative paths can't be
      // resolved. The copy keeps this from the rest of the line.
      const state = { ...call.state, cwdUnknown: call.state.cwdUnknown || arg.endsWith('dir') }
      const command = rawArgs.slice(at + 1, end < 0 ? undefined : end)
      // "rm -f {}" removes what find finds, just as "-delete" does. A longer one may name more
      // paths and is judged as a command.
      const deletes = /^(?:\/bin\/)?rm$/.test(command[0]?.value ?? '') && command.length <= 3
      verdicts.push(deletes ? deletesFound(call) : call.again(command, { fedArgs: true, state }))
      // Without an end, the command has taken all the remaining words.
      if (end < 0) break
      at = end
    } else if (arg === '-perm') at++
    else if (/^-[a-zA-Z]/.test(arg) && !FIND_WORDS.has(arg)) verdicts.push(unlisted(call, arg))
  }
  return worst(...verdicts)
}

/** A program whose first operand is code. The pattern finds what must not be in it. */
function readsUnless(risky: RegExp, list: OptionList): Rule {
  const options = compileOptions(list)
  return reading((call) => {
    const { operands: words, unlisted: option, written } = readOptions(call.args, options)
    if (option) return unlisted(call, option)
    // The pattern sees file names too, so "prod.env" raises the question for yq.
    return worst(
      writeTargets(written, call),
      words.some((word) => risky.test(word)) ? startsOthers(call) : allow(),
    )
  })
}

export const TEXT_RULES = rulesFor({
  'sed gsed': Object.assign(reading(sed), { takesFiles: 'write' as const }),
  'awk gawk mawk nawk': Object.assign(reading(awk), { takesFiles: 'read' as const }),
  find: reading(find),
  'fd fdfind': reads(
    '-HIsigapl0t=e=d=E=S=c= -# --hidden --no-ignore --type= --extension= --max-depth= --min-depth= --exclude= --size= --glob --absolute-path --full-path --follow --changed-within= --changed-before= --color=',
  ),
  rg: reads(
    `-inNwxvclLFHIoqsSuUpPzae=f=g=t=T=A=B=C=m=r=M=j=E=d= -# --hidden --no-ignore --files --glob= --iglob= --type= --type-not=
    --type-list --count --count-matches --files-with-matches --files-without-match --ignore-case --smart-case
    --fixed-strings --word-regexp --multiline --line-number --no-line-number --no-heading --heading --with-filename --no-filename
    --json --stats --sort= --sortr= --max-count= --max-depth= --max-filesize= --color= --context= --after-context=
    --before-context= --only-matching --pcre2 --follow --unrestricted --replace= --vimgrep --trim --passthru --null --text
    --no-messages --no-ignore-vcs --no-config --max-columns= --max-columns-preview --line-regexp --invert-match --quiet --column --pretty --regexp= --file= --encoding=`,
  ),
  'ag ack': reads(
    '-inwvclLQHsSaufrRA=B=C=m=G= -# --hidden --ignore= --ignore-dir= --nocolor --no-color --color --noheading --nogroup --group --literal --count --type= --js --python --ruby --go --ts --java --html --css',
  ),
  sort: reads(
    `-bdfghiMnrRuVcCmsk=t=S=T>o> --reverse --unique --numeric-sort --human-numeric-sort --version-sort --ignore-case
    --key= --field-separator= --stable --check? --zero-terminated -z --output> --general-numeric-sort --month-sort`,
  ),
  uniq: reads('-cdiuDzf=s=w= --count --repeated --unique --ignore-case --skip-fields= --skip-chars=', {
    // The second operand is the output: "uniq a.txt b.txt" writes "b.txt". With one operand the
    // list is empty.
    writes: (files) => files.slice(1, 2),
  }),
  xxd: reads('-abeEipurs=l=c=g=o=', { writes: (files) => files.slice(1, 2) }),
  split: edits('-dl=b=n=a= --lines= --bytes= --number= --numeric-suffixes?', {
    // The second operand is only a prefix. "split a.txt part_" starts with "part_aa", which is
    // judged in place of the whole series.
    writes: (files) => files.slice(1, 2).map((prefix) => `${prefix}aa`),
  }),
  'jq gojq': readsUnless(
    /\$ENV|(?<![.\w])env\b|\b(?:import|include)\s*["#]/,
    `-rcMCSsneajRL= --raw-output --compact-output --slurp --null-input --exit-status --sort-keys --tab --indent= --arg=
    --argjson= --args --jsonargs --raw-input --join-output --color-output --monochrome-output --stream --slurpfile= --rawfile=`,
  ),
  yq: readsUnless(
    /\b(?:str)?env\b|\bload|\bsystem\b|\$ENV/,
    '-rePCMNjnyYo=p=I= --output-format= --input-format= --prettyPrint --no-colors --colors --unwrapScalar? --null-input --raw-output',
  ),
  date: reading((call) =>
    hasLetter(call.args, 's') ||
    hasLong(call.args, '--set') ||
    (!hasLetter(call.args, 'j') && operands(call.args, '-d', '-r', '-v').some((arg) => !arg.startsWith('+')))
      ? ask('sets the clock')
      : allow(),
  ),
  hostname: reads('-fsIAid', { match: /^(?!)/ }),
})
