import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { encodeScript, pathWithDirs } from './powershell.ts'

interface PsRunResult {
  /** Null when the process did not start or was stopped. */
  code: number | null
  timedOut: boolean
}

/** Runs a PowerShell script without a window, with these folders first on PATH. */
export function runPs(
  os: Pick<OperatingSystem, 'spawn' | 'homeFolder'>,
  script: string,
  { dirs, timeoutMs, onOut }: { dirs: readonly string[]; timeoutMs: number; onOut(text: string): void },
): Promise<PsRunResult> {
  // Windows ignores the letter case of names, so a second "Path" would win at random.
  const others = Object.entries(process.env).filter(([name]) => name.toUpperCase() !== 'PATH')
  const options = ['-NoLogo', '-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass']
  const child = os.spawn('powershell.exe', [...options, '-EncodedCommand', encodeScript(script)], {
    cwd: os.homeFolder,
    env: { ...Object.fromEntries(others), Path: pathWithDirs(process.env.PATH ?? '', dirs) },
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
  })
  for (const stream of [child.stdout, child.stderr]) stream?.setEncoding('utf8').on('data', onOut)
  return new Promise((resolve) => {
    let timedOut = false
    const timer = setTimeout(() => {
      timedOut = true
      child.kill()
    }, timeoutMs)
    const end = (code: number | null) => {
      clearTimeout(timer)
      resolve({ code, timedOut })
    }
    child.once('error', (error) => {
      onOut(`\n${error.message}`)
      end(null)
    })
    child.once('close', end)
  })
}
