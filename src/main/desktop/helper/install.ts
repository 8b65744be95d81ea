import type { Platform } from '../../../platform/platform.ts'
import { BUILD } from '../../config/build-variables.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { reportError } from '../../logging/error-reports.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { createCountedApp } from './counted-app.ts'
import { createHelperChildren } from './helper-children.ts'
import { createHelperHealth } from './helper-health.ts'
import { createHelperPath } from './helper-path.ts'
import { listProcesses, reapOrphanedHelpers } from './orphaned-helpers.ts'
import { createServedHelper } from './served-helper.ts'
import { createUnknownCommands } from './unknown-commands.ts'

interface HelperDeps {
  platform: Platform
  lifecycle: Lifecycle
  /** Aborts when the user stops Jarn's input. */
  inputSignal(): AbortSignal | undefined
}

export type Helper = ReturnType<typeof installHelper>

/** The native helper, through which Jarn reads other applications and sends input to them. */
export function installHelper({ platform, lifecycle, inputSignal }: HelperDeps) {
  const { application, os, permissions, power } = platform
  const path = createHelperPath({ os, application, developmentPath: process.env.JARN_AX_PATH, reportError })
  const included = Boolean(process.env.JARN_AX_PATH || BUILD.MAIN_VITE_HELPERS?.split(' ').includes(os.name))
  const health = createHelperHealth({ ...path, os, included })
  const { countedApp, findCountedApp } = createCountedApp(os, application)
  const children = createHelperChildren()
  const unknown = createUnknownCommands()
  const trackHelperChild: typeof children.trackHelperChild = (child, label) =>
    unknown.follow(children.trackHelperChild(child, label))
  const patience = Number(process.env.JARN_AX_PATIENCE) || 1
  const served = createServedHelper({
    os,
    axBinaryPath: path.axBinaryPath,
    trackHelperChild,
    refuseUnknown: unknown.refuse,
    helperShutdownBegun: children.helperShutdownBegun,
    serves: process.env.JARN_AX_SERVE !== '0',
    patience,
    policy: {
      axControlAllowed,
      accessibilityTrusted: () => permissions.trustedForAccessibility(false),
      inputSignal,
    },
  })

  function killAllHelperChildren(...args: Parameters<typeof children.killAllHelperChildren>) {
    // Stopping the daemon first removes its socket and keeps its exit from being reported as a failure.
    served.getMacDaemonStack().client.stop()
    return children.killAllHelperChildren(...args)
  }

  lifecycle.onStart('helper', () => {
    void health.verifyHelperAtLaunch()
    void findCountedApp()
    served.startAxServe()
    // The daemon may have been given up only because the machine was asleep.
    for (const event of ['resume', 'unlock-screen'] as const)
      power.on(event, () => served.getMacDaemonStack().client.unpark())
    const helper = path.axBinaryPath()
    if (os.name === 'darwin' && helper)
      void reapOrphanedHelpers({ ps: () => listProcesses(os), helperPaths: [helper] })
  })
  for (const phase of ['before-quit', 'will-quit'] as const)
    lifecycle.onCleanUp(phase, 'helper', () => killAllHelperChildren(phase))
  lifecycle.onCleanUp('process-exit', 'helper', () => killAllHelperChildren('process-exit', { hard: true }))
  return {
    ...path,
    ...health,
    ...children,
    ...served,
    countedApp,
    /** Multiplies the time that the helper may take. */
    patience,
    trackHelperChild,
    killAllHelperChildren,
    /** The path of the helper for one of its persistent modes; null also when it lacks the mode. */
    helperFor: (mode: string): string | null => (unknown.has(mode) ? null : path.axBinaryPath()),
  }
}
