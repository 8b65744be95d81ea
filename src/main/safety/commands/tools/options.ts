import { isOption } from '../shell/word.ts'

/**
 * The options that need no question, written as one text:
 *
 *   -rf --all       options without a value; r and f are one-letter options
 *   -rn= --max=     n and max take a value ("-n 5", "-rn5", "--max 5" and "--max=5")
 *   -m: --message:  the value is text, which is never a path
 *   --color?        color may have a value, only after "="
 *   -o> --output>   the value is a file that is written
 *   -c< --config<   the value is a file of the project that is run
 *   -D*             every option that begins like this
 *   -#              a number, as in "head -5"
 *   *               every option
 */
export type OptionList = string

const KINDS = { '=': 'value', ':': 'text', '?': 'optional', '>': 'write', '<': 'run' } as const
type OptionKind = 'flag' | (typeof KINDS)[keyof typeof KINDS]

export interface Options {
  kinds: ReadonlyMap<string, OptionKind>
  beginnings: readonly string[]
  all: boolean
  singleDash: boolean
  stops: boolean
}

interface Style {
  /** One dash begins a whole word, as in "go test -run". */
  singleDash?: boolean
  /** The first operand ends the options. */
  stops?: boolean
}

export function compileOptions(list: OptionList, { singleDash = false, stops = false }: Style = {}): Options {
  const kinds = new Map<string, OptionKind>()
  const beginnings: string[] = []
  const tokens = list.split(/\s+/).filter(Boolean)
  for (const token of tokens) {
    const isWord = singleDash || /^(?:--|-#$)/.test(token)
    if (/^-.*\*$/.test(token)) beginnings.push(token.slice(0, -1))
    else
      for (const [, name, mark] of token.matchAll(isWord ? /(.*?)([=:?<>]?)$/g : /(?<=.)(.)([=:?<>]?)/g))
        if (name) kinds.set(isWord ? name : `-${name}`, KINDS[mark as keyof typeof KINDS] ?? 'flag')
  }
  return { kinds, beginnings, all: tokens.includes('*'), singleDash, stops }
}

export interface ReadOptions {
  operands: string[]
  /** The index of the first operand among the arguments. */
  first: number
  /** The values of the options that write a file, of those that run one, and of all others that may be a path. */
  written: string[]
  run: string[]
  values: string[]
  /** The first option that the list lacks. Nothing after it has been read. */
  unlisted?: string
}

export function readOptions(args: readonly string[], options: Options): ReadOptions {
  const found: ReadOptions = { operands: [], first: args.length, written: [], run: [], values: [] }
  let at = 0

  /** Returns false when the option is not listed, or not in this form. */
  function take(name: string, joined: string | undefined): boolean {
    const kind = options.kinds.get(name)
    if (!kind || kind === 'flag') return !!kind && joined === undefined
    const value = joined ?? (kind === 'optional' ? '' : args[++at])
    if (value === undefined) return false
    if (kind === 'write') found.written.push(value)
    else if (kind === 'run') found.run.push(value)
    else if (kind !== 'text') found.values.push(value)
    return true
  }

  function takeLetters(group: string): boolean {
    for (const [index, letter] of [...group].entries())
      if (options.kinds.get(`-${letter}`) !== 'flag')
        return take(`-${letter}`, group.slice(index + 1) || undefined)
    return true
  }

  function takeOption(arg: string): boolean {
    if (/^-\d+$/.test(arg) && options.kinds.has('-#')) return true
    const [, name = '', joined] = /^([^=]*)(?:=(.*))?$/s.exec(arg)!
    const isWord = options.singleDash || arg.startsWith('--')
    if (
      isWord ? take(options.singleDash ? name.replace(/^--/, '-') : name, joined) : takeLetters(arg.slice(1))
    )
      return true
    found.values.push(arg)
    return options.all || options.beginnings.some((beginning) => arg.startsWith(beginning))
  }

  for (; at < args.length; at++) {
    const arg = args[at]!
    if (arg === '--' || (options.stops && !isOption(arg))) {
      const from = arg === '--' ? at + 1 : at
      found.first = Math.min(found.first, from)
      found.operands.push(...args.slice(from))
      break
    }
    if (!isOption(arg)) {
      found.first = Math.min(found.first, at)
      found.operands.push(arg)
    } else if (!takeOption(arg)) return { ...found, unlisted: arg }
  }
  return found
}
