import { scriptOf } from './script.ts'

/** Asks Apple's maps. A block only keeps what it gets: an error inside it would end osascript with a crash. */
export const MAPS_SCRIPT = scriptOf(`
ObjC.import('MapKit')

/** A travel time takes three answers. */
const ANSWER_SECONDS = 4
/** The numbers are those of MapKit. */
const KINDS = { car: 1, walking: 2, transit: 4 }
const [THROTTLED, NOTHING_FOUND, NO_WAY] = [3, 4, 5]

/** Starts a request and returns its response, or the number of its error. */
function answerOf(start) {
  let reply
  start((response, error) => {
    reply = { response, error }
  })
  if (!wait(() => reply !== undefined, ANSWER_SECONDS)) return { code: 0 }
  return reply.response.isNil() ? { code: Number(reply.error.code) } : reply
}
const failure = (code, nothing) => {
  if (code === NOTHING_FOUND || code === NO_WAY) return { error: 'not_found', detail: nothing }
  return { error: 'failed', detail: code === THROTTLED ? 'Apple takes no more questions for now' : 'Apple gave no answer' }
}

function placesFor(words) {
  const request = $.MKLocalSearchRequest.alloc.init
  request.setNaturalLanguageQuery(words)
  const search = $.MKLocalSearch.alloc.initWithRequest(request)
  const { response, code } = answerOf((done) => search.startWithCompletionHandler(done))
  const items = response ? listOf(response.mapItems) : []
  return items.length > 0 ? { items } : failure(code ?? NOTHING_FOUND, words)
}
const placeOf = (item) => ({ name: text(item.name), address: text(item.placemark.title) })

const ops = {
  search({ words, max }) {
    const { items, ...failed } = placesFor(words)
    if (!items) return failed
    return items.slice(0, max).map((item) => ({
      ...placeOf(item),
      phone: text(item.phoneNumber),
      url: item.url.isNil() ? '' : text(item.url.absoluteString),
    }))
  },
  travelTime({ from, to, by }) {
    const [start, end] = [from, to].map(placesFor)
    const failed = [start, end].find(({ error }) => error)
    if (failed) return failed
    const request = $.MKDirectionsRequest.alloc.init
    request.setSource(start.items[0])
    request.setDestination(end.items[0])
    request.setTransportType(KINDS[by])
    const directions = $.MKDirections.alloc.initWithRequest(request)
    const { response, code } = answerOf((done) => directions.calculateETAWithCompletionHandler(done))
    if (!response) return failure(code, 'no way between these places')
    return {
      from: placeOf(start.items[0]),
      to: placeOf(end.items[0]),
      seconds: Number(response.expectedTravelTime),
      metres: Number(response.distance),
    }
  },
}
`)
