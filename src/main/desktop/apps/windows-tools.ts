import { win32 } from 'node:path'

const windowsFolder = () => process.env.SystemRoot || 'C:\\Windows'

/** Windows' own program of the name, and no other that lies where Jarn was started. */
export const systemTool = (file: string): string => win32.join(windowsFolder(), 'System32', file)

export const explorerPath = (): string => win32.join(windowsFolder(), 'explorer.exe')

/** Without the first statement, names come in the signs of the console and lose their accents. */
export const powerShellArgs = (script: string): string[] => [
  ...['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command'],
  `[Console]::OutputEncoding = [Text.Encoding]::UTF8; ${script}`,
]
