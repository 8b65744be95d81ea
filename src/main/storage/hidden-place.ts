const PLACE_MAX_CHARS = 100
const PLACES_MAX = 100

/** "www.Bank.example/accounts" becomes "bank.example", and the name of an app lower-case. */
export function hiddenPlaceOf(text: string): string {
  const place = text.trim().toLowerCase()
  const [, host] = /^(?:https?:\/\/)?(?:www\.)?([^\s/:?#]+\.[^\s/:?#]+)(?:[/:?#]\S*)?$/.exec(place) ?? []
  return host ?? place
}

/** The places of a stored or received list, each once. */
export function hiddenPlacesIn(value: unknown): string[] {
  const places = Array.isArray(value) ? value.filter((each) => typeof each === 'string') : []
  const kept = new Set(places.map(hiddenPlaceOf).filter((place) => place && place.length <= PLACE_MAX_CHARS))
  return [...kept].slice(0, PLACES_MAX)
}
