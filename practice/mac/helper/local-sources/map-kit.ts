/*
 * Imitates the classes of MapKit that search for places and estimate travel times, over a small
 * fixed list. A script fills a request through its setters, hands it to a search or directions
 * object, and gets the result in a completion block. The objects don't show what they hold, so
 * three maps, keyed by the objects themselves, link requests and map items to their data. A route
 * therefore needs map items that came from a search of the same kit.
 */
import { objectOf, textOf, wrapped } from './objective-c.ts'
import type { ScriptMac } from './script-run.ts'

interface Place {
  name: string
  address: string
  phone?: string
  url?: string
  /** Where it lies, in km. */
  at: [east: number, north: number]
}

const PLACES: readonly Place[] = [
  { name: '7 Quay Road', address: '7 Quay Road, Larkspur', at: [0, 0] },
  {
    name: 'Larkspur Airport',
    address: 'Airport Way 1, Larkspur',
    at: [12, 9],
    url: 'https://larkspur-airport.example',
  },
  { name: 'Harbour Pharmacy', address: '21 Quay Road, Larkspur', at: [0.4, 0], phone: '+44 20 7946 0301' },
  { name: 'Lighthouse', address: 'Seal Island', at: [40, 40] },
]
/** No way leads to this one. */
const ISLAND = 'Lighthouse'
/** In km/h, by the kinds of transport: car, walking, transit. */
const SPEEDS = new Map([
  [1, 45],
  [2, 5],
  [4, 30],
])
/**
 * The error codes for a search without results and for a route that doesn't exist.
 */
const [NOTHING_FOUND, NO_WAY] = [4, 5]

type Block = (response: unknown, error: unknown) => void

/** Apple's maps, with a few places. Their structures, such as coordinates, can't be read. */
export function createMapKit(mac: ScriptMac): Record<string, object> {
  const places = new Map<unknown, Place>()
  const words = new Map<unknown, string>()
  const ways = new Map<unknown, { from?: Place; to?: Place; by: number }>()

  // Exactly one of the two arguments holds something. The other is the nil object, which is truthy
  // in JavaScript, so a block has to test it with `isNil`. The call goes through `mac.later`
  // rather than happening here.
  const answer = (block: Block, response: object | undefined, code: number) =>
    mac.later(() =>
      block(wrapped(response), wrapped(response ? null : objectOf('NSError', { code: () => code }))),
    )

  function itemOf(place: Place): object {
    const { name, address, phone, url } = place
    const item = objectOf('MKMapItem', {
      name: () => name,
      phoneNumber: () => phone,
      url: () => url && objectOf('NSURL', { absoluteString: () => url }),
      placemark: () => objectOf('MKPlacemark', { title: () => address }),
    })
    // Remembers the place behind the item, since `setSource` and `setDestination` receive only the
    // item.
    places.set(item, place)
    return item
  }
  /** "pharmacy near Quay Road" */
  const fits = ({ name, address }: Place, said: string) =>
    said
      .toLowerCase()
      .split(/\W+/)
      .filter((word) => !['near', 'the', 'larkspur'].includes(word))
      .every((word) => `${name} ${address}`.toLowerCase().includes(word))

  const newSearch = (request: object) =>
    objectOf('MKLocalSearch', {
      startWithCompletionHandler(block: Block) {
        // Every remaining word must occur in the name or address: "pharmacy near Quay Road" leaves
        // "pharmacy", "quay" and "road", which fit only Harbour Pharmacy. A request without a
        // query matches all places.
        const found = PLACES.filter((place) => fits(place, words.get(request) ?? ''))
        // `mapItems` is a property that makes new items at each read. Each of them is registered,
        // so any can serve as an end of a route.
        const response = objectOf('MKLocalSearchResponse', { mapItems: () => found.map(itemOf) })
        answer(block, found.length > 0 ? response : undefined, NOTHING_FOUND)
      },
    })
  const newDirections = (request: object) =>
    objectOf('MKDirections', {
      calculateETAWithCompletionHandler(block: Block) {
        // Both ends must be set by now; otherwise the next line throws and the block is never
        // called.
        const { from, to, by } = ways.get(request)!
        // The straight line between the two. From 7 Quay Road to the airport it is 15 km for the
        // offsets 12 and 9, so by car at 45 km/h the answer is 1200 seconds and 15000 metres.
        const km = Math.hypot(to!.at[0] - from!.at[0], to!.at[1] - from!.at[1])
        const response = objectOf('MKETAResponse', {
          expectedTravelTime: () => (km / SPEEDS.get(by)!) * 3600,
          distance: () => km * 1000,
        })
        // One end on the island is enough to turn the answer into an error.
        answer(block, [from, to].some((place) => place?.name === ISLAND) ? undefined : response, NO_WAY)
      },
    })
  // Gives a class whose `alloc` makes an object with these members. As `alloc` and `init` take no
  // arguments, `objectOf` runs them when they are read, without parentheses.
  const allocated = (name: string, members: Parameters<typeof objectOf>[1]) =>
    objectOf(name, { alloc: () => objectOf(name, members) })

  return {
    MKLocalSearchRequest: allocated('MKLocalSearchRequest', {
      init() {
        const request: object = objectOf('MKLocalSearchRequest', {
          setNaturalLanguageQuery: (said: string) => void words.set(request, textOf(said)),
        })
        return request
      },
    }),
    MKLocalSearch: allocated('MKLocalSearch', { initWithRequest: newSearch }),
    MKDirectionsRequest: allocated('MKDirectionsRequest', {
      init() {
        // A request that sets no transport type goes by car. The setters change this same object,
        // so what they set after `init` is seen through `ways`.
        const way: { from?: Place; to?: Place; by: number } = { by: 1 }
        const request = objectOf('MKDirectionsRequest', {
          setSource: (item: object) => void Object.assign(way, { from: places.get(item) }),
          setDestination: (item: object) => void Object.assign(way, { to: places.get(item) }),
          // A number may arrive as a Number object, which would never match a key of `SPEEDS`.
          setTransportType: (kind: number) => void Object.assign(way, { by: Number(kind) }),
        })
        ways.set(request, way)
        return request
      },
    }),
    MKDirections: allocated('MKDirections', { initWithRequest: newDirections }),
  }
}
