/*
 * Reads and replaces the list of copied files by running a short script in a system tool:
 * `osascript` on macOS, PowerShell otherwise. Paths travel to the script as arguments on macOS and
 * as lines of standard input on Windows, and come back as JSON or as lines.
 */
import { powerShellPath } from '../power-shell.ts'
import { runTool } from '../run-tool.ts'

const TIMEOUT_MS = 5000

const MAC_READ = `ObjC.import('AppKit')
const paths = $.NSPasteboard.generalPasteboard.propertyListForType('NSFilenamesPboardType')
JSON.stringify(ObjC.deepUnwrap(paths) ?? [])`

/**
 * `osascript` passes the arguments after the script to `run`. Naming `clearContents` without
 * parentheses already calls it, and the board must be cleared before objects are written.
 */
const MAC_WRITE = `function run(paths) {
  ObjC.import('AppKit')
  const board = $.NSPasteboard.generalPasteboard
  board.clearContents
  if (!board.writeObjects($(paths.map((path) => $.NSURL.fileURLWithPath(path))))) throw new Error('not written')
}`

// Printed as bytes, because the console's encoding lacks most characters.
const WINDOWS_READ = `$paths = @(Get-Clipboard -Format FileDropList | ForEach-Object { $_.FullName }) -join [char]10
$bytes = [Text.Encoding]::UTF8.GetBytes($paths)
[Console]::OpenStandardOutput().Write($bytes, 0, $bytes.Length)`

/**
 * Standard input spares the paths any quoting. `-LiteralPath` keeps brackets in a name from acting
 * as wildcards, and `Stop` turns an error into a failing exit code, which `run` checks.
 */
const WINDOWS_WRITE = `$paths = [IO.StreamReader]::new([Console]::OpenStandardInput()).ReadToEnd()
Set-Clipboard -LiteralPath $paths.Split([char]10) -ErrorAction Stop`

async function run(tool: string, args: string[], input = ''): Promise<string> {
  const { code, stdout, stderr } = await runTool(tool, args, { input, timeoutMs: TIMEOUT_MS })
  // A failed tool rejects, so it can't be mistaken for an empty list.
  if (code !== 0) throw new Error(`the copied files are out of reach: ${stderr}`)
  return stdout
}

const onMac = (script: string, paths: string[] = []) =>
  run('/usr/bin/osascript', ['-l', 'JavaScript', '-e', script, ...paths])

const onWindows = (script: string, paths: string[] = []) =>
  run(powerShellPath(), ['-NoProfile', '-NonInteractive', '-Command', script], paths.join('\n'))

/** Returns the paths of copied files. Electron's clipboard reports only that files are present. */
export async function readCopiedFiles(): Promise<string[]> {
  if (process.platform === 'darwin') return JSON.parse(await onMac(MAC_READ))
  // Without copied files the output is empty and splits into one empty string, which the filter
  // drops.
  return (await onWindows(WINDOWS_READ)).split('\n').filter(Boolean)
}

export async function writeCopiedFiles(paths: string[]): Promise<void> {
  await (process.platform === 'darwin' ? onMac(MAC_WRITE, paths) : onWindows(WINDOWS_WRITE, paths))
}
