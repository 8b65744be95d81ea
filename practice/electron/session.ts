/*
 * Plays Electron's sessions, each with its own scheme handlers, permission handler, header rule
 * and cookies. The application registers its callbacks through the strict objects, and the fake
 * consults them through handlerOf, ask and headersFor. Sessions are made when first asked for and
 * kept by name, so the same name gives the same state.
 */
import type { Strict } from './strict.ts'

export type ProtocolHandler = (request: Request) => Response | Promise<Response>

type Headers = Record<string, string>
type PermissionHandler = (
  contents: object,
  permission: string,
  answer: (granted: boolean) => void,
  details: object,
) => void
type HeaderListener = (
  request: { url: string; requestHeaders: Headers },
  proceed: (change: { requestHeaders: Headers }) => void,
) => void

export type FakeSession = ReturnType<typeof createSession>
type OneSession = ReturnType<typeof createOneSession>

/** Plays a session: its permissions, headers and schemes. */
function createOneSession({ object }: Strict, nodeFetch: typeof fetch, untilReady: (module: string) => void) {
  const handlers = new Map<string, ProtocolHandler>()
  // Until the application sets a handler, every request is granted.
  let askPermission: PermissionHandler = (_contents, _permission, answer) => answer(true)
  // One rule at a time: a second listener replaces the first.
  let headerRule: { urls: string[]; listener: HeaderListener } | undefined

  const cookies = new Map<string, string>()
  /** Keeps one cookie for each site, and sends it unless the request says otherwise. */
  async function fetchWithCookies(address: string, init: RequestInit = {}): Promise<Response> {
    const request = new Request(address, init)
    const { origin } = new URL(request.url)
    // An origin includes scheme and port, so two ports of one host keep separate cookies.
    const cookie = cookies.get(origin)
    if (cookie && init.credentials !== 'omit') request.headers.set('cookie', cookie)
    const response = await nodeFetch(request)
    // Takes the first cookie of the response alone; it replaces the one kept before.
    const [received] = response.headers.getSetCookie()
    if (received) cookies.set(origin, received)
    return response
  }

  const protocol = object('Protocol', {
    registerSchemesAsPrivileged() {},
    isProtocolHandled: (scheme: string) => handlers.has(scheme),
    handle(scheme: string, handler: ProtocolHandler) {
      untilReady('protocol')
      handlers.set(scheme, handler)
    },
  })
  const session = object('Session', {
    protocol,
    setPermissionRequestHandler(handler: PermissionHandler) {
      askPermission = handler
    },
    setPermissionCheckHandler() {},
    clearCache: async () => {},
    clearCodeCaches: async () => {},
    fetch: fetchWithCookies,
    webRequest: object('WebRequest', {
      onBeforeSendHeaders({ urls }: { urls: string[] }, listener: HeaderListener) {
        headerRule = { urls, listener }
      },
    }),
  })

  return {
    session,
    protocol,
    handlerOf: (scheme: string) => handlers.get(scheme),
    // Turns the handler's callback into a promise, which stays pending if the handler never
    // answers.
    ask: (contents: object, permission: string, details: object) =>
      new Promise<boolean>((resolve) => askPermission(contents, permission, resolve, details)),
    /** Returns the headers that the application gives this request. */
    async headersFor(url: string, requestHeaders: Headers): Promise<Headers> {
      const { urls = [], listener } = headerRule ?? {}
      // A trailing star is cut and the rest compared as a prefix: "app:*" matches "app:x". A star
      // elsewhere counts as a plain character, and an empty list matches nothing.
      if (!listener || !urls.some((pattern) => url.startsWith(pattern.replace(/\*$/, ''))))
        return requestHeaders
      return new Promise((resolve) =>
        listener({ url, requestHeaders }, (change) => resolve(change.requestHeaders)),
      )
    },
  }
}

/** Plays the session that the pages share, and those with a name of their own. */
export function createSession(strict: Strict, untilReady: (module: string) => void) {
  // The application replaces the global one by the session's.
  const nodeFetch = globalThis.fetch
  const sessions = new Map<string, OneSession>()

  function of(partition = ''): OneSession {
    const known = sessions.get(partition) ?? createOneSession(strict, nodeFetch, untilReady)
    sessions.set(partition, known)
    return known
  }

  return {
    of,
    // True if any session handles the scheme, not just the default one.
    isHandled: (scheme: string) => [...sessions.values()].some(({ handlerOf }) => handlerOf(scheme)),
    protocol: of().protocol,
    module: strict.constructable('Session', () => ({}), {
      // A getter, so that reading the property is enough to be refused before readiness, while
      // building the module doesn't trigger it.
      get defaultSession() {
        untilReady('session')
        return of().session
      },
      fromPartition(partition: string) {
        untilReady('session')
        return of(partition).session
      },
    }),
  }
}
