/*
 * Turns the query parameters of an opened link into attribution records, an activation event and a
 * consent refusal. Recording attribution and tracking the activation share the same parsing and
 * sanitizing, while the consent path reads its one parameter directly. The object keeps no state
 * between calls; whatever is recorded goes through the injected functions.
 */
import { runSteps } from '../../shared/util/run-steps.ts'
import { type InstallAttribution, sanitizeAttribution } from '../account/attribution.ts'

export interface LinkAttributionDeps {
  setAttribution(attribution: InstallAttribution): void
  setWebDistinctId(id: string): void
  pickAdAttribution(attribution: InstallAttribution): Record<string, string>
  track(event: string, properties: Record<string, unknown>): void
  recordMarketingConsent(value: 'denied'): Promise<unknown>
}

/** Records a link's attribution parameters. A failure here does not stop the link from being followed. */
export function createLinkAttribution(deps: LinkAttributionDeps) {
  // When a parameter is repeated, the last one wins: "a=1&a=2" becomes { a: '2' }.
  const parseAttribution = (link: URLSearchParams): unknown => Object.fromEntries(link)

  return {
    parseAttribution,
    ingestDeeplinkAttribution(link: URLSearchParams): void {
      const visit = sanitizeAttribution(parseAttribution(link))
      if (!visit) return
      runSteps(
        'the attribution of a link',
        () => deps.setAttribution(visit),
        () => visit.ph_did && deps.setWebDistinctId(visit.ph_did),
      )
    },
    recordOpenDeeplink(link: URLSearchParams): void {
      runSteps('the attribution of a link', () => {
        const visit = sanitizeAttribution(parseAttribution(link))
        const ads = visit ? deps.pickAdAttribution(visit) : {}
        // True only when the ad filter kept something, so a link with other attribution still
        // counts as false. The event is tracked either way.
        const has_attribution = Object.keys(ads).length > 0
        deps.track('desktop_activated', { source: 'open_link', has_attribution, ...ads })
      })
    },
    /** Anyone can forge a link that gives consent, whereas a forged refusal is harmless. */
    recordDeeplinkConsent(link: URLSearchParams): void {
      if (link.get('marketing_consent') !== 'denied') return
      runSteps('the consent of a link', () => deps.recordMarketingConsent('denied'))
    },
  }
}
