import {
  DELIVERY_MAX_APPS,
  DEMOTION_FADE_SUCCESSES,
  type DeliveryDemotion,
  type DeliveryPersistence,
  type DemotableRoute,
} from './delivery-file.ts'

const DEMOTION_MAX_AGE_MS = 3 * 24 * 60 * 60 * 1000

/** How a click reaches an app: pressing the element, an event to the process, or the user's own pointer. */
type DeliveryRoute = DemotableRoute | 'cursor'

/** How much each route disturbs the user. */
const ROUTE_COST: Record<DeliveryRoute, number> = { ax: 0, pid: 1, cursor: 2 }

interface DeliveryRouteReceipt {
  /** "ax", "pid", or any name for the user's own pointer. */
  route: string
  ok: boolean
  /** Whether an effect of the event to the process was seen. */
  seen?: boolean
}

interface Demotion {
  at: number
  successes: number
}

/**
 * Remembers which way clicks reach each app, so that the next one goes there first. An app is its bundle id or its
 * name; for "" nothing is learned.
 */
export function createDeliveryTable({ now = Date.now } = {}) {
  /** The route to try first; every app with a demotion has one. */
  const learned = new Map<string, DeliveryRoute>()
  const demoted = new Map<string, Map<DemotableRoute, Demotion>>()
  const scrolls = new Map<string, string>()
  /** Settles when the stored rows have been read. An earlier write would overwrite them. */
  let attached: Promise<DeliveryPersistence> | undefined

  const faded = ({ at, successes }: Demotion) =>
    now() - at > DEMOTION_MAX_AGE_MS || successes >= DEMOTION_FADE_SUCCESSES

  function relearn(app: string): void {
    const routes = demoted.get(app)
    if (!routes?.size) {
      demoted.delete(app)
      learned.delete(app)
    } else if (routes.size > 1) learned.set(app, 'cursor')
    else learned.set(app, routes.has('ax') ? 'pid' : 'ax')
  }

  /** Returns whether a demotion was removed. */
  function fade(app: string): boolean {
    const routes = demoted.get(app) ?? new Map<DemotableRoute, Demotion>()
    const gone = [...routes].filter(([, demotion]) => faded(demotion))
    for (const [route] of gone) routes.delete(route)
    if (gone.length > 0) relearn(app)
    return gone.length > 0
  }

  function makeRoom(): void {
    if (demoted.size < DELIVERY_MAX_APPS) return
    const newest = (routes: Map<DemotableRoute, Demotion>) =>
      Math.max(...[...routes.values()].map(({ at }) => at))
    const [oldest] = [...demoted].reduce((first, next) => (newest(next[1]) < newest(first[1]) ? next : first))
    demoted.delete(oldest)
    learned.delete(oldest)
  }

  function demote(app: string, route: DemotableRoute): void {
    if (!demoted.has(app)) {
      makeRoom()
      demoted.set(app, new Map())
    }
    demoted.get(app)!.set(route, { at: now(), successes: 0 })
    relearn(app)
  }

  function restore(app: string, route: DemotableRoute): boolean {
    const restored = demoted.get(app)?.delete(route) ?? false
    if (restored) relearn(app)
    return restored
  }

  /** Counts a success towards retrying the cheaper routes. Returns whether any were demoted. */
  function succeeded(app: string, via: DeliveryRoute): boolean {
    const cheaper = [...(demoted.get(app) ?? [])].filter(([route]) => ROUTE_COST[route] < ROUTE_COST[via])
    for (const [, demotion] of cheaper) demotion.successes++
    return cheaper.length > 0
  }

  /** What was learned since the start is newer than the file. */
  function merge(rows: DeliveryDemotion[]): void {
    for (const { app, route, ...demotion } of rows) {
      const routes = demoted.get(app)
      if (faded(demotion) || routes?.has(route) || (!routes && demoted.size >= DELIVERY_MAX_APPS)) continue
      demoted.set(app, new Map(routes).set(route, demotion))
      relearn(app)
    }
  }

  function demotions(): DeliveryDemotion[] {
    for (const app of [...demoted.keys()]) fade(app)
    return [...demoted].flatMap(([app, routes]) =>
      [...routes].map(([route, demotion]) => ({ app, route, ...demotion })),
    )
  }

  const save = () => void attached?.then((persistence) => persistence.save(demotions()))

  /** Whether the demotions changed. */
  function learn(app: string, { route, ok, seen }: DeliveryRouteReceipt): boolean {
    if (route !== 'ax' && route !== 'pid') return ok && succeeded(app, 'cursor')
    if (!(route === 'ax' ? ok : seen)) {
      demote(app, route)
      return true
    }
    const restored = restore(app, route)
    if (route === 'ax' || !learned.has(app)) learned.set(app, route)
    return succeeded(app, route) || restored
  }

  return {
    demotions,

    /** Loads the stored demotions and persists every later change. */
    attach(persistence: DeliveryPersistence): void {
      attached = persistence.load().then((rows) => {
        merge(rows)
        return persistence
      })
    },

    routeFor(app: string, isBrowser = false): DeliveryRoute {
      const key = app.toLowerCase()
      if (fade(key)) save()
      return learned.get(key) ?? (isBrowser ? 'ax' : 'pid')
    },

    note(app: string, receipt: DeliveryRouteReceipt): void {
      const key = app.toLowerCase()
      if (!key) return
      const changes = [fade(key), learn(key, receipt), fade(key)]
      if (changes.includes(true)) save()
    },

    /** Remembers the route by which the last scroll reached the app. */
    noteScroll(app: string, route: string): void {
      const key = app.toLowerCase()
      if (key) scrolls.set(key, route)
    },
    scrollRouteFor: (app: string): string | null => scrolls.get(app.toLowerCase()) ?? null,

    /** For the log. */
    snapshot: () => Object.fromEntries(learned),
    scrollSnapshot: () => Object.fromEntries(scrolls),
  }
}
