const PLAIN_CHARACTERS = String.raw`[\w.,:/@=+~-]`
/** Neither cmd.exe nor PowerShell would change the quoted text. */
const QUOTED = String.raw`"[^"$%\`\\^!\n\r]*"`
const LINE = new RegExp(`^(?:${PLAIN_CHARACTERS}|${QUOTED}| )+$`)
const WORD = new RegExp(`(?:${PLAIN_CHARACTERS}|${QUOTED})+`, 'g')

/**
 * The words of a line that starts git or gh and nothing else, and that every shell reads in the same way, so that the
 * program can run without a shell. Null for any other line.
 */
export function directWords(line: string): string[] | null {
  const text = line.trim()
  if (!/^(?:git|gh) /.test(text) || !LINE.test(text)) return null
  const words = text.match(WORD) ?? []
  // Only a shell would put the home folder in place of "~".
  return words.some((word) => word.startsWith('~')) ? null : words.map((word) => word.replaceAll('"', ''))
}
