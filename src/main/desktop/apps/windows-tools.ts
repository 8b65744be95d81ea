import { win32 } from 'node:path'

const windowsFolder = () => process.env.SystemRoot || 'C:\\Windows'

/** Windows' own program of the name, and no other that lies where Jarn was started. */
export const systemTool = (file: string): string => win32.join(windowsFolder(), 'System32', file)

export const explorerPath = (): string => win32.join(windowsFolder(), 'explorer.exe')

/** Without this, names come in the signs of the console and lose their accents. */
export const PRINT_UTF8 = '[Console]::OutputEncoding = [Text.Encoding]::UTF8; '
