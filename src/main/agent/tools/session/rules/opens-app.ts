const START_APP =
  /^\s*(?:start-process|saps|start)\s+(?:-filepath\s+)?(["']?)([a-z][\w.-]*?(?:\.exe)?)\1(?:\s+(?:-argumentlist\s+)?(?:"([^"]+)"|'([^']+)'|([^\s"']+)))?\s*$/i
/** What may break out of a quoted path, or name further commands. */
const SHELL_SYNTAX = /[;|&<>`{}()\r\n]|\$(?!env:userprofile\b)/i
const FULL_PATH = /^(?:[a-z]:\\|\\\\|~|\$env:userprofile)/i
const RUNS_CODE =
  /\.(?:exe|com|bat|cmd|ps1|psm1|vbs|vbe|js|jse|wsf|wsh|hta|msi|msp|scr|cpl|msc|lnk|url|reg|pif)[\s.]*$/i
/** Programs that run whatever they are handed. */
const RUNS_WHAT_IT_IS_HANDED = new Set(
  'cmd powershell pwsh powershell_ise wt wsl bash sh zsh python pythonw python3 py node deno bun ruby perl php java javaw wscript cscript mshta rundll32 regsvr32 msiexec installutil msbuild control explorer conhost forfiles schtasks at sc reg regedit runas ssh certutil bitsadmin curl'.split(
    ' ',
  ),
)

/** The app, and the document, that a PowerShell line opens. Undefined for a line that does anything else. */
export function onlyOpensApp(line: string): { app: string; file?: string } | undefined {
  const [, , app = '', double, single, bare] = START_APP.exec(line) ?? []
  const file = double ?? single ?? bare
  if (!app || RUNS_WHAT_IT_IS_HANDED.has(app.toLowerCase().replace(/\.exe$/, ''))) return undefined
  if (file === undefined) return { app }
  if (SHELL_SYNTAX.test(file) || !FULL_PATH.test(file) || RUNS_CODE.test(file)) return undefined
  return { app, file }
}
