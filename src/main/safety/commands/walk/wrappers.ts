import { isOption, programName, type ShellWord } from '../shell/word.ts'

const WRAPPERS_MAX = 12
const ASSIGNMENT = /^([A-Za-z_]\w*(?:\[[^\]]*\])?)\+?=(.*)$/s

interface Wrapper {
  flags?: RegExp
  /** Options whose value is the next word. */
  valued?: RegExp
  /** Words between its options and the command. */
  skips?: number
}

const TIMEOUT = {
  flags: /^(?:-v|--foreground|--preserve-status|--(?:signal|kill-after)=.*)$/,
  valued: /^-[sk]$/,
  skips: 1,
}

/** An option that is not listed could change which word is the command, so it leaves the wrapper unread. */
const WRAPPERS = new Map<string, Wrapper>(
  Object.entries({
    env: { flags: /^(?:-[iv0]|--unset=.*|--ignore-environment)$/, valued: /^(?:-[uC]|--chdir)$/ },
    arch: { flags: /^-(?:arm64e?|x86_64|i386|32|64)$/ },
    nohup: {},
    builtin: {},
    chronic: {},
    exec: {},
    valgrind: {
      flags: /^(?:-[qv]|--(?:tool|leak-check|show-[\w-]+|track-[\w-]+|error-exitcode)(?:=[\w-]+)?)$/,
    },
    strace: { flags: /^-[fcTtqvy]+$/, valued: /^-[eP]$/ },
    unbuffer: { flags: /^-p$/ },
    command: { flags: /^-p$/ },
    time: { flags: /^-[plvh]$/ },
    stdbuf: { flags: /^-[ioe]\w+$/, valued: /^-[ioe]$/ },
    caffeinate: { flags: /^-[dimsu]+$/, valued: /^-[tw]$/ },
    nice: { flags: /^-n?-?\d+$/, valued: /^-n$/ },
    ionice: { flags: /^-[cn]\d$/, valued: /^-[cn]$/ },
    timeout: TIMEOUT,
    gtimeout: TIMEOUT,
    xargs: { flags: /^(?:-[0rtx]+|-[InPLdEs].+|--null|--no-run-if-empty)$/, valued: /^-[InPLdEsa]$/ },
  }),
)

export const isSystemProgram = (word: string) =>
  !/[\\/]/.test(word) || /^(?:\/usr(?:\/local)?|\/opt\/homebrew)?\/s?bin\/[^/]+$/.test(word)

export interface Unwrapped {
  /** The real command. It begins with a wrapper when that one could not be read. */
  words: ShellWord[]
  prefix: Map<string, string>
  /** The folders that "env -C" changes to, in order. */
  folders: string[]
  fedArgs: boolean
  /** The text that xargs replaces with each item. Without it, the items follow the other arguments. */
  placeholder?: string
  isWrapped: boolean
}

/** A command without anything in front of it. */
export const asItIs = (words: readonly ShellWord[]): Unwrapped => ({
  words: [...words],
  prefix: new Map(),
  folders: [],
  fedArgs: false,
  isWrapped: false,
})

/** Takes the environment assignments and the programs that only start another one off a command. */
export function unwrapCommand(words: readonly ShellWord[]): Unwrapped {
  const found = {
    prefix: new Map<string, string>(),
    folders: [] as string[],
    fedArgs: false,
    placeholder: undefined as string | undefined,
    isWrapped: false,
  }
  let at = 0
  let wrapperName = ''
  for (let wrappers = 0; at < words.length && wrappers < WRAPPERS_MAX; ) {
    const { value, quotedName } = words[at]!
    const [, variable, assigned] = ASSIGNMENT.exec(value) ?? []
    // Anywhere else, such a word is the path of a program.
    if (variable && (wrapperName === 'env' || (!quotedName && /^(?:time)?$/.test(wrapperName)))) {
      found.prefix.set(variable, assigned!)
      at++
      continue
    }
    const name = programName(value)
    const wrapper = isSystemProgram(value) && WRAPPERS.get(name)
    if (!wrapper) break
    let next = at + 1
    for (; isOption(words[next]?.value ?? ''); next++) {
      const option = words[next]!.value
      if (name === 'xargs' && option.startsWith('-I'))
        found.placeholder = option.slice(2) || words[next + 1]?.value
      if (wrapper.valued?.test(option)) next++
      else if (option !== '--' && !wrapper.flags?.test(option)) return { ...found, words: words.slice(at) }
      if (option === '-C' || option === '--chdir') found.folders.push(words[next]?.value ?? '$')
    }
    next += wrapper.skips ?? 0
    if (next >= words.length || words.slice(at, next).some(({ dynamic }) => dynamic)) break
    found.fedArgs ||= name === 'xargs'
    found.isWrapped = true
    wrapperName = name
    at = next
    wrappers++
  }
  return { ...found, words: words.slice(at) }
}
