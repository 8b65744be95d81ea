import { existsSync } from 'node:fs'
import { win32 } from 'node:path'
import { AGENT_PROGRAMS, type StartableAgent } from '../agent-programs.ts'
import { psQuote } from './powershell.ts'

type Variables = Readonly<Record<string, string | undefined>>

const RANKS = [/\.exe$/i, /\.ps1$/i, /\.(?:cmd|bat)$/i]

/** The folders in which the installers of coding agents put their programs. */
export function winAgentDirs(env: Variables): string[] {
  const { USERPROFILE: home, APPDATA: roaming, LOCALAPPDATA: local, ProgramFiles: programs } = env
  return [
    home && win32.join(home, '.local', 'bin'),
    roaming && win32.join(roaming, 'npm'),
    local && win32.join(local, 'Microsoft', 'WinGet', 'Links'),
    programs && win32.join(programs, 'nodejs'),
  ].flatMap((folder) => folder || [])
}

/** The best of these lines that is the full path of a program. */
export function pickAgentPath(lines: readonly string[]): string | undefined {
  const paths = lines.map((line) => line.trim()).filter((line) => /^(?:[a-z]:\\|\\\\)/i.test(line))
  return RANKS.map((rank) => paths.find((path) => rank.test(path))).find(Boolean)
}

/** Finds an agent's program in the folders of its installers and on PATH. */
export function winAgentPath(
  agent: StartableAgent,
  env: Variables,
  exists: (path: string) => boolean = existsSync,
): string | undefined {
  const path = Object.entries(env).find(([name]) => name.toUpperCase() === 'PATH')?.[1] ?? ''
  const folders = [...winAgentDirs(env), ...path.split(';')].filter((folder) => win32.isAbsolute(folder))
  const { command } = AGENT_PROGRAMS[agent]
  const names = ['.exe', '.ps1', '.cmd', '.bat'].map((ending) => command + ending)
  return pickAgentPath(
    folders.flatMap((folder) => names.map((name) => win32.join(folder, name))).filter(exists),
  )
}

/** A batch file hands its arguments to the command interpreter, which would run parts of a brief. */
export const takesBriefArg = (exe: string): boolean => !/\.(?:cmd|bat)$/i.test(exe)

/** The PowerShell lines that start an agent with its brief as one argument. */
export function agentLaunchScript({ exe, promptFile }: { exe: string; promptFile?: string }): string {
  const withBrief = promptFile && takesBriefArg(exe)
  return [
    ...(/\.ps1$/i.test(exe)
      ? ['Set-ExecutionPolicy -Scope Process -ExecutionPolicy Bypass -Force -ErrorAction SilentlyContinue']
      : []),
    '$jarnAgentArgs = @()',
    ...(withBrief
      ? [
          `$jarnBrief = [System.IO.File]::ReadAllText(${psQuote(promptFile)}, [System.Text.Encoding]::UTF8)`,
          `Remove-Item -LiteralPath ${psQuote(promptFile)}`,
          // PowerShell 5.1 does not escape quotes for a program, which reads its arguments by other rules.
          `$jarnBrief = [regex]::Replace($jarnBrief, '(\\\\*)"', '$1$1\\"')`,
          `if ($jarnBrief -match '\\s') { $jarnBrief = [regex]::Replace($jarnBrief, '(\\\\+)$', '$1$1') }`,
          '$jarnAgentArgs += $jarnBrief',
        ]
      : []),
    `& ${psQuote(exe)} @jarnAgentArgs`,
  ].join('\n')
}
