/*
 * Reads a line as cmd or PowerShell would and returns the same SimpleCommand shape as the POSIX
 * parser, so later checks need not know which shell it was. The reader walks the text once,
 * gathers characters into the current word, and pushes that word as a token when a blank, operator
 * or redirect ends it. commandsOf then groups the tokens into commands. What can't be read with
 * confidence is kept but marked unsure, and code inside PowerShell brackets is kept in the subs of
 * its word.
 */
import type { ShellToken } from './lex.ts'
import { commandsOf, type SimpleCommand } from './parse.ts'
import { plainWord, type ShellWord } from './word.ts'

export type WindowsShell = 'cmd' | 'powershell'

const OPERATOR = /^(?:&&|\|\||[&|;\n])/
const REDIRECT = /^(?:[\d*]?>>?(?:&\d)?|<)/
const CLOSING: Record<string, string> = { '(': ')', '{': '}' }
/** The commands of cmd itself need no space before their arguments, as in "del/q notes.txt" and "cd..". */
const JOINED_COMMAND =
  /^(del|erase|rd|rmdir|md|mkdir|copy|move|ren|rename|type|dir|cd|chdir|pushd|echo|set|start|call|mklink|cls)(?=[/.,;=:+\\([])/i

/** Paths are written with "/", which Windows accepts too. */
const withHome = (text: string) =>
  text
    .replace(/%(?:USERPROFILE|HOMEPATH)%|\$(?:env:USERPROFILE|HOME)\b/gi, '~')
    .replace(/%(?:TEMP|TMP)%|\$env:(?:TEMP|TMP)\b/gi, '$TMPDIR')
    .replaceAll('\\', '/')

class WindowsReader {
  readonly tokens: ShellToken[] = []
  readonly #text: string
  readonly #shell: WindowsShell
  #at = 0
  #word: ShellWord | null = null
  /** How many parentheses of cmd are open. */
  #depth = 0

  constructor(text: string, shell: WindowsShell) {
    this.#text = text
    this.#shell = shell
  }

  readAll(): ShellToken[] {
    while (this.#at < this.#text.length) this.#readNext()
    this.#endWord()
    return this.tokens
  }

  get #current(): ShellWord {
    this.#word ??= plainWord('')
    return this.#word
  }

  /**
   * The start of the text counts as an operator. After a redirect this is false, so the file name
   * there is not taken for a command.
   */
  #beginsCommand(): boolean {
    return !this.#word && (this.tokens.at(-1)?.kind ?? 'operator') === 'operator'
  }

  #endWord(): void {
    const word = this.#word
    // The word is cleared first because #beginsCommand is false while one is open.
    this.#word = null
    if (!word) return
    const isCommand = this.#beginsCommand()
    // For cmd, "del/q" becomes the words "del" and "/q", and "cd.." becomes "cd" and "..". Only
    // the first word of a command is split, so an argument such as "set.txt" stays whole.
    const joined = this.#shell === 'cmd' && isCommand && JOINED_COMMAND.exec(word.value)?.[1]
    const value = withHome(word.value)
    // A leading $TMPDIR, which withHome may have put there, is a known place and doesn't make the
    // word dynamic by itself.
    if ((this.#shell === 'cmd' ? /%[^%\s]+%/ : /\$/).test(value.replace(/^\$TMPDIR/, ''))) word.dynamic = true
    if (/[*?[]/.test(value)) word.globs = true
    if (joined) {
      this.tokens.push({ kind: 'word', word: plainWord(joined) })
      word.value = value.slice(joined.length)
    } else word.value = value
    this.tokens.push({ kind: 'word', word })
  }

  /** Reads to the bracket that closes the one at the current position. */
  #bracketed(): string {
    // Only brackets of the opening kind are counted, and quoted parts are skipped: "(a (b) ')')"
    // gives "a (b) ')'". If nothing closes it, the word becomes unsure and the rest of the text is
    // returned.
    const open = this.#text[this.#at]!
    const start = this.#at + 1
    let depth = 0
    for (; this.#at < this.#text.length; this.#at++) {
      const char = this.#text[this.#at]!
      if (char === '"' || char === "'") {
        const end = this.#text.indexOf(char, this.#at + 1)
        if (end < 0) break
        this.#at = end
      } else if (char === open) depth++
      else if (char === CLOSING[open] && --depth === 0) return this.#text.slice(start, this.#at++)
    }
    this.#current.unsure = true
    return this.#text.slice(start)
  }

  #readQuoted(quote: string): void {
    const word = this.#current
    // The opening quote has already been passed. The text joins the current word, so a"b c"d is
    // one word, "ab cd".
    const end = this.#text.indexOf(quote, this.#at)
    const text = this.#text.slice(this.#at, end < 0 ? undefined : end)
    this.#at = end < 0 ? this.#text.length : end + 1
    if (end < 0 || (this.#shell === 'powershell' && quote === '"' && /\$[({]/.test(text))) word.unsure = true
    word.quoted = true
    // A literal "$" must not look like a variable.
    word.value += quote === "'" ? text.replaceAll('$', '') : text
  }

  #readNext(): void {
    const char = this.#text[this.#at]!
    const ahead = this.#text.slice(this.#at, this.#at + 4)
    const operator = OPERATOR.exec(ahead)?.[0]
    // A digit belongs to the redirect only if no word is open: "2>log" is a redirect, while
    // "file2>log" ends the word "file2" first.
    const redirect = !this.#word && REDIRECT.exec(ahead)?.[0]
    if (redirect || char === '>' || char === '<') this.#readRedirect(redirect || char)
    else if (operator === '&' && this.#shell === 'powershell' && this.#beginsCommand()) {
      // The call operator starts the program that the next word names.
      this.tokens.push({ kind: 'word', word: plainWord('&') })
      this.#at++
    } else if (operator) {
      // Operators are tested before blanks, because a line break is also a blank and would
      // otherwise not end the command.
      this.#endWord()
      this.tokens.push({ kind: 'operator', text: operator === '\n' ? ';' : operator })
      this.#at += operator.length
    } else if (/\s/.test(char)) {
      this.#endWord()
      this.#at++
    } else if (this.#shell === 'powershell') this.#readPowershell(char)
    else this.#readCmd(char)
  }

  #readRedirect(text: string): void {
    this.#endWord()
    this.#at += text.length
    // "2>&1" joins two outputs and writes no file.
    if (text.includes('&')) return
    this.tokens.push({ kind: 'redirect', text: text.replace(/^[\d*]/, '') })
  }

  /**
   * After "^" the next character is taken as it stands, so "^&" never reaches the operator test. A
   * "(" groups only where a command begins, and a ")" closes only an open group; elsewhere, as in
   * "echo (x)", both are plain text.
   */
  #readCmd(char: string): void {
    this.#at++
    if (char === '"') this.#readQuoted('"')
    else if (char === '^') this.#current.value += this.#text[this.#at++] ?? ''
    else if (char === '(' && this.#beginsCommand()) {
      this.#depth++
      this.tokens.push({ kind: 'operator', text: '(' })
    } else if (char === ')' && this.#depth > 0) {
      this.#depth--
      this.#endWord()
      this.tokens.push({ kind: 'operator', text: ')' })
    } else this.#current.value += char
  }

  #readPowershell(char: string): void {
    if (char === '#' && !this.#word) {
      // Stops before the line break, so that it still ends the command.
      while (this.#at < this.#text.length && this.#text[this.#at] !== '\n') this.#at++
    } else if (char === '(' || char === '{') {
      // "(…)" and "$(…)" run at once, and a block runs when the command uses it.
      const word = this.#current
      // "a$(b)c" becomes the value "a()c" with "b" in subs. The "$" is dropped so that #endWord
      // doesn't take it for a variable.
      const inner = this.#bracketed()
      word.value = `${word.value.replace(/[$@]$/, '')}${char}${CLOSING[char]}`
      word.subs.push(inner)
    } else {
      this.#at++
      if (char === '"' || char === "'") this.#readQuoted(char)
      else this.#current.value += char
    }
  }
}

/** What a POSIX shell on Windows would read differently than cmd and PowerShell do. */
const READ_DIFFERENTLY = /`|\\["'](?=.*\S)|[\u2018-\u201e]|(?:^|\s)[\u2013-\u2015]\w|--%|<#|@["']|\$'/

/** Reads a line as one of the shells of Windows does. */
export function parseWindows(text: string, shell: WindowsShell): SimpleCommand[] {
  // One match anywhere marks the words of every command as unsure, since a quote or escape read
  // differently can move the borders of words far from it.
  const commands = commandsOf(new WindowsReader(text, shell).readAll())
  if (READ_DIFFERENTLY.test(text))
    for (const { words } of commands) for (const word of words) word.unsure = true
  return commands
}
