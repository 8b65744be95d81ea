/*
 * Produces the two coarse location values of a situation: one from a reading of unknown shape, the
 * other from overrides, with the system's time zone and locale filling in. Both cut their texts
 * and give undefined instead of an empty object.
 */
import type { Situation } from '../../../../shared/loop/situation.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'

const NAME_MAX = 64

const unlessEmpty = <Fields extends object>(fields: Fields) =>
  Object.keys(fields).length > 0 ? fields : undefined

export function boundLocation(raw: unknown): Situation['location'] {
  const name = (field: string) => trimmedText(asObject(raw)?.[field], NAME_MAX)
  return unlessEmpty(presentFields({ city: name('city'), region: name('region'), country: name('country') }))
}

function cityOfZone(zone: string): string {
  // "UTC" has no slash and "Etc/GMT+5" is only an offset, so neither gives a city;
  // "America/Argentina/Buenos_Aires" gives "Buenos Aires".
  if (!zone.includes('/') || /^(?:Etc|GMT|UTC)\//i.test(zone)) return ''
  const city = trimmedText(zone.split('/').at(-1)!.replaceAll('_', ' '), NAME_MAX)
  return city.length >= 2 ? city : ''
}

export function coarseLocationMeta(overrides: Situation['meta'] = {}): Situation['meta'] {
  const system = new Intl.DateTimeFormat().resolvedOptions()
  const tz = trimmedText(overrides.tz ?? system.timeZone, NAME_MAX)
  const locale = trimmedText(overrides.locale ?? system.locale, 32)
  return unlessEmpty(
    presentFields({ tz, locale, city: trimmedText(overrides.city, NAME_MAX) || cityOfZone(tz) }),
  )
}
