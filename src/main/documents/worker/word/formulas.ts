/*
 * Turns a formula's element tree into one line of text by recursion. Fractions, scripts, roots,
 * sums and brackets have their own patterns, and other elements join the texts of their children.
 */
import { attribute, elementsOf, type XmlElement } from './xml.ts'

/** What stands between the parts of a function, a matrix and lines of equations. */
const GAPS: Record<string, string> = { func: ' ', mr: ' ', m: '; ', eqArr: '; ' }

const kindOf = ({ tag }: XmlElement) => tag.replace(/^.*:/, '')

/** A formula as it would be typed, such as "x^2" or "(a+b)/2". */
export function formulaText(element: XmlElement): string {
  const kind = kindOf(element)
  if (element.name === 'del') return ''
  if (kind === 't') return element.children.filter((node) => typeof node === 'string').join('')
  const child = (name: string, parent = element) => elementsOf(parent).find((node) => kindOf(node) === name)
  // A number or a single character stays bare and longer text gets parentheses, so "a+b" over "2"
  // gives "(a+b)/2". An empty part also drops its `before`, which leaves no lone "^".
  const grouped = (name: string, before = '') => {
    const part = child(name)
    const text = part ? formulaText(part) : ''
    if (!text) return ''
    return before + (/^(?:[\d.,]+|.)$/u.test(text) ? text : `(${text})`)
  }
  const sign = (name: string, otherwise: string) =>
    attribute(child(name, child(`${kind}Pr`)), 'val') ?? otherwise
  const limits = () => grouped('sub', '_') + grouped('sup', '^') + grouped('lim', '_')
  if (kind === 'f') return `${grouped('num')}/${grouped('den')}`
  if (/^(?:sSup|sSub|sSubSup|limLow)$/.test(kind)) return grouped('e') + limits()
  if (kind === 'rad') {
    const degree = grouped('deg')
    return degree ? `${grouped('e')}^(1/${degree})` : `√${grouped('e')}`
  }
  if (kind === 'nary') return `${sign('chr', '∫')}${limits()} ${grouped('e')}`
  // Parts without text are dropped before joining, so they add no separator: a matrix gives "1 0;
  // 0 1".
  const parts = elementsOf(element).map(formulaText).filter(Boolean)
  if (kind === 'd') return sign('begChr', '(') + parts.join(sign('sepChr', '|')) + sign('endChr', ')')
  return parts.join(GAPS[kind] ?? '')
}
