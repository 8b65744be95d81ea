import { isWebLink } from '../../../../shared/loop/plan/ids.ts'
import type { WirePlan } from '../../../../shared/loop/plan/wire-plan.ts'
import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import type { Ask } from '../../loop/turn/ask.ts'
import {
  connectedServiceUrl,
  devUrlOf,
  localProjectUrl,
  nativeAppForUrl,
  openBesideSources,
  reuseOpenTarget,
} from '../../targets/addresses.ts'
import { redirectsAtOnce } from '../../tools/open/landed-url.ts'
import type { FastDeps } from './deps.ts'
import { giveBack } from './fast-turn.ts'

/** Why a small model's guess at an address should be left to the planner. */
async function addressRefusal(
  { situation, stops }: Ask,
  fast: FastDeps,
  url: string,
): Promise<string | undefined> {
  if (localProjectUrl(url, situation, fast.localProjects())) return 'refused:local_project'
  const apps = [...situation.apps, ...(await fast.nativeApps().catch(() => []))]
  if (apps.length === 0 || nativeAppForUrl(url, apps)) return 'refused:native_app'
  if (connectedServiceUrl(url, situation.services)) return 'refused:connected_service'
  if (openBesideSources(url, situation)) return 'refused:beside_sources'
  // The planner may open it as well, which would create a second document.
  if (redirectsAtOnce(url)) return 'refused:creates'
  const dev = devUrlOf(url)
  const isDown = dev && !(await fast.probe(dev.host, dev.port, stops.soft).catch(() => false))
  return isDown ? `dev_url_down:${dev.port}` : undefined
}

/** Returns a one-step open plan, aimed at the tab that already shows its address; nothing when it may not run. */
export async function checkedFirstOpen(
  ask: Ask,
  fast: FastDeps,
  plan: WirePlan,
  lane: string,
): Promise<WirePlan | undefined> {
  const [step, ...others] = plan.steps
  if (step?.tool !== 'open' || others.length > 0) return giveBack(ask, lane, 'first_open:not_open')
  const input = asObject(parseJson(step.input))
  const target = reuseOpenTarget(step.target, ask.situation, {
    new: input?.new === true,
    app: textOr(input?.app, ''),
  })
  const refusal = isWebLink(target) && (await addressRefusal(ask, fast, target))
  return refusal ? giveBack(ask, lane, refusal) : { ...plan, steps: [{ ...step, target }] }
}
