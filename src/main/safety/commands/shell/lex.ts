import { plainWord, type ShellWord } from './word.ts'

export type ShellToken = { kind: 'word'; word: ShellWord } | { kind: 'operator' | 'redirect'; text: string }

const REDIRECT = /^(?:&>>|<<<|<<-|>>|>&|>\||<<|<&|&>|<>|[<>])/
const OPERATOR = /^(?:&&|\|\||\|&|;;|[;&|()\n])/
const OPERATOR_ALIASES: Record<string, string> = { '|&': '|', ';;': ';', '\n': ';' }
/** With one of these in a substitution, a ")" may not be the one that closes it. */
const HIDES_PARENTHESIS = /(?:^|[\s;&|(])#|<<|\$['{]|`|\bcase\b/
/** "mktemp -d" and 'mktemp "${TMPDIR:-/tmp}/build.XXXXXX"' */
const MAKES_TEMPORARY =
  /^\s*mktemp(?: -d)?(?: -t [\w.-]+| (["']?)(?:\$TMPDIR|\$\{TMPDIR(?::-\/tmp)?\}|\/tmp)\/[\w.-]+\1)?\s*$/

/** Reads from just after an opening parenthesis to the one that closes it. */
function balanced(text: string, start: number): { inner: string; end: number; closed: boolean } {
  let depth = 1
  let quote = ''
  for (let at = start; at < text.length; at++) {
    const char = text[at]
    if (char === '\\' && quote !== "'") at++
    else if (quote) quote = char === quote ? '' : quote
    else if (char === '"' || char === "'") quote = char
    else if (char === '(') depth++
    else if (char === ')' && --depth === 0) return { inner: text.slice(start, at), end: at + 1, closed: true }
  }
  return { inner: text.slice(start), end: text.length, closed: false }
}

/** "$(cat <<'END' … )", in which people and models write texts of several lines. */
const QUOTED_DOCUMENT = /\$\(cat <<-?\s*'(\w+)'\n((?:(?!\1\n)[^\n]*\n)*?)\1\n\s*\)/y

/** "((at++))" and "((at = 0; at < 3; at++))", which run nothing. */
const ARITHMETIC = /\(\((?=[^)]*(?:[=<>]|\+\+|--))(?:[^()'"`\\]|(?<!\$)\([^()'"`\\]*\))*\)\)/y

/** '${data:+-d "$data"}', which gives these words only if the variable has a value. */
const OPTIONAL_WORDS =
  /\$\{\w+:?\+((?:[^\s"'`\\{}$#;&|<>()]|[ \t]|\$\w+(?!\w)|"(?:[^"`\\{}$]|\$\w+(?!\w))*")+)\}(?=[\s;&|)]|$)/y

class Lexer {
  readonly tokens: ShellToken[] = []
  readonly #text: string
  #at = 0
  #word: ShellWord | null = null
  /** The characters of the current word that stood outside quotes. */
  #bare = ''
  /** Where the current word begins in the text. */
  #wordAt = 0
  readonly #readsComments: boolean
  #documents: { delimiter: ShellWord; expands: boolean; stripsTabs: boolean }[] = []

  constructor(text: string, readsComments = true) {
    this.#text = text
    this.#readsComments = readsComments
  }

  get #current(): ShellWord {
    this.#word ??= plainWord('')
    return this.#word
  }

  readAll(): ShellToken[] {
    while (this.#at < this.#text.length) this.#readNext()
    this.#endWord()
    return this.tokens
  }

  #endWord(): void {
    const word = this.#word
    if (!word) return
    const open = this.#bare.indexOf('{')
    if (open >= 0 && /,|\.\./.test(this.#bare.slice(open, this.#bare.lastIndexOf('}') + 1)))
      word.dynamic = true
    if (/[*?[]/.test(this.#bare)) word.globs = true
    if (word.dynamic && this.#bare === '') word.undivided = true
    // An interactive shell replaces "!!" and "!-2" with an earlier line.
    if (/![^=(]/.test(this.#bare)) word.unsure = true
    const name = /^\w+\+?=/.exec(word.value)?.[0]
    if (name && !this.#text.startsWith(name, this.#wordAt)) word.quotedName = true
    const before = this.tokens.at(-1)
    if (before?.kind === 'redirect' && /^<<-?$/.test(before.text))
      this.#documents.push({
        delimiter: word,
        expands: this.#bare === word.value,
        stripsTabs: before.text === '<<-',
      })
    this.tokens.push({ kind: 'word', word })
    this.#word = null
    this.#bare = ''
  }

  /** Returns the text before the next `char` and moves past it. */
  #until(char: string): string {
    const found = this.#text.indexOf(char, this.#at)
    if (found < 0 && char !== '\n') this.#current.unsure = true
    const text = this.#text.slice(this.#at, found < 0 ? undefined : found)
    this.#at += text.length + 1
    return text
  }

  /**
   * Reads a document as the text that it stands for. The bash of macOS looks for the closing parenthesis in the document
   * too, so either it finds the same one, or nothing that could run is in its way.
   */
  #readQuotedDocument(end: number): boolean {
    QUOTED_DOCUMENT.lastIndex = this.#at
    const [whole, , body = ''] = QUOTED_DOCUMENT.exec(this.#text) ?? []
    if (!whole) return false
    const after = this.#at + whole.length
    if (after !== end && (/["`$\\]/.test(body) || !/^"?\s*$/.test(this.#text.slice(after)))) return false
    this.#current.value += body.trimEnd()
    this.#at = after
    return true
  }

  #readParenthesised(shownAs: string): void {
    const { inner, end, closed } = balanced(this.#text, this.#at + 2)
    if (this.#readQuotedDocument(end)) return
    this.#at = end
    // It makes a new file or folder among the temporary ones.
    if (MAKES_TEMPORARY.test(inner) && shownAs === '$()') {
      this.#current.value += '$TMPDIR/new'
      this.#current.dynamic = true
      return
    }
    if (inner.trim() === 'pwd' && shownAs === '$()') {
      this.#current.value += '$PWD'
      this.#current.dynamic = true
      return
    }
    const nestsInQuotes = inner.includes('"') && inner.includes('$(')
    // Arithmetic evaluates the value of a variable, and runs the substitutions in that value.
    const evaluates = inner.startsWith('(') && /[a-z_$]/i.test(inner)
    const isUnsure = !closed || nestsInQuotes || evaluates || HIDES_PARENTHESIS.test(inner)
    this.#addSubstitution(inner, shownAs, isUnsure)
  }

  #addSubstitution(inner: string, shownAs: string, isUnsure: boolean): void {
    const word = this.#current
    word.value += shownAs
    word.subs.push(inner)
    word.dynamic = true
    if (isUnsure) word.unsure = true
  }

  #readOptionalWords(): boolean {
    OPTIONAL_WORDS.lastIndex = this.#at
    const [whole = '', words = ''] = OPTIONAL_WORDS.exec(this.#text) ?? []
    for (const token of lex(words))
      if (token.kind === 'word')
        this.tokens.push({ ...token, word: { ...token.word, unsure: true, isOptional: true } })
    this.#at += whole.length
    return whole !== ''
  }

  /** Reads what begins with "$" or a backquote. */
  #readExpansion(isQuoted: boolean): void {
    if (!isQuoted && !this.#word && this.#readOptionalWords()) return
    if (!isQuoted) this.#bare += '$'
    const ahead = this.#text.slice(this.#at, this.#at + 80)
    if (ahead.startsWith('$(')) this.#readParenthesised('$()')
    else if (this.#text[this.#at++] === '`') {
      const inner = this.#until('`')
      this.#addSubstitution(inner, '$()', inner.includes('\\'))
    } else {
      const word = this.#current
      word.value += '$'
      word.dynamic = true
      // These forms have quoting rules of their own, and some of them evaluate code.
      if (/^\$(?:\{(?!\w+\}|PIPESTATUS\[\d\]\})|\w*\[|\\\n)/.test(ahead) || (!isQuoted && ahead[1] === "'"))
        word.unsure = true
    }
  }

  /** Without `closer`, it reads to the end, as for the text of a here-document. */
  readQuoted(closer?: '"'): ShellWord {
    const word = this.#current
    while (this.#at < this.#text.length) {
      const char = this.#text[this.#at]!
      if (char === '$' || char === '`') {
        this.#readExpansion(true)
        continue
      }
      this.#at++
      if (char === closer) return word
      const literal = char === '\\' ? (this.#text[this.#at++] ?? '') : char
      if (char === '\\' && !'$`"\\'.includes(literal)) word.lossy = true
      word.value += literal
    }
    if (closer) word.unsure = true
    return word
  }

  /** A document is cut out, so that a quote in it can't hide the commands that follow. */
  #readDocuments(): void {
    for (const { delimiter, expands, stripsTabs } of this.#documents.splice(0)) {
      const lines: string[] = []
      while (this.#at < this.#text.length) {
        const line = this.#until('\n')
        if ((stripsTabs ? line.replace(/^\t+/, '') : line) === delimiter.value) break
        lines.push(line)
      }
      delimiter.body = lines.join('\n')
      delimiter.expandsBody = expands
      const expanded = expands ? new Lexer(delimiter.body).readQuoted() : plainWord('')
      delimiter.subs.push(...expanded.subs)
      const joinsLines = expands && lines.some((line) => line.endsWith('\\'))
      if (expanded.unsure || joinsLines || delimiter.dynamic || delimiter.lossy) delimiter.unsure = true
    }
  }

  #readPunctuation(ahead: string): void {
    if (/^[<>]\(/.test(ahead)) {
      this.#endWord()
      this.#readParenthesised('/dev/fd/63')
      // In a shell, the word goes on, and a "#" here begins no comment.
      if (this.#text[this.#at] === '#') this.#current.unsure = true
      this.#endWord()
      return
    }
    const redirect = REDIRECT.exec(ahead)?.[0]
    const isTarget = this.tokens.at(-1)?.kind === 'redirect'
    if (redirect && !isTarget && /^\d+$/.test(this.#bare) && this.#bare === this.#word?.value) {
      this.#word = null
      this.#bare = ''
    }
    // "((" begins arithmetic, in which "<<" is no here-document.
    const isArithmetic = ahead.startsWith('((') && !ahead.startsWith('(((')
    if (isArithmetic) this.#current.unsure = true
    this.#endWord()
    ARITHMETIC.lastIndex = this.#at
    const computed = isArithmetic && ARITHMETIC.exec(this.#text)?.[0]
    if (computed) {
      this.#at += computed.length
      return
    }
    const text = redirect ?? OPERATOR.exec(ahead)![0]
    this.tokens.push({ kind: redirect ? 'redirect' : 'operator', text: OPERATOR_ALIASES[text] ?? text })
    this.#at += text.length
    if (text === '\n') this.#readDocuments()
  }

  #readNext(): void {
    const char = this.#text[this.#at]!
    if (!this.#word) this.#wordAt = this.#at
    if (char === '$' || char === '`') this.#readExpansion(false)
    else if ('<>&|;()\n'.includes(char)) this.#readPunctuation(this.#text.slice(this.#at, this.#at + 3))
    else if (char === '#' && !this.#word && this.#readsComments) {
      this.#until('\n')
      this.#at--
    } else {
      this.#at++
      this.#readCharacter(char)
    }
  }

  #readCharacter(char: string): void {
    if (char === ' ' || char === '\t') this.#endWord()
    else if (char === '"') this.readQuoted('"')
    else if (char === "'") this.#current.value += this.#until("'")
    else if (char === '\\') {
      const escaped = this.#text[this.#at++]
      if (escaped === undefined) this.#current.unsure = true
      else if (escaped !== '\n') this.#current.value += escaped
    } else {
      this.#current.value += char
      this.#bare += char
    }
  }
}

/** Splits a line as a POSIX shell does. It never fails, and expands nothing. */
export const lex = (text: string, readsComments = true): ShellToken[] =>
  new Lexer(text, readsComments).readAll()
