import type { EventProperties } from '../../../shared/analytics/events.ts'
import { type AnalyticsClient, remember, withAnalytics } from './client.ts'
import { profileProps, scrub } from './properties.ts'
import { distinctIdOf, track } from './track.ts'

type PersonUpdate = '$set' | '$set_once' | '$add'

/** Holds person properties until the user is identified. */
function defer(client: AnalyticsClient, update: '$set' | '$set_once', values: EventProperties): void {
  const { set, setOnce } = client.deferred
  const clean = scrub(values)
  const deferred =
    update === '$set' ? { set: { ...set, ...clean }, setOnce } : { set, setOnce: { ...clean, ...setOnce } }
  remember(client, { deferred })
}

/** Updates the person's profile. Counters are sent as events, which the service sums. */
export function engage(update: PersonUpdate, values: EventProperties): void {
  withAnalytics((client) => {
    if (update === '$add') {
      for (const [counter, increment] of Object.entries(scrub(values)))
        if (typeof increment === 'number') track('profile_counter_incremented', { counter, increment })
    } else if (client.userId === null) defer(client, update, values)
    else
      client.delivery.queue({
        event: '$set',
        properties: {
          ...client.superProps,
          distinct_id: distinctIdOf(client),
          [update]: profileProps(values),
        },
      })
  })
}

export const setUserProps = (values: EventProperties) => engage('$set', values)
/** Sets properties only if the profile has no value for them yet. */
export const setUserPropsOnce = (values: EventProperties) => engage('$set_once', values)
export const incrementUserProp = (key: string, amount = 1) => engage('$add', { [key]: amount })

/** Like `setUserProps`, but sends only the values that changed. */
export function setChangedProps(values: EventProperties): void {
  withAnalytics((client) => {
    const changed = Object.entries(scrub(values)).filter(([key, value]) => client.lastProfile[key] !== value)
    if (changed.length === 0) return
    Object.assign(client.lastProfile, Object.fromEntries(changed))
    engage('$set', Object.fromEntries(changed))
  })
}
