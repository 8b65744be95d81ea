/*
 * Translates a command line of rg or grep into a `SearchSpec`. Each command has a map from option
 * names to small setters, and `parseSearchArgs` walks the arguments once, letting each setter
 * change the same spec. What is no option is collected as an operand and becomes the pattern or a
 * path at the end. Checks that depend on the whole command line, such as grep's syntax, come after
 * the walk. Whatever doesn't fit raises a `SearchArgumentError`.
 */
import { emptySpec, MAX_PATHS, SearchArgumentError, type SearchSpec } from './search-spec.ts'

/** One option of a search command. One that takes a value has `take`. */
type Option = { set(spec: SearchSpec): void } | { take(spec: SearchSpec, value: string): void }

/**
 * The names of the boolean fields only, so that `on('before')` does not compile. `-?` keeps
 * `undefined` from the optional fields out of the union.
 */
type Flag = {
  [Name in keyof SearchSpec]-?: SearchSpec[Name] extends boolean ? Name : never
}[keyof SearchSpec]

const on = (name: Flag): Option => ({
  set: (spec) => {
    spec[name] = true
  },
})
/**
 * The prefix lets grep's `--exclude dist` be stored as the glob "!dist", the form in which rg
 * excludes.
 */
const push = (name: 'patterns' | 'globs' | 'types' | 'typesNot', prefix = ''): Option => ({
  take: (spec, value) => void spec[name].push(prefix + value),
})
/**
 * Digits only: "-1", "3.5" and an empty value throw.
 */
function numberOf(value: string): number {
  if (!/^\d+$/.test(value)) throw new SearchArgumentError(`"${value}" is no number.`)
  return Number(value)
}
const context = (...names: ('before' | 'after')[]): Option => ({
  take: (spec, value) => {
    for (const name of names) spec[name] = numberOf(value)
  },
})
/**
 * `-m 0` becomes 1, since `ripgrepArgv` would leave out a 0 and so set no limit.
 */
const maxCount: Option = {
  take: (spec, value) => {
    spec.maxCount = Math.max(1, numberOf(value))
  },
}
/** The output has this form anyway. */
const usual: Option = { set: () => {} }
/**
 * Unlike `usual`, this consumes a value. Otherwise the "never" of `--color never` would be taken
 * for the pattern or a path.
 */
const ignoredValue: Option = { take: () => {} }

const SHARED: Record<string, Option> = {
  '-e --regexp': push('patterns'),
  '-i --ignore-case': on('ignoreCase'),
  '-F --fixed-strings': on('fixed'),
  '-w --word-regexp': on('word'),
  '-x --line-regexp': on('line'),
  '-v --invert-match': on('invert'),
  '-o --only-matching': on('onlyMatching'),
  '-l --files-with-matches': on('filesOnly'),
  '-c --count': on('count'),
  '-A --after-context': context('after'),
  '-B --before-context': context('before'),
  '-C --context': context('before', 'after'),
  '-m --max-count': maxCount,
  '-n --line-number -H --with-filename': usual,
}
const RIPGREP: Record<string, Option> = {
  ...SHARED,
  '-S --smart-case': on('smartCase'),
  '-P --pcre2': on('pcre'),
  '-. --hidden': on('hidden'),
  '-g --glob': push('globs'),
  '-t --type': push('types'),
  '-T --type-not': push('typesNot'),
  '-s --case-sensitive --no-heading --no-config --sort-files': usual,
  '--color --colors --sort': ignoredValue,
}
/**
 * `--color` is without a value here, because grep accepts one only after "=". The word after a
 * bare `--color` is left to be read as an operand.
 */
const GREP: Record<string, Option> = {
  ...SHARED,
  '-P --perl-regexp': on('pcre'),
  '--include': push('globs'),
  '--exclude --exclude-dir': push('globs', '!'),
  '-E --extended-regexp -I -s --no-messages -r -R --recursive --dereference-recursive': usual,
  '--color --colour': usual,
}

const byName = (options: Record<string, Option>) =>
  new Map(
    Object.entries(options).flatMap(([names, option]) => names.split(' ').map((name) => [name, option])),
  )

const COMMANDS: Record<string, Map<string, Option>> = {
  rg: byName(RIPGREP),
  grep: byName(GREP),
  egrep: byName(GREP),
  fgrep: byName(GREP),
}

