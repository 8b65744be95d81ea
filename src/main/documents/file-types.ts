/**
 * Judges files by the ending of their name alone, never by their bytes. The patterns tell text
 * that can be written as it is from Office files that need a program, and the guidance tries
 * spreadsheets before documents, with one shared phrase for both.
 */
const WRITABLE =
  /\.(?:txt|text|md|markdown|csv|tsv|json|jsonl|html?|svg|xml|ya?ml|toml|ini|log|css|tex|rst|srt|vtt|ics|vcf|sql)$/i
const OFFICE_SPREADSHEET = /\.(?:xlsx|xlsm|xlsb|xls|ods)$/i
const OFFICE_DOCUMENT = /\.(?:docx?|pptx?|odt|odp)$/i

export const TEXT_FILES_ONLY = 'files writes text files only (.txt, .md, .csv, .json, .html, .svg …)'
/**
 * Matches the last ending only, such as ".gz" in "a.tar.gz".
 */
export const EXTENSION = /\.[a-z\d]{1,9}$/i
export const isWritableText = (name: string) => WRITABLE.test(name)
export const isWorkbook = (name: string) => /\.xlsx$/i.test(name)

/** Tells the planner how to work on an Office file; null for any other file. */
export function officeToolGuidance(name: string, action: string, isWindows: boolean): string | null {
  // Any action other than "read" counts as writing.
  const how = `not a plain text file: ${action === 'read' ? 'read' : 'create or update'} it programmatically via session using Python`
  if (OFFICE_SPREADSHEET.test(name)) {
    const orExcel = isWindows ? ' or Excel COM (PowerShell New-Object -ComObject Excel.Application)' : ''
    return `${name} is a binary spreadsheet, ${how} (openpyxl or pandas)${orExcel} instead of cell-by-cell GUI clicks.`
  }
  return OFFICE_DOCUMENT.test(name)
    ? `${name} is a binary Office document, ${how} (python-docx / python-pptx)${isWindows ? ' or Office COM' : ''} instead of raw text.`
    : null
}
