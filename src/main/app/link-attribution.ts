import { type InstallAttribution, sanitizeAttribution } from '../account/attribution.ts'
import { runSteps } from './run-steps.ts'

export interface LinkAttributionDeps {
  setAttribution(attribution: InstallAttribution): void
  setWebDistinctId(id: string): void
  recordFirstTouch(attribution: InstallAttribution): void
  pickAdAttribution(attribution: InstallAttribution): Record<string, string>
  track(event: string, properties: Record<string, unknown>): void
  recordMarketingConsent(value: 'denied'): Promise<unknown>
}

/** Takes in what a link says of the visit that it came from. None of it keeps the link from being followed. */
export function createLinkAttribution(deps: LinkAttributionDeps) {
  const parse = (link: URLSearchParams): unknown => Object.fromEntries(link)

  return {
    parse,
    ingest(link: URLSearchParams): void {
      const visit = sanitizeAttribution(parse(link))
      if (!visit) return
      runSteps(
        'the attribution of a link',
        () => deps.setAttribution(visit),
        () => visit.ph_did && deps.setWebDistinctId(visit.ph_did),
      )
    },
    recordOpen(link: URLSearchParams): void {
      runSteps('the attribution of a link', () => {
        const visit = sanitizeAttribution(parse(link))
        if (visit) deps.recordFirstTouch(visit)
        const ads = visit ? deps.pickAdAttribution(visit) : {}
        const has_attribution = Object.keys(ads).length > 0
        deps.track('desktop_activated', { source: 'open_link', has_attribution, ...ads })
      })
    },
    /** Anyone can write a link that says yes; a no does no harm. */
    recordConsent(link: URLSearchParams): void {
      if (link.get('marketing_consent') !== 'denied') return
      runSteps('the consent of a link', () => deps.recordMarketingConsent('denied'))
    },
  }
}
