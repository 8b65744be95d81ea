const STARTS_IMPORT = /^\s*import[\s{"']/
/** With the imported file's name, or with ";". */
const ENDS_STATEMENT = /(?:(["'])[^"']*\1;?|;)\s*$/

/** Returns a source without its import statements, which say little about how it works. */
export function stripImportLines(source: string): string {
  let isInImport = false
  const kept = source.split('\n').filter((line) => {
    const isImport = isInImport || STARTS_IMPORT.test(line)
    isInImport = isImport && !ENDS_STATEMENT.test(line)
    return !isImport
  })
  return kept
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trimStart()
}
