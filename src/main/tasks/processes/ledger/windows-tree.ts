import type { OperatingSystem } from '../../../../platform/operating-system.ts'

/** A process that is older than its parent belongs to an earlier owner of the parent's id. */
const endTreeScript = (pid: number) => `
$all = Get-CimInstance Win32_Process
function Stop-Tree($parent) {
  $all | Where-Object { $_.ParentProcessId -eq $parent.ProcessId -and $_.ProcessId -ne $parent.ProcessId -and $_.CreationDate -ge $parent.CreationDate } | ForEach-Object { Stop-Tree $_ }
  Stop-Process -Id $parent.ProcessId -Force -ErrorAction SilentlyContinue
}
$all | Where-Object { $_.ProcessId -eq ${pid} } | ForEach-Object { Stop-Tree $_ }
Wait-Process -Id ${pid} -Timeout 5 -ErrorAction SilentlyContinue
if (Get-Process -Id ${pid} -ErrorAction SilentlyContinue) { exit 1 }
exit 0`

/** The command goes on when the application ends. */
const succeeds = (os: Pick<OperatingSystem, 'spawn'>, tool: string, args: readonly string[]) =>
  new Promise<boolean>((resolve) => {
    try {
      const child = os.spawn(tool, args, {
        shell: false,
        windowsHide: true,
        stdio: 'ignore',
        detached: true,
      })
      child.on('error', () => resolve(false))
      child.on('exit', (code) => resolve(code === 0))
      child.unref()
    } catch {
      resolve(false)
    }
  })

/** Ends a process and all that it started, on Windows. Never rejects. */
export async function endWindowsTree(os: Pick<OperatingSystem, 'spawn'>, pid: number): Promise<void> {
  if (await succeeds(os, 'taskkill.exe', ['/PID', String(pid), '/T', '/F'])) return
  const powershell = ['-NoProfile', '-NonInteractive', '-Command', endTreeScript(pid)]
  if (await succeeds(os, 'powershell.exe', powershell)) return
  try {
    process.kill(pid)
  } catch {
    // It has ended.
  }
}
