import type { BridgeObjects } from '../../preload/bridge.ts'
import type { AddServerRequest, AddServerResult } from '../../shared/connectors/requests.ts'
import type { ConnectorView, FoundServerView } from '../../shared/connectors/views.ts'
import type { ConnectorOutcome } from '../../shared/ipc/connectors.ts'
import { messageOf } from '../../shared/util/message-of.ts'
import { withoutWaiting } from '../shared/bridge/without-waiting.ts'
import { toast } from '../ui/kit/toasts/toaster.ts'
import type { DisconnectRow } from './model/detail.ts'
import { type KeyValues, keyField, readSecret } from './model/key-form.ts'
import type { ReadChoiceAction } from './model/rows.ts'
import { displayName, stateOf } from './model/tile.ts'

export interface ServicesState {
  /** Undefined until the first list has arrived. */
  views: readonly ConnectorView[] | undefined
  isListFailed: boolean
  found: readonly FoundServerView[]
  /** The action under way: a service's id, followed by ":off", ":changes", ":tools" or ":read" for all but connecting. */
  busy: string | undefined
  error: { service: string; text: string } | undefined
}

type Connectors = BridgeObjects['jarnConnectors']
export type Services = ReturnType<typeof createServices>

/** The list of services, and what the user does with them: one action at a time, each followed by a new list. */
export function createServices(connectors: Connectors) {
  let state: ServicesState = {
    views: undefined,
    isListFailed: false,
    found: [],
    busy: undefined,
    error: undefined,
  }
  const listeners = new Set<() => void>()
  /** The service whose sign-in the user has given up. */
  let canceled: string | undefined

  function set(patch: Partial<ServicesState>): void {
    state = { ...state, ...patch }
    for (const listener of [...listeners]) listener()
  }
  const viewOf = (service: string) => state.views?.find((view) => view.service === service)
  const nameOf = (service: string) => {
    const view = viewOf(service)
    return view ? displayName(view) : service
  }

  /** An unchanged list is dropped, because drawing all cards takes a while. */
  function show(views: readonly ConnectorView[]): void {
    if (JSON.stringify(views) !== JSON.stringify(state.views)) set({ views, isListFailed: false })
  }

  async function refresh(): Promise<void> {
    try {
      show(await connectors.list({ includeSoon: true }))
    } catch {
      set({ isListFailed: state.views === undefined })
    }
  }

  /** The user may be in the browser, where they signed in. */
  const comeForward = () => withoutWaiting(connectors.focusWindow)

  async function findServers(): Promise<void> {
    set({ found: await connectors.found().catch(() => []) })
  }

  async function run<Result extends ConnectorOutcome | AddServerResult>(
    busy: string,
    work: () => Promise<Result>,
  ): Promise<Result | { ok: false; error: string } | undefined> {
    if (state.busy !== undefined) return undefined
    const [service] = busy.split(':') as [string]
    set({ busy, error: undefined })
    const result = await work().catch((error: unknown) => ({ ok: false as const, error: messageOf(error) }))
    if (!result.ok) set({ error: { service, text: result.error } })
    await refresh()
    set({ busy: undefined })
    return result
  }

  /** Returns whether the service can be used now. */
  async function connect(service: string): Promise<boolean> {
    const result = await run(service, () => connectors.connect(service))
    const isCanceled = canceled === service
    canceled = undefined
    if (isCanceled) set({ error: undefined })
    const view = viewOf(service)
    const isDone = result?.ok === true && view !== undefined && stateOf(view) === 'connected'
    if (isDone) {
      toast.success(`Connected ${nameOf(service)}`)
      if (!view.local) comeForward()
    }
    return isDone
  }

  return {
    get: () => state,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },

    async load(): Promise<void> {
      set({ isListFailed: false })
      // The quick list doesn't wait for the services' tools. A failure shows in the whole one.
      void connectors.list({ includeSoon: true, routing: true }).then(
        (views) => state.views ?? show(views),
        () => {},
      )
      await refresh()
    },
    findServers,

    connect,
    cancelConnect(service: string): void {
      canceled = service
      withoutWaiting(() => connectors.cancelConnect(service))
    },

    async connectKey(view: ConnectorView, values: KeyValues): Promise<void> {
      const form = keyField(view)
      if (!form || state.busy !== undefined) return
      const { service } = view
      const read = readSecret(form, values, displayName(view))
      if ('error' in read) return set({ error: { service, text: read.error } })
      const result = await run(service, () => connectors.connectWithKey(service, read.secret))
      if (result?.ok) toast.success(`Connected ${nameOf(service)}`)
    },

    disconnect: (service: string, { removes, connectionId }: DisconnectRow) =>
      run(`${service}:off`, () =>
        removes ? connectors.removeServer(service) : connectors.disconnect(connectionId),
      ),
    async setChanges(service: string, connectionId: string, enable: boolean): Promise<void> {
      const result = await run(`${service}:changes`, () => connectors.setWrites(connectionId, enable))
      if (enable && result?.ok) comeForward()
    },
    /** Accepts the new descriptions of tools. */
    allowTools: (service: string, names: readonly string[]) =>
      run(`${service}:tools`, () => connectors.approveTools([...names])),
    async readChoice(service: string, action: ReadChoiceAction): Promise<void> {
      if (action === 'settings') withoutWaiting(connectors.openFullDiskAccess)
      else await run(`${service}:read`, () => connectors.setReadChoice(service, action === 'on'))
    },

    async addServer(request: AddServerRequest) {
      const result = await run(ADDING, () => connectors.addServer(request))
      if (result?.ok && 'service' in result) {
        toast.success(`Connected ${nameOf(result.service)}`)
        comeForward()
      }
      return result
    },
    /** Gives up the sign-in to the server that is being added. */
    async cancelAdding(): Promise<void> {
      const found = state.found.find(({ key }) => state.busy === `${ADDING}:${key}`)
      if (found?.service) return withoutWaiting(() => connectors.cancelConnect(found.service!))
      // Only now does the page learn the id of a server that Jarn didn't know.
      const views = await connectors.list({ routing: true }).catch(() => [])
      for (const { service, addedByUser, connection } of views)
        if (addedByUser && !connection) withoutWaiting(() => connectors.cancelConnect(service))
    },
    async connectFound({ key, name }: FoundServerView) {
      const result = await run(`${ADDING}:${key}`, () => connectors.connectFound(key))
      if (result?.ok) {
        toast.success(`Connected ${name}`)
        comeForward()
      }
      await findServers()
      return result
    },
  }
}

/** Stands in `busy` and `error` for a server that has no id yet. */
export const ADDING = 'new-server'
