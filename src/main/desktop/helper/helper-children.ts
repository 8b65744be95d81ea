import type { ChildProcess } from 'node:child_process'
import { signalChild } from './signal-child.ts'

/** How long a helper gets to exit by itself. */
const HELPER_KILL_GRACE_MS = 1500

export type HelperChildren = ReturnType<typeof createHelperChildren>

const isRunning = ({ pid, exitCode, signalCode }: ChildProcess) =>
  pid !== undefined && exitCode === null && signalCode === null

/** Keeps every long-lived helper process, so that none outlives Jarn. */
export function createHelperChildren() {
  /** Their labels, by child. */
  const children = new Map<ChildProcess, string>()
  let shutdownReason: string | undefined

  return {
    trackHelperChild<Child extends ChildProcess>(child: Child, label: string): Child {
      // A child may also report an error while it goes on running.
      const forget = () => {
        if (!isRunning(child)) children.delete(child)
      }
      child.on('exit', forget)
      child.on('error', forget)
      if (shutdownReason === undefined) {
        children.set(child, label)
      } else {
        console.warn(
          `[jarn-desktop] helper-children: ${label} spawned after shutdown began (${shutdownReason}), killing it`,
        )
        signalChild(child, 'SIGKILL')
      }
      return child
    },

    /** Kills all children and refuses new ones. Returns how many there were. */
    killAllHelperChildren(
      reason: string,
      { hard = false, graceMs = HELPER_KILL_GRACE_MS }: { hard?: boolean; graceMs?: number } = {},
    ): number {
      shutdownReason ??= reason
      const running = [...children].filter(([child]) => isRunning(child))
      if (running.length === 0) return 0
      const name = hard ? 'SIGKILL' : 'SIGTERM'
      const labels = running.map(([, label]) => label).join(', ')
      console.log(`[jarn-desktop] helper-children: ${name} to ${running.length} (${labels}) on ${reason}`)
      for (const [child] of running) signalChild(child, name)
      if (!hard) {
        setTimeout(() => {
          for (const [child] of running) if (isRunning(child)) signalChild(child, 'SIGKILL')
        }, graceMs).unref()
      }
      return running.length
    },

    /** Owners of helper processes start none once this is true. */
    helperShutdownBegun: () => shutdownReason !== undefined,
  }
}
