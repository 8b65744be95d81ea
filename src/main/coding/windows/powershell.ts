/** The value as PowerShell reads it back unchanged. It also takes the typographic quotes as quotes. */
export const psQuote = (text: string): string => `'${text.replace(/['‘’‚‛]/g, (quote) => quote + quote)}'`

/** The form that the option "-EncodedCommand" takes. */
export const encodeScript = (script: string): string => Buffer.from(script, 'utf16le').toString('base64')

/** Windows compares folder names without regard to letter case. */
const dirKey = (folder: string) =>
  folder
    .trim()
    .replace(/[\\/]+$/, '')
    .toLowerCase()

/** A PATH value with further folders before the others, each once. */
export function pathWithDirs(path: string, dirs: readonly string[]): string {
  const folders = new Map<string, string>()
  const parts = path.split(';').filter((part) => part.trim())
  const known = new Set(parts.map(dirKey))
  for (const folder of [...dirs.filter((dir) => dir.trim() && !known.has(dirKey(dir))), ...parts])
    if (!folders.has(dirKey(folder))) folders.set(dirKey(folder), folder)
  return [...folders.values()].join(';')
}

/** Script lines that add what was installed since the shell started, and put these folders first. */
export function winPathRefresh(dirs: readonly string[]): string[] {
  const stored =
    "try { foreach ($p in (([Environment]::GetEnvironmentVariable('Path','User') + ';' + [Environment]::GetEnvironmentVariable('Path','Machine')) -split ';')) { if ($p -and (($env:Path -split ';') -notcontains $p)) { $env:Path += ';' + $p } } } catch {}"
  const given = dirs.map((dir) => dir.trim()).filter(Boolean)
  if (given.length === 0) return [stored]
  const list = given.map(psQuote).join(',')
  return [
    stored,
    `try { foreach ($p in @(${list})) { if ((Test-Path -LiteralPath $p) -and (($env:Path -split ';') -notcontains $p)) { $env:Path = $p + ';' + $env:Path } } } catch {}`,
  ]
}
