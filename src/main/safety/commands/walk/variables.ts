import type { Where } from '../context.ts'
import { allWords, type SimpleCommand } from '../shell/parse.ts'
import { plainWord, type ShellWord } from '../shell/word.ts'
import { substitutedCalls } from './substituted-calls.ts'
import { unwrapCommand } from './wrappers.ts'

const VALUES_MAX = 20
const VARIABLE = /\$(?:(\w+)|\{(\w+)\})/g

const isPlain = ({ dynamic, unsure, globs, value, subs }: ShellWord) =>
  (!dynamic ||
    value === '$TMPDIR/new' ||
    /^\$(?:HOME|\{HOME\})(?:\/[\w./-]*)?$/.test(value) ||
    (value === '$()' && subs.length === 1)) &&
  !unsure &&
  !/\s/.test(value) &&
  (globs || !/[*?[]/.test(value))

/** The commands of another substitution would be read with other variables. */
const isText = ({ subs }: ShellWord) => subs.length === 0

/** In "read $y" and "export $y=1", the variable that is set can be any. */
const SETS_ANY = /^\$\{?\w+\}?(?:$|\+?=)/

/** Whether another command may set the variable too, as "read x", "export x=1", "x+=1" and "x[0]=1" do. */
const isNamedIn = (name: string, { words }: SimpleCommand) =>
  words.some(
    ({ value }) => value.startsWith(name) && /^(?:$|(?:\[.*\])?\+?=)/s.test(value.slice(name.length)),
  ) ||
  (/^(?:read|export)$/.test(words[0]?.value ?? '') && words.some(({ value }) => SETS_ANY.test(value)))

/** "src/{a,b}" stands for two words. */
function bracesIn(word: ShellWord): ShellWord[] {
  const [, before, list, after] = /^([^{}$]*)\{([^{}$]*,[^{}$]*)\}([^{}$]*)$/.exec(word.value) ?? []
  if (!word.dynamic || list === undefined || word.unsure || word.subs.length > 0) return [word]
  return list
    .split(',')
    .map((each) => ({ ...word, value: before + each + after, dynamic: false, expanded: true }))
}

/**
 * In "for i in $(seq 20)" the list is only numbers. A function may have the name "seq", so "$i" still counts as known
 * only at run time.
 */
function withCountedLoop(simple: SimpleCommand): SimpleCommand {
  if (simple.words[0]?.value !== 'for' || simple.words[2]?.value !== 'in') return simple
  const isCounted = ({ value, subs }: ShellWord) =>
    /^\{\d+\.\.\d+\}$/.test(value) || (value === '$()' && /^\s*seq(?:\s+\d+){1,3}\s*$/.test(subs[0] ?? ''))
  return {
    ...simple,
    words: simple.words.map((word) => (isCounted(word) ? { ...word, dynamic: false } : word)),
  }
}

/** The words with one variable replaced by each of its values. */
function replaceIn(words: readonly ShellWord[], values: ReadonlyMap<string, ShellWord[]>): ShellWord[] {
  const command = words.length - unwrapCommand(words).words.length
  return words.flatMap((word, index) => {
    const option = words[index - 1]
    const used = [...word.value.matchAll(VARIABLE)].map(([, bare, braced]) => bare ?? braced!)
    const [name = ''] = used
    const known = values.get(name)
    if (!word.dynamic || word.unsure || word.subs.length > 0 || !known || used.length !== 1) return word
    // One of them runs, and the others are not its arguments.
    if (index === command && known.length > 1) return word
    // As the value of an option, each one needs the option too: "-d 1 -d 2" for "-d $each".
    const isValue = option && /^-\w|^--\w/.test(option.value) && !option.value.startsWith('-exec')
    return known.flatMap((each, at) => [
      ...(isValue && at > 0 ? [option] : []),
      {
        ...each,
        value: word.value.replace(VARIABLE, () => each.value),
        undivided: word.undivided,
        expanded: true as const,
      },
    ])
  })
}

/** The variable that a command sets for the rest of the line, with all values that it can have there. */
function assignedBy(simple: SimpleCommand): [name: string, values: ShellWord[]] | undefined {
  const [first, name, , ...list] = simple.words
  if (first?.value === 'for' && simple.words[2]?.value === 'in') return [name!.value, list]
  const [, variable, value] = /^([a-z_]\w*)=(.*)$/is.exec(first?.value ?? '') ?? []
  const isAlone = simple.words.length === 1 && simple.redirects.length === 0 && !first!.quotedName
  return isAlone && variable ? [variable, [{ ...first!, value: value! }]] : undefined
}

/** The variables that only ever hold numbers, as in "n=0" and "n=$((n+1))". */
export function countersIn(commands: readonly SimpleCommand[]): ReadonlySet<string> {
  const counts = new Map<string, boolean>()
  for (const { words } of commands)
    for (const [at, { value, subs }] of words.entries()) {
      const [, name, given] = /^(\w+)=(.*)$/s.exec(value) ?? []
      const isNumber = /^\d+$/.test(given ?? '') || (given === '$()' && SUM.test(subs[0] ?? ''))
      if (name) counts.set(name, (counts.get(name) ?? true) && at === 0 && isNumber)
      else if (at > 0 && /^(?:read|for|export|local|declare|typeset)$/.test(words[0]!.value))
        counts.set(value, false)
    }
  const names = new Set([...counts].flatMap(([name, isCount]) => (isCount ? name : [])))
  // A sum may contain a variable that holds no number.
  const sums = commands.flatMap(({ words }) =>
    words.flatMap(({ subs }) => subs.filter((sub) => SUM.test(sub))),
  )
  const isPure = sums.every((sub) => (sub.match(/[a-z_]\w*/gi) ?? []).every((name) => names.has(name)))
  return isPure ? names : new Set()
}

const SUM = /^\([\w\s+*%-]*\)$/

/** Sums of counters run nothing, so the words that hold them are certain. */
function withSums(commands: readonly SimpleCommand[]): readonly SimpleCommand[] {
  if (!commands.some(({ words }) => words.some(({ subs }) => subs.some((sub) => SUM.test(sub)))))
    return commands
  if (countersIn(commands).size === 0) return commands
  const computed = (word: ShellWord): ShellWord => {
    const isSum = /^(?:\w+=)?\$\(\)$/.test(word.value) && word.subs.length === 1 && SUM.test(word.subs[0]!)
    return isSum ? { ...word, subs: ['(0)'], unsure: undefined } : word
  }
  return commands.map((simple) => ({ ...simple, words: simple.words.map(computed) }))
}

/** Whether each command stands outside all functions, loops, branches and subshells. */
function topLevel(commands: readonly SimpleCommand[]): boolean[] {
  let depth = 0
  let open = 0
  return commands.map(({ before, keywords, words }) => {
    // The ")" after a pattern of "case" closes nothing.
    for (const operator of before) open += Number(operator === '(') - Number(operator === ')' && open > 0)
    for (const keyword of keywords)
      depth += Number(/^(?:\{|if|while|until)$/.test(keyword)) - Number(/^(?:\}|fi|done)$/.test(keyword))
    const isTop = depth + open === 0
    depth += Number(/^(?:for|case)$/.test(words[0]?.value ?? '')) - Number(words[0]?.value === 'esac')
    return isTop
  })
}

const NONE: ReadonlyMap<string, ShellWord[]> = new Map()

/**
 * Writes the values of "for f in *.txt" and "x=notes.txt" in place of "$f" and "$x", where the line certainly sets
 * them. All others stay as they are, and count as known only at run time. A substitution begins with the variables
 * that are certain around it.
 */
export function withKnownVariables(
  given: readonly SimpleCommand[],
  isScriptFile = false,
  inherited = NONE,
): readonly SimpleCommand[] {
  const parsed = withSums(given)
  const isTopLevel = isScriptFile ? topLevel(parsed) : []
  const commands = parsed.map((simple) =>
    simple.words.some(({ dynamic }) => dynamic)
      ? { ...simple, words: simple.words.flatMap(bracesIn) }
      : simple,
  )
  const set = commands.map(assignedBy)
  const all = [...commands, ...substitutedCalls(commands).map(({ simple }) => simple)]
  const known = new Map([...inherited].filter(([name]) => !all.some((simple) => isNamedIn(name, simple))))
  if (known.size === 0 && !set.some(Boolean)) return commands
  let loops: string[] = []
  return commands.map((simple, index) => {
    if (simple.keywords.includes('done')) {
      for (const name of loops) known.delete(name)
      loops = []
    }
    const [name, values] = set[index] ?? []
    const isCertain =
      !simple.pipedFrom &&
      !simple.pipesTo &&
      (isTopLevel[index] || !commands.some(({ before }) => before.includes('(') || before.includes('&'))) &&
      !simple.before.some((operator) => operator === '&&' || operator === '||') &&
      !all.some((other) => other !== simple && isNamedIn(name ?? '', other))
    const replaced = known.size === 0 ? simple : replaceWords(simple, known)
    const isTaken = known.size > 0 && allWords(simple).some(({ subs }) => subs.length > 0)
    const variables = isTaken ? new Map([...known].filter(([, each]) => each.every(isText))) : undefined
    if (name && values && isCertain && values.length <= VALUES_MAX && values.every(isPlain)) {
      known.set(name, values)
      if (simple.words[0]!.value === 'for') loops.push(name)
    }
    return withCountedLoop(variables ? { ...replaced, variables } : replaced)
  })
}

function replaceWords(simple: SimpleCommand, known: ReadonlyMap<string, ShellWord[]>): SimpleCommand {
  if (!allWords(simple).some(({ dynamic }) => dynamic)) return simple
  return {
    ...simple,
    words: replaceIn(simple.words, known),
    redirects: simple.redirects.map((redirect) => {
      const [target, ...others] = redirect.target ? replaceIn([redirect.target], known) : []
      return target && others.length === 0 ? { ...redirect, target } : redirect
    }),
  }
}

/** Writes the shell's folder and the home folder in place of "$PWD" and "$HOME" inside a word, as in "-v $PWD:/app". */
export function withFolders(simple: SimpleCommand, { state, context }: Where): SimpleCommand {
  const places = new Map([['HOME', [plainWord(context.home)]]])
  if (!state.cwdUnknown) places.set('PWD', [plainWord(state.cwd)])
  return {
    ...simple,
    words: simple.words.flatMap((word) =>
      /^\$/.test(word.value) && !/:/.test(word.value) ? word : replaceIn([word], places),
    ),
  }
}
