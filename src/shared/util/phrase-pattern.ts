/**
 * A template tag for patterns over what people say or type. The pattern ignores case, a "'" in it matches a straight,
 * a curly or a missing apostrophe, and line breaks with their indentation are left out. An interpolated pattern
 * becomes one group; an interpolated list becomes one group of alternatives.
 */
export function phrase(template: TemplateStringsArray, ...parts: (RegExp | readonly string[])[]): RegExp {
  const expand = (source: string) => source.replace(/\n\s*/g, '').replaceAll("'", "['’]?")
  const groups = parts.map((part) => `(?:${part instanceof RegExp ? part.source : expand(part.join('|'))})`)
  return new RegExp(template.raw.map((source, at) => expand(source) + (groups[at] ?? '')).join(''), 'i')
}

export const escapeRegExp = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')

/** Matches the text literally, in any case, where it is not part of a longer word. */
export const wholeWords = (text: string): RegExp => new RegExp(`(?<!\\w)${escapeRegExp(text)}(?!\\w)`, 'i')
