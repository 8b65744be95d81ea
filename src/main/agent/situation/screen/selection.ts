const onOneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

/**
 * Returns a line that quotes what the user has selected in the text, or nothing. A selection that the text does
 * not hold is left out, because it may be in Jarn's own text field.
 */
export function selectionNote(text: string, selected: string): string {
  const isShown = selected.trim() && onOneLine(text).includes(onOneLine(selected))
  return isShown ? `(the user has selected: ${JSON.stringify(selected)})` : ''
}