/**
 * `hasOwn` keeps inherited names such as "toString" from passing as commands.
 */
export const isSearchCommand = (command: string): boolean => Object.hasOwn(COMMANDS, command)

/** In grep's basic syntax, "(", "|" and others have their meaning only after a backslash. */
const fromBasicSyntax = (pattern: string): string =>
  pattern.replace(
    /\\([(){}|+?])|([(){}|+?])/g,
    (_, marked?: string, plain?: string) => marked ?? `\\${plain}`,
  )

/** Reads "-ni" and "-A3" as the options that they stand for. */
function applyLetters(
  letters: string,
  options: Map<string, Option>,
  spec: SearchSpec,
  next: () => string,
): void {
  for (let at = 0; at < letters.length; at++) {
    const option = options.get(`-${letters[at]}`)
    if (!option) throw new SearchArgumentError(`The option -${letters[at]} is not known.`)
    // The first letter that takes a value ends the group. In "-nA3", "n" is set and "A" takes "3";
    // in "-nA" it takes the next argument.
    if ('take' in option) {
      option.take(spec, letters.slice(at + 1) || next())
      return
    }
    option.set(spec)
  }
}

/** The search that a command line of rg or grep asks for. Throws for one that it can't express. */
export function parseSearchArgs(command: string, args: readonly string[]): SearchSpec {
  const options = COMMANDS[command]
  if (!options) throw new SearchArgumentError(`${command} is no search command.`)
  const spec = emptySpec()
  const operands: string[] = []
  let at = 0
  // Moves the index that the loop below shares, so a value taken by an option is not read again as
  // an operand.
  const next = (): string => {
    const value = args[at++]
    if (value === undefined) throw new SearchArgumentError('An option lacks its value.')
    return value
  }
  while (at < args.length) {
    const arg = next()
    if (arg === '--') {
      operands.push(...args.slice(at))
      break
    }
    if (arg.startsWith('--')) {
      const [name = '', ...rest] = arg.split('=')
      const option = options.get(name)
      if (!option) throw new SearchArgumentError(`The option ${name} is not known.`)
      // The value may itself contain "=", so the parts are joined again: `--glob=a=b` gives "a=b".
      // An empty value after "=" stays empty and does not take the next argument.
      if ('take' in option) option.take(spec, rest.length > 0 ? rest.join('=') : next())
      else option.set(spec)
    } else if (/^-\d+$/.test(arg)) applyLetters(`C${arg.slice(1)}`, options, spec, next)
    else if (arg.startsWith('-') && arg.length > 1) applyLetters(arg.slice(1), options, spec, next)
    else operands.push(arg)
  }

  // The first operand is the pattern only when no `-e` gave one: `rg foo src` searches "src" for
  // "foo", but `rg -e foo src lib` has two paths. With no operand left, the empty pattern fails
  // the check below.
  if (spec.patterns.length === 0) spec.patterns.push(operands.shift() ?? '')
  const isRecursive =
    command === 'rg' || args.some((arg) => /^-\w*[rR]|^--(?:dereference-)?recursive$/.test(arg))
  const isText = [...spec.patterns, ...operands].every((text) => text && !/[\0\r\n]/.test(text))
  // grep without `-r` and without a path would read its standard input, which a spec can't
  // express.
  if (!isText || (!isRecursive && operands.length === 0) || operands.length > MAX_PATHS)
    throw new SearchArgumentError('This search needs one pattern and its paths.')
  // Only plain grep without `-E` or `-P` uses the basic syntax. There `a\|b` becomes `a|b`, and
  // `f(x)` becomes `f\(x\)`. Fixed text is not translated, as the added backslashes would be
  // searched for too.
  const isBasic =
    command === 'grep' && !args.some((arg) => /^-\w*[EP]|^--(?:extended|perl)-regexp$/.test(arg))
  // Unlike rg, grep also looks into files such as ".github/ci.yml".
  if (command !== 'rg') spec.hidden = true
  if (command === 'fgrep') spec.fixed = true
  else if (isBasic && !spec.fixed) spec.patterns = spec.patterns.map(fromBasicSyntax)
  spec.paths = operands.length > 0 ? operands : ['.']
  return spec
}
