export interface ShellWord {
  /** The text without quotes and escapes. A substitution stands as "$()". */
  value: string
  /** The commands of its substitutions. */
  subs: string[]
  /** Its value is known only at run time. */
  dynamic: boolean
  /** A shell may end this word elsewhere than the reader does, so commands could hide in or after it. */
  unsure?: true
  /** The command may also run without it. */
  isOptional?: true
  /** The value lacks a backslash that a shell keeps inside double quotes. */
  lossy?: true
  /** It stands in quotes as a whole, so that a shell never splits its value into several words. */
  undivided?: true
  /** It holds "*", "?" or "[" outside quotes. */
  globs?: true
  /** It looks like "name=value", but quotes in the name make it an ordinary word. */
  quotedName?: true
  /** The line has a variable or braces in its place. */
  expanded?: true
  /** On Windows: a part of it stood in quotes. */
  quoted?: true
  /** On the delimiter of a here-document: the document. */
  body?: string
  /** The shell replaces the variables in the document. */
  expandsBody?: boolean
}

/** Whether its value is certainly a number: "$?", "$#", "$!", or what "wc -l" prints. */
export const isCount = ({ value, subs }: ShellWord) =>
  /^\$[?#!$]$/.test(value) ||
  (value === '$()' &&
    subs.length === 1 &&
    !/[;&\n]|\|\|/.test(subs[0]!) &&
    /(?:\| *(?:wc -[lwc]|grep -c [\w'"-]+)|^ *wc -[lwc] *<[^|;&<>()`$]+) *$/.test(subs[0]!))

export const plainWord = (value: string): ShellWord => ({ value, subs: [], dynamic: false })

/** Writes a text so that a shell reads it back as one literal word. */
export const quoteArg = (text: string) =>
  /^[\w@%+=:,./-]+$/.test(text) ? text : `'${text.replaceAll("'", `'\\''`)}'`

/** The program that a command word names, in the form that the rules compare: macOS and Windows ignore case. */
export const programName = (word = '') =>
  word
    .slice(Math.max(word.lastIndexOf('/'), word.lastIndexOf('\\')) + 1)
    .toLowerCase()
    .replace(/\.(?:exe|cmd|bat)$/, '')

export const isOption = (word: string) => word.startsWith('-') && word !== '-'
export const positional = (words: readonly string[]) => words.filter((word) => !isOption(word))

/** Whether one of the options is among the words, alone or with "=value". */
export const has = (words: readonly string[], ...options: string[]) =>
  words.some((word) => options.includes(word.split('=', 1)[0]!))

/** Whether a group of one-letter options holds one of the letters. */
export const hasLetter = (words: readonly string[], letters: string) =>
  words.some((word) => /^-[^-]/.test(word) && [...letters].some((letter) => word.includes(letter)))

/** Whether a long option is given, in full or abbreviated as GNU programs and git accept it. */
export const hasLong = (words: readonly string[], ...options: string[]) =>
  words.some(
    (word) => /^--./.test(word) && options.some((option) => option.startsWith(word.split('=', 1)[0]!)),
  )

/** The values of an option: "--name value", "--name=value", "-n value", "-nvalue" and "-abn value". */
export function optionValues(words: readonly string[], ...options: string[]): string[] {
  return words.flatMap((word, index) =>
    options.flatMap((option) => {
      if (word === option) return words[index + 1] ?? []
      if (option.length > 2) return word.startsWith(`${option}=`) ? word.slice(option.length + 1) : []
      const at = /^-[a-z\d]*/i.exec(word)?.[0].indexOf(option[1]!) ?? -1
      return at > 0 ? word.slice(at + 1) || (words[index + 1] ?? []) : []
    }),
  )
}

/** The positional words, without the values of these options. */
export function operands(words: readonly string[], ...valueOptions: string[]): string[] {
  const found: string[] = []
  for (let at = 0; at < words.length; at++) {
    const word = words[at]!
    if (valueOptions.includes(word)) at++
    else if (!isOption(word)) found.push(word)
  }
  return found
}

export const names = (list: string): ReadonlySet<string> => new Set(list.trim().split(/\s+/))
