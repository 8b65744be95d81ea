/*
 * Wires the real helper, cancel object, focus guard and input routes to a practice Mac, so that
 * tests send input through the same layers as the application. The environment and the permission
 * are set before any of these are built. The helper asks the cancel object for its signal while
 * the cancel object is built from the helper, so one of the two links has to be looked up late.
 */
import { spawn } from 'node:child_process'
import { vi } from 'vitest'
import type { macForTests } from '../../../../practice/mac/mac.testing.ts'
import { runTool } from '../../../platform/run-tool.ts'
import { FocusGuardController, spawnHelper } from '../focus/focus-guard.ts'
import { watchFront } from '../focus/front-change.ts'
import type { AppRef } from '../focus/same-app.ts'
import { createHelperChildren } from '../helper/helper-children.ts'
import { createServedHelper } from '../helper/served-helper.ts'
import { createInputCancel, type InputCancel } from './input-cancel.ts'
import { createInputRoutes } from './input-routes.ts'

/** Multiplies the application's time limits, because the test machine may be busy. */
const PATIENCE = 5

/**
 * A limit of 2000 ms becomes 10000, while a missing or zero limit passes through unchanged.
 */
const patientlyRunTool: typeof runTool = (tool, args, options = {}) =>
  runTool(tool, args, { ...options, timeoutMs: options.timeoutMs && PATIENCE * options.timeoutMs })

/** Input routes to a practice Mac with Accessibility granted, through the real helper. */
export async function inputOnMac(mac: ReturnType<typeof macForTests>) {
  for (const [name, value] of Object.entries(mac.environment)) vi.stubEnv(name, value)
  await mac.person.call('setPermission', { permission: 'accessibility', word: 'granted' })

  const os = {
    name: 'darwin' as const,
    run: patientlyRunTool,
    spawn: (tool: string, args: readonly string[], options = {}) => spawn(tool, args, options),
  }
  const children = createHelperChildren()
  // Registered before any helper can start, so the children are killed even if a later step of the
  // setup throws.
  mac.atEnd(() => children.killAllHelperChildren('test', { hard: true }))
  const axBinaryPath = () => mac.helperPath
  const axControlAllowed = () => true
  const helper = createServedHelper({
    ...children,
    os,
    axBinaryPath,
    serves: true,
    patience: PATIENCE,
    policy: {
      axControlAllowed,
      accessibilityTrusted: () => true,
      // Must stay a function: `cancel` is declared further down, and reading it while the helper
      // is being created would throw.
      inputSignal: () => cancel.inputSignal(),
    },
  })
  const cancel: InputCancel = createInputCancel(helper)
  // Looks up the daemon's backend at each use instead of keeping the one from setup time.
  const macBackend = () => helper.getMacDaemonStack().backend
  const guard = new FocusGuardController({
    spawn: () => spawnHelper({ ...children, os, axBinaryPath }),
    // Names no process as the application's own.
    selfPids: () => [],
  })
  const deps = {
    ...helper,
    os,
    cancel,
    axBinaryPath,
    axControlAllowed,
    macBackend,
    watchFront: (app: AppRef | null) => watchFront(guard, app),
  }
  return { ...deps, routes: createInputRoutes(deps) }
}
