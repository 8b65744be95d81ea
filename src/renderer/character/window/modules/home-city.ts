/*
 * Registers a claim that answers home-city asks locally. The ask is matched first, then resolved
 * with the page's time zone, and only a usable result is shown and logged. Returning false at
 * either check leaves the ask unclaimed.
 */
import type { GuideController } from '../../controller/guide-controller.ts'
import type { GeocodeContext } from '../../local-asks/places/geocode.ts'
import { matchHome } from '../../local-asks/places/home-asks.ts'
import type { createHomeCity } from '../../local-asks/places/home-city.ts'

interface HomeCityDeps {
  controller: GuideController
  home: ReturnType<typeof createHomeCity>
  fetchJson: GeocodeContext['fetchJson']
}

/** Sets, tells and clears the home city in the page, without a model. */
export function mountHomeCity({ controller, home, fetchJson }: HomeCityDeps): () => void {
  const { task, telemetry, local } = controller
  return controller.askClaims.register('home-city', {
    async asTask(run) {
      const ask = matchHome(task.userAsk)
      if (!ask) return false
      const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
      const result = await home.resolve(ask, { fetchJson, timeZone })
      // Resolving may take a while, so the run is checked again afterwards. A newer task must not
      // be finished with this answer, and nothing has been logged or shown up to here.
      if ('fallthrough' in result || task.stale(run)) return false
      telemetry.routeLog('local', 'home-city')
      local.finishLocal(result.answer, { say: result.say, standing: true })
      telemetry.finalizeTask('local', 'done')
      return true
    },
  })
}
