import type { OperatingSystem } from '../../platform/operating-system.ts'

/** How long the process may take to exit after quitting. */
const EXIT_GRACE_MS = 10_000
export const POLL_MS = 500

/** Takes a process id and the number of polls. */
const SCRIPT = `
polls=$2
while [ "$polls" -gt 0 ]; do
  kill -0 "$1" 2>/dev/null || exit 0
  sleep ${POLL_MS / 1000}
  polls=$((polls - 1))
done
kill -9 "$1" 2>/dev/null
`

/**
 * Starts a detached process that kills this one if it hangs while exiting, which macOS would show as not
 * responding.
 */
export function armExitWatchdog(
  os: Pick<OperatingSystem, 'name' | 'spawn'>,
  { graceMs = EXIT_GRACE_MS, pid = process.pid } = {},
): void {
  if (os.name !== 'darwin') return
  try {
    const polls = Math.ceil(graceMs / POLL_MS)
    const child = os.spawn('/bin/sh', ['-c', SCRIPT, 'jarn-exit-watchdog', String(pid), String(polls)], {
      detached: true,
      stdio: 'ignore',
    })
    child.on('error', () => {})
    child.unref()
  } catch {
    // The process most likely ends by itself.
  }
}
