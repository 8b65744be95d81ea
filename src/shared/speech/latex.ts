import { withSpansHeld } from './held-spans.ts'

const pairs = (table: string) =>
  new Map(table.split(/\s+/).map((pair) => pair.split(':') as [string, string]))
const charMap = (from: string, to: string) => new Map([...from].map((char, at) => [char, [...to][at]!]))

const SYMBOLS = pairs(
  `alpha:α beta:β gamma:γ delta:δ epsilon:ε varepsilon:ε zeta:ζ eta:η theta:θ kappa:κ lambda:λ mu:μ nu:ν xi:ξ
  pi:π rho:ρ sigma:σ tau:τ phi:φ varphi:φ chi:χ psi:ψ omega:ω Gamma:Γ Delta:Δ Theta:Θ Lambda:Λ Pi:Π Sigma:Σ
  Phi:Φ Psi:Ψ Omega:Ω times:× cdot:· div:÷ pm:± mp:∓ le:≤ leq:≤ ge:≥ geq:≥ ne:≠ neq:≠ approx:≈ sim:~ equiv:≡
  propto:∝ infty:∞ sum:∑ prod:∏ int:∫ partial:∂ nabla:∇ to:→ rightarrow:→ leftarrow:← Rightarrow:⇒ implies:⇒
  iff:⇔ in:∈ notin:∉ subset:⊂ subseteq:⊆ cup:∪ cap:∩ forall:∀ exists:∃ emptyset:∅ circ:° degree:° angle:∠
  mid:| ldots:… cdots:… dots:… hbar:ħ displaystyle:`,
)
  .set('quad', ' ')
  .set('qquad', ' ')
const SUPERSCRIPTS = charMap('0123456789+-=()nix°', '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿⁱˣ°')
const SUBSCRIPTS = charMap('0123456789+-=()aeijkmnotx', '₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎ₐₑᵢⱼₖₘₙₒₜₓ')

/** A braced group without inner braces, or a single character. Nested groups resolve from the inside out. */
const ARGUMENT = String.raw` ?(\{[^{}]*\}|[^\s{}\\[])`
/** A fraction or root may hold one level of groups, as in "\frac{x^{2}}{2}". */
const GROUP = String.raw` ?(\{(?:[^{}]|\{[^{}]*\})*\}|[^\s{}\\[])`
const TEXT_STYLE_RE =
  /\\(?:text(?:bf|it|rm)?|math(?:rm|bb|bf|it|sf|cal)|operatorname|boldsymbol|boxed|underline|vec) ?\{([^{}]*)\}/g
const ENVIRONMENT_RE = /\\(?:begin|end) ?\{[^{}]*\}|(?<!\\)&/g
const FRACTION_RE = new RegExp(String.raw`\\[dt]?frac${GROUP}${GROUP}`, 'g')
const ROOT_RE = new RegExp(String.raw`\\sqrt(?:\[([^[\]]*)\])?${GROUP}`, 'g')
const SIZED_DELIMITER_RE = /\\(?:left|right|[bB]igg?) ?(?:([()[\]|])|\\([{}])|\.)/g
const SCRIPT_RE = new RegExp(String.raw`([\^_])${ARGUMENT}`, 'g')
const NESTING_PASSES = 4

const unbraced = (argument: string) => argument.replace(/^\{|\}$/g, '').trim()

/** Puts a compound argument in parentheses, so that "(a+b)/c" is not read as "a+b/c". */
function atom(argument: string): string {
  const text = unbraced(argument)
  return /^(?:[\d.]+|\p{L}|\\[a-zA-Z]+|\([^()]*\))$/u.test(text) ? text : `(${text})`
}

function script(mark: string, argument: string): string {
  const table = mark === '^' ? SUPERSCRIPTS : SUBSCRIPTS
  const chars = [...unbraced(argument).replaceAll(' ', '')].map((char) => table.get(char))
  return chars.every(Boolean) ? chars.join('') : `${mark}${atom(argument)}`
}

