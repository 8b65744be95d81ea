import { win32 } from 'node:path'

const windowsFolder = () => process.env.SystemRoot || 'C:\\Windows'

/** Returns the full path of a Windows system program, so that one in the working folder is not run. */
export const systemTool = (file: string): string => win32.join(windowsFolder(), 'System32', file)

export const explorerPath = (): string => win32.join(windowsFolder(), 'explorer.exe')

/** Without the first statement, output uses the console's code page and loses accents. */
export const powerShellArgs = (script: string): string[] => [
  ...['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command'],
  `[Console]::OutputEncoding = [Text.Encoding]::UTF8; ${script}`,
]
