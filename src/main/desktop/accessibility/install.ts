import type { Jarn } from '../../jarn.ts'
import { reportError } from '../../logging/error-reports.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { canonicalBrowserApp } from '../focus/browsers.ts'
import { createDumpReader } from './dump-reader.ts'
import { createFocusedElementReader } from './focused-element.ts'
import { createFrontWindowReader } from './front-window.ts'
import { createReadHelper } from './helper-reads.ts'
import { createPointQueries } from './point-queries.ts'
import { createSelectedTextReader } from './selected-text.ts'
import { createStableHandles } from './stable-handles.ts'
import { createTerminalTextReader } from './terminal-text.ts'

export type Accessibility = ReturnType<typeof createAccessibility>

/** What can be read of other applications, and the names by which what was read is found again. */
function createAccessibility({ platform, helper, apps, input }: Jarn) {
  const { clipboard, os, permissions, screen } = platform
  const readHelper = createReadHelper({ ...helper, axControlAllowed })
  const { ax, app } = helper.getMacDaemonStack().backend
  const deps = { ...apps, ...helper, ...ax, os, readHelper, axControlAllowed, reportError }
  return {
    ...createDumpReader({
      ...deps,
      accessibilityTrusted: () => permissions.trustedForAccessibility(false),
      isBrowser: (app) => canonicalBrowserApp(app) !== '',
      pointer: screen.pointer,
    }),
    readFocusedElement: createFocusedElementReader(deps),
    frontWindowRect: createFrontWindowReader({ ...deps, frontWindow: app.frontWindow }),
    getTerminalText: createTerminalTextReader(deps),
    ...createSelectedTextReader({
      ...deps,
      clipboard,
      synthCopyKeystroke: async () => (await input.pressKeyCombo('cmd+c')).ok,
      async pidOfRunningApp(name) {
        const running = await apps.runningAppsDetailed()
        return running.find((each) => each.name === name)?.pid ?? null
      },
    }),
    ...createPointQueries(deps),
    ...createStableHandles(),
  }
}

export function installAccessibility(jarn: Jarn): void {
  jarn.accessibility = createAccessibility(jarn)
}
