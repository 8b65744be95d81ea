import { cleanInline } from '../../../../shared/page-text/markup.ts'
import { type KeyComboOptions, parseKeyCombo, withMacCommand } from './key-combo.ts'

/** "Cmd+K (Ctrl+K on Windows)" */
const FOR_OTHERS = / ?\([^()]*\b(?:windows|linux|pc)\b[^()]*\)/gi

/** Reads the combination for a Mac from a table cell that may hold several. */
export function pickMacCombo(cell: string, options?: KeyComboOptions): string | null {
  // Keys that stand side by side are separate pieces of code.
  const plain = cell.replace(/``|<\/?kbd>/gi, ' ').replaceAll('`', '')
  const text = withMacCommand(cleanInline(plain).replace(FOR_OTHERS, ''))
  const parts = text
    .split(/ (?:or|\/|,) |(?<=\b(?:command|cmd|option)\+\S{1,40}) (?=(?:ctrl|alt)\+)/i)
    .flatMap((part) => part.split(/ ?\/ ?(?=[A-Z⌘⌃⌥⇧])/))
    .map((part) => part.trim())
    .filter(Boolean)
  const combos = (parts.length > 0 ? parts : [text])
    .map((part) => parseKeyCombo(part, options))
    .filter((combo) => combo !== null)
  return combos.find((combo) => /\b(?:cmd|option)\b/.test(combo)) ?? combos[0] ?? null
}