/** Converts one LaTeX math expression to plain symbols. */
function mathToText(math: string): string {
  // In "\in\mathbb{R}", the letter must not become part of the first command.
  let text = math.replace(ENVIRONMENT_RE, '').replace(/(?<=\\[a-z]+)(?=\\(?:math|text|operator))/gi, ' ')
  for (let pass = 0; pass < NESTING_PASSES; pass++) {
    text = text
      .replace(TEXT_STYLE_RE, '$1')
      .replace(FRACTION_RE, (_, over, under) => `${atom(over)}/${atom(under)}`)
      .replace(ROOT_RE, (_, index = '', radicand) => `${index === '3' ? '∛' : `${index}√`}${atom(radicand)}`)
      .replace(SIZED_DELIMITER_RE, '$1$2')
  }
  return text
    .replace(/\\([a-zA-Z]+)/g, (_, name) => SYMBOLS.get(name) ?? name)
    .replace(/\\[,;:! \\]/g, ' ')
    .replace(SCRIPT_RE, (_, mark, argument) => script(mark, argument))
    .replace(/(?<!\\)[{}]/g, '')
    .replace(/\\([{}%$#&_])/g, '$1')
    .replaceAll('=', ' = ')
    .replace(/[ \t]+/g, ' ')
    .trim()
}

const DELIMITED_MATH_RE = /(?<!\$)\$\$(?!\$)([^$]+)\$\$(?!\$)|\\\[([\s\S]+?)\\\]|\\\(([\s\S]+?)\\\)/g
const COMMAND_RUN_RE = /\\[a-zA-Z]+(?:\{[^{}]*\}|\[[^[\]]*\]|[ \t\w^{}()+\-*/=.,]|\\[a-zA-Z])*/g

/** Tells "$x^2$" from the text between two prices. */
const isMath = (text: string) =>
  /[\\^_{}]/.test(text) ||
  (/^\D/.test(text) && /=/.test(text) && /[a-z]/i.test(text)) ||
  /^\d*[a-z](?:\([\w ,]+\))?(?: ?[-+*/<>] ?\w+)*$/i.test(text) ||
  /^\d[\d.,]*(?: ?[-+*/=<>] ?[\d.,]+)+$/.test(text)
/** Restaurant guides write price levels between which words stand, as in "Luigi ($$) and Chez Anna ($$$)". */
const isDisplayMath = (text: string) => isMath(text) || /^[\d(][^a-z]*[-+*/=<>]/i.test(text)

const WINDOWS_PATH_RE = /\b[A-Z]:\\[^\s$]*/g
const CODE_SPAN_RE = /`[^`]+`/g
/** A mark next to a blank, or before a digit, is a price's, and one before a name a variable's: "$HOME_DIR/$USER". */
const DOLLAR_SPAN_RE = /(?<![\\$])\$(?! )([^$\n]+)(?<![ \\])\$(?![\d$_{(]|(?!(?:th|s)\b)[a-z])/gi

/**
 * Returns the text of an escaped pair of brackets. Markdown escapes its brackets as LaTeX opens a formula, as in "section
 * 2\(a\)", "\(optional\)" and "\[1\]", and so do commands and paths, which stay as written.
 */
function bracketed(span: string, inner: string, before: string, after: string): string {
  const hasMath = isMath(inner)
  if (/\\ ?$/.test(before) || (!hasMath && /["'“‘/]$/.test(before))) return span
  const isParagraphLetter = /(?:^|\n)[ \t]*$/.test(before) && /^ \p{Lu}/u.test(after)
  const isText = span.startsWith('\\[')
    ? !isDisplayMath(inner.trim()) || inner.length === 1
    : (/\w$/.test(before) && /^[a-z\d]/i.test(inner)) ||
      isParagraphLetter ||
      (!hasMath && /\p{Ll}{3}(?!\()/u.test(inner))
  const text = hasMath || !isText ? mathToText(inner) : inner
  return isText ? `${span[1]}${text}${span.at(-1)}` : text
}

/** Models use these tags where Markdown has no mark, as in "m<sup>2</sup>" and "<kbd>Ctrl</kbd>". */
const HTML_TAG_RE = /<(sup|sub|kbd|u)>([^<>\n]*)<\/\1>/gi

function untagged(tag: string, inner: string): string {
  const mark = { sup: '^', sub: '_' }[tag.toLowerCase()]
  if (!mark) return inner
  const text = script(mark, inner)
  // The raised text of "19th" or of a footnote's sign "[1]" is no exponent.
  return text.startsWith(mark) && /^(?:\*+|[^\d+\-*/=]+|\[\d+\])$/.test(inner) ? inner : text
}

const delimitedMathToText = (text: string) =>
  text
    .replace(HTML_TAG_RE, (_, tag, inner) => untagged(tag, inner))
    .replace(DELIMITED_MATH_RE, (span, dollars, display, inline, at) => {
      if (dollars) return isDisplayMath(dollars.trim()) ? mathToText(dollars) : span
      return bracketed(span, display ?? inline, text.slice(0, at), text.slice(at + span.length))
    })
    .replace(DOLLAR_SPAN_RE, (span, inner) => (isMath(inner) ? mathToText(inner) : span))

/** Converts the delimited LaTeX of a text to plain symbols, except in code spans. */
export const mathToPlainText = (text: string): string =>
  /\$|\\[([]|<\//.test(text) ? withSpansHeld(text, CODE_SPAN_RE, delimitedMathToText) : text

/** Converts every LaTeX span of a text to plain symbols. */
export function latexToText(text: string): string {
  if (!/[\\$^_]|<\//.test(text)) return text
  return withSpansHeld(text, WINDOWS_PATH_RE, (masked) =>
    delimitedMathToText(masked).replace(
      COMMAND_RUN_RE,
      (run) => mathToText(run) + run.slice(run.trimEnd().length),
    ),
  )
}
