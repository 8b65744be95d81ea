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

/** Plays the session that all pages share: its permissions, headers and schemes. */
export function createSession({ object, constructable }: Strict, untilReady: (module: string) => void) {
  // The application replaces the global one by this session's.
  const nodeFetch = globalThis.fetch
  const handlers = new Map<string, ProtocolHandler>()
  let askPermission: PermissionHandler = (_contents, _permission, answer) => answer(true)
  let headerRule: { urls: string[]; listener: HeaderListener } | undefined

  const cookies = new Map<string, string>()
  /** Keeps one cookie for each site, and sends it unless the request says otherwise. */
  async function fetchWithCookies(address: string, init: RequestInit = {}): Promise<Response> {
    const request = new Request(address, init)
    const { origin } = new URL(request.url)
    const cookie = cookies.get(origin)
    if (cookie && init.credentials !== 'omit') request.headers.set('cookie', cookie)
    const response = await nodeFetch(request)
    const [received] = response.headers.getSetCookie()
    if (received) cookies.set(origin, received)
    return response
  }

  const session = object('Session', {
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
    module: constructable('Session', () => ({}), {
      get defaultSession() {
        untilReady('session')
        return session
      },
      fromPartition() {
        untilReady('session')
        return session
      },
    }),
    protocol: object('Protocol', {
      registerSchemesAsPrivileged() {},
      handle(scheme: string, handler: ProtocolHandler) {
        untilReady('protocol')
        handlers.set(scheme, handler)
      },
    }),
    handlerOf: (scheme: string) => handlers.get(scheme),
    ask: (contents: object, permission: string, details: object) =>
      new Promise<boolean>((resolve) => askPermission(contents, permission, resolve, details)),
    /** Returns the headers that the application gives this request. */
    async headersFor(url: string, requestHeaders: Headers): Promise<Headers> {
      const { urls = [], listener } = headerRule ?? {}
      if (!listener || !urls.some((pattern) => url.startsWith(pattern.replace(/\*$/, ''))))
        return requestHeaders
      return new Promise((resolve) =>
        listener({ url, requestHeaders }, (change) => resolve(change.requestHeaders)),
      )
    },
  }
}
