import { ANALYTICS_KEYS, type AnalyticsStorage, onceConfigured, remember, withAnalytics } from './client.ts'
import { setUserPropsOnce } from './person.ts'
import { AD_ATTRIBUTION_KEYS, STRING_MAX, scrub } from './properties.ts'

type Attribution = Record<string, string>

/** Returns the campaign fields of an attribution. */
export function pickAdAttribution(attribution: Readonly<Record<string, unknown>>): Attribution {
  const fits = (value: unknown) => typeof value === 'string' && value !== '' && value.length <= STRING_MAX
  const kept = AD_ATTRIBUTION_KEYS.filter((key) => fits(attribution[key]))
  return Object.fromEntries(kept.map((key) => [key, String(attribution[key])]))
}

/** Records the attribution. Only the first campaign is kept, and it is attached to all later events. */
export function setAttribution(attribution: Readonly<Record<string, unknown>>): void {
  const campaign = pickAdAttribution(attribution)
  if (Object.keys(campaign).length === 0) return
  onceConfigured(() =>
    withAnalytics((client) => {
      if (Object.keys(client.firstTouch).length === 0) remember(client, { firstTouch: campaign })
      Object.assign(client.superProps, scrub(client.firstTouch))
      setUserPropsOnce(client.firstTouch)
    }),
  )
}

/** The first campaign as it is stored; undefined without one. */
export async function storedSignupAttribution(
  storage: Pick<AnalyticsStorage, 'get'>,
): Promise<Attribution | undefined> {
  const stored = await storage.get(ANALYTICS_KEYS.firstTouch)
  return typeof stored === 'object' && stored !== null ? (stored as Attribution) : undefined
}
