/*
 * Turns down a how-to that ends in words while a guide on the window was possible. guideDue first
 * lets plans pass that it does not concern, then looks for a step that already shows something,
 * and last weighs the https links of the answers against the front app and its address. It returns
 * the refusal text, or undefined when the plan may stand.
 */
import type { LoopPlan } from '../../../../shared/loop/plan/loop-plan.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { objectsOf } from '../../../../shared/util/present.ts'
import { isTerminalApp } from '../../../../shared/workspaces/terminals.ts'
import { urlKey } from '../../names/url-key.ts'
import { asksUser, isAnswer, wantsGuide } from './plan-shape.ts'
import type { RouteSet } from './routes.ts'

const HTTPS_URL_RE = /https:\/\/[^\s<>"')\]]*[^\s<>"')\].,;:!?]/gi
const EDITOR_APP_RE =
  /^(?:code|visual studio.*|vscodium|cursor|windsurf|zed|xcode|sublime text|nova|intellij idea.*|pycharm.*|webstorm|android studio|macvim|emacs|(?:windows )?powershell|command prompt)$/i

function answerExternalUrls(plan: LoopPlan): string[] {
  return plan.steps.filter(isAnswer).flatMap(({ text = '', input }) => [
    ...(text.match(HTTPS_URL_RE) ?? []),
    ...objectsOf(input.links)
      .map(({ url }) => trimmedText(url))
      .filter((url) => /^https:\/\//i.test(url)),
  ])
}

/** An answer that points at another site is not about the window in front. */
function pointsElsewhere(plan: LoopPlan, frontApp = '', frontUrl = ''): boolean {
  const urls = answerExternalUrls(plan)
  if (urls.length === 0 || !frontApp) return false
  // Once the answer holds a link, a terminal or an editor in front settles it, whatever frontUrl
  // says.
  if (isTerminalApp(frontApp) || EDITOR_APP_RE.test(frontApp.trim())) return true
  const frontHost = urlKey(frontUrl)?.host
  // One link on the front host keeps the guide due, and an unreadable front address counts as
  // another site.
  return !frontHost || !urls.some((url) => urlKey(url)?.host === frontHost)
}

/** Refuses a how-to that ends in words although a walk on the window would fit. */
export function guideDue(
  plan: LoopPlan,
  routes: RouteSet,
  { final, frontApp, frontUrl }: { final?: boolean; frontApp?: string; frontUrl?: string } = {},
): string | undefined {
  if (final || !wantsGuide(plan) || !routes.act.includes('guide')) return undefined
  if (plan.next !== 'done' || asksUser(plan)) return undefined
  const shows = plan.steps.some(
    ({ tool, target = '' }) => tool === 'guide' || (tool === 'open' && /^https?:\/\//i.test(target)),
  )
  if (shows || pointsElsewhere(plan, frontApp, frontUrl)) return undefined
  return 'guide_due: a how-to (show_how) ends in a guide walk or tour on the window, its last step, next done. Words only when no window fits (then plan them again)'
}
