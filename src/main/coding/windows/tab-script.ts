import { encodeScript, psQuote, winPathRefresh } from './powershell.ts'

interface TabScript {
  title?: string
  /** Receives the shell's process id. */
  pid: string
  pathDirs: readonly string[]
  folder: string
  command: string
  /** Receives what the command prints. */
  log: string
  /** Receives the folder in which the shell stands. */
  cwd: string
  /** Receives the exit code. */
  done: string
  /** Further command lines arrive in `next`, and the tab renames that to `run` to take one. */
  next: string
  run: string
}

/** PowerShell can also stand in a place that is no folder, such as the registry. */
const folderNote = (cwd: string) =>
  `try { [System.IO.File]::WriteAllText(${psQuote(cwd)}, (Get-Location -PSProvider FileSystem).ProviderPath) } catch {}`

/** Runs `body` under a transcript, and writes its exit code. The folder is known before that. */
const recorded = (body: readonly string[], { log, cwd, done }: Pick<TabScript, 'log' | 'cwd' | 'done'>) => [
  `try { Start-Transcript -LiteralPath ${psQuote(log)} -Force | Out-Null } catch {}`,
  '$jarnOk = $false; $global:LASTEXITCODE = 0',
  'try {',
  ...body,
  '$jarnOk = $?',
  '} catch { Write-Host $_ -ForegroundColor Red } finally {',
  '$jarnCode = if ($jarnOk) { 0 } elseif ($LASTEXITCODE) { $LASTEXITCODE } else { 1 }',
  'try { Stop-Transcript | Out-Null } catch {}',
  folderNote(cwd),
  `[System.IO.File]::WriteAllText(${psQuote(done)}, [string]$jarnCode)`,
  '}',
]

/** The PowerShell script that a tab of Jarn's runs. The tab stays open after it. */
export function winTabScript(tab: TabScript): string {
  const { title = '', pid, pathDirs, folder, command, done, next, run } = tab
  const [nextFile, runFile] = [psQuote(next), psQuote(run)]
  return [
    `$Host.UI.RawUI.WindowTitle = ${psQuote(title || 'Jarn')}`,
    `[System.IO.File]::WriteAllText(${psQuote(pid)}, [string]$PID)`,
    ...winPathRefresh(pathDirs),
    `Set-Location -LiteralPath ${psQuote(folder)}`,
    ...(command.trim()
      ? recorded([command], tab)
      : [`[System.IO.File]::WriteAllText(${psQuote(done)}, '0')`]),
    // A rename is one step, so that either the tab or the call that gave the line has it.
    'while ($true) {',
    `if (Test-Path -LiteralPath ${nextFile}) {`,
    `try { [System.IO.File]::Move(${nextFile}, ${runFile}) } catch { Start-Sleep -Milliseconds 100; continue }`,
    `$jarnLine = [System.IO.File]::ReadAllText(${runFile}, [System.Text.Encoding]::UTF8); Remove-Item -LiteralPath ${runFile}`,
    'Write-Host ("PS " + (Get-Location).Path + "> " + $jarnLine)',
    ...recorded(['Invoke-Expression $jarnLine'], tab),
    '}',
    // The user takes the tab over with any key.
    'if ([Console]::KeyAvailable) { break }',
    'Start-Sleep -Milliseconds 200',
    '}',
    '$global:jarnPrompt = $function:prompt',
    `function global:prompt { ${folderNote(tab.cwd)}; & $global:jarnPrompt }`,
  ].join('\n')
}

/**
 * The short script that reads the tab's own from its file. "cmd.exe" takes only 8,191 characters, and PowerShell's policy
 * forbids most users to run a script file itself.
 */
export const fromFile = (file: string): string =>
  encodeScript(
    [
      `$jarnFile = ${psQuote(file)}`,
      '$jarnScript = [System.IO.File]::ReadAllText($jarnFile)',
      'Remove-Item -LiteralPath $jarnFile',
      '. ([ScriptBlock]::Create($jarnScript))',
    ].join('\n'),
  )

export interface TabLaunch {
  program: string
  args: string[]
  cwd?: string
}

/** The program and arguments that open a tab. A ";" separates the commands of Windows Terminal. */
export function winTabLaunch(
  launcher: 'wt' | 'console',
  folder: string,
  encoded: string,
  { comspec = 'cmd.exe', title = 'Jarn' } = {},
): TabLaunch {
  const shell = ['powershell.exe', '-NoLogo', '-NoExit', '-EncodedCommand', encoded]
  if (launcher === 'console') return { program: comspec, args: ['/c', 'start', '', ...shell], cwd: folder }
  const plain = folder.replace(/[\\/]+$/, '')
  const dir = /^[a-z]:$/i.test(plain) ? `${plain}\\.` : plain
  const options = ['--title', title.replaceAll(';', ' ') || 'Jarn', '--suppressApplicationTitle']
  return {
    program: 'wt.exe',
    args: ['-w', '0', 'new-tab', ...options, '-d', dir.replaceAll(';', '\\;'), ...shell],
  }
}

/** What a command printed, from its transcript file. */
export function transcriptBody(raw: string): string {
  let isBanner = false
  const lines = raw
    .replace(/^\ufeff/, '')
    .split(/\r?\n/)
    .filter((line) => {
      const isRule = /^\*{10,}\s*$/.test(line)
      if (isRule) isBanner = !isBanner
      return !isRule && !isBanner && !/^Transcript st(?:arted|opped), output file is /i.test(line)
    })
  return lines
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
