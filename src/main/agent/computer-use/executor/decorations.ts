/*
 * Wraps action handlers so that their results carry extra facts, while request and result types
 * stay the same. The input channels run in an action scope that names the app and, for AX actions
 * and menu presses, the control acted on. Activation and app opening share one identity resolver,
 * and URL opening gets a reachability probe. The front app comes from the live feed or the apps
 * area, and the observed rows come from the run state.
 */
import { asObject } from '../../../../shared/util/json.ts'
import { listOf } from '../../../../shared/util/present.ts'
import { reportActionOutcome } from '../../../desktop/apps/action-outcomes.ts'
import {
  resolveActivationIdentity,
  withResolvedActivation,
} from '../../../desktop/apps/activation-identity.ts'
import { installedAppRoots } from '../../../desktop/apps/installed-apps.ts'
import { createInstalledBundleInfo, installedBundleDeps } from '../../../desktop/apps/installed-bundle.ts'
import { withReadyAfterOpen } from '../../../desktop/apps/open-outcome.ts'
import { withReachability } from '../../../desktop/apps/site-reachability.ts'
import { withActionScope } from '../../../desktop/input/action-scope.ts'
import { clickReceiptFrom, clickReceiptFromRow } from '../../../desktop/input/click-receipt.ts'
import { probeSiteReachable } from '../../../network/site-probe.ts'
import type { RunState } from '../focus/run-state.ts'
import type { Desktop } from './deps.ts'

type Handler = (event: null, request: unknown) => unknown

/** A decorator only adds fields to a handler's result. */
const applying =
  (decorator: (handler: Handler) => Handler) =>
  <Request, Result>(handler: (request: Request) => Promise<Result>) => {
    // The decorators expect an event before the request. Handlers here have none, so it is dropped
    // on the way in and passed as null.
    const decorated = decorator((_event, request) => handler(request as Request))
    return (request: Request) => decorated(null, request) as Promise<Result>
  }

/** The wrappers that add to an action's result what the loop needs to know afterwards. */
export function createDecorations({ platform, apps, perception }: Desktop, run: RunState) {
  const { os, network } = platform
  const { live } = perception
  const bundleInfo = createInstalledBundleInfo(installedBundleDeps(() => installedAppRoots(os), os))
  const resolve = (target: { name?: unknown; pid?: unknown }) =>
    resolveActivationIdentity(target, { running: apps.runningAppsDetailed, bundleInfo })

  function actionOutcomeApp() {
    // The live feed wins. Without an app in it, the last app the user had in front is used, and
    // without a name the scope gets no app at all.
    const fed = live.front()
    const app = fed?.app ? { name: fed.app, bundle: fed.bundle } : apps.getLastUserFrontmostApp()
    return app?.name ? { id: app.bundle, name: app.name } : undefined
  }

  const scoped = (channel: 'execAction' | 'axAction' | 'menuPress') =>
    applying(
      withActionScope<unknown>(channel, reportActionOutcome, (scope, input) => {
        scope.app = actionOutcomeApp()
        // An AX action names its control only by index, so the row is looked up in the last
        // observed elements. A missing index finds no row.
        if (channel === 'axAction')
          scope.target = clickReceiptFromRow(run.memory.lastElements()[Number(asObject(input)?.index)])
        // The last path entry is the item that gets pressed: for File, Export the label is
        // "Export".
        if (channel === 'menuPress')
          scope.target = clickReceiptFrom({ role: 'menuitem', label: listOf(asObject(input)?.path).at(-1) })
      }),
    )

  return {
    execAction: scoped('execAction'),
    axAction: scoped('axAction'),
    menuPress: scoped('menuPress'),
    activateApp: applying(withResolvedActivation(resolve)),
    openUrl: applying(withReachability((origin) => probeSiteReachable(network, origin))),
    openApp: applying(
      withReadyAfterOpen({
        enabled: () => os.name === 'darwin',
        resolve: (name) => resolve({ name }),
        front: async () => {
          // This reads the front app anew through the run state, while `feedFront` takes what the
          // feed already holds.
          const { name, bundle } = await run.readFront()
          return { app: name, bundle }
        },
        feedFront: live.front,
        feedMoved: async (minSeq, maxMs) => (await live.waitForSequence({ minSeq, maxMs })).status,
      }),
    ),
  }
}
