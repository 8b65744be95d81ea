import type { Jarn } from '../../jarn.ts'
import { reportError } from '../../logging/error-reports.ts'
import { axControlAllowed, screenCaptureAllowed } from '../../storage/privacy-gate.ts'
import { createHelperChildren } from './helper-children.ts'
import { createHelperHealth } from './helper-health.ts'
import { createHelperPath } from './helper-path.ts'
import { listProcesses, reapOrphanedHelpers } from './orphaned-helpers.ts'
import { createServedHelper } from './served-helper.ts'

export type Helper = ReturnType<typeof createHelper>

export function createHelper(
  { os, application, permissions }: Jarn['platform'],
  inputSignal: () => AbortSignal | undefined,
) {
  const path = createHelperPath({
    os,
    application,
    developmentPath: process.env.JARN_AX_PATH,
    reportError,
  })
  const children = createHelperChildren()
  const served = createServedHelper({
    ...path,
    ...children,
    os,
    serves: process.env.JARN_AX_SERVE !== '0',
    policy: {
      axControlAllowed,
      screenCaptureAllowed,
      accessibilityTrusted: () => permissions.trustedForAccessibility(false),
      inputSignal,
    },
  })
  return {
    ...path,
    ...createHelperHealth({ ...path, os }),
    ...children,
    ...served,
    killAllHelperChildren(...args: Parameters<typeof children.killAllHelperChildren>) {
      // A stopped daemon takes its socket along, and its end is no failure.
      served.getMacDaemonStack().client.stop()
      return children.killAllHelperChildren(...args)
    },
  }
}

export function installHelper(jarn: Jarn): void {
  const { os, power } = jarn.platform
  const { axBinaryPath, getMacDaemonStack, startAxServe, verifyHelperAtLaunch } = jarn.helper
  void verifyHelperAtLaunch()
  startAxServe()
  // A daemon that was given up may only have missed what the machine sleeps through.
  for (const event of ['resume', 'unlock-screen'] as const)
    power.on(event, () => getMacDaemonStack().client.unpark())
  const helper = axBinaryPath()
  if (os.name === 'darwin' && helper)
    void reapOrphanedHelpers({ ps: () => listProcesses(os), helperPaths: [helper] })
}
