/** What the Connections window shows first. */
export type ConnectionsRequest =
  | { show: 'service'; service: string }
  | { show: 'add-server'; url?: string }
  | { show: 'request'; name?: string }

export const CONNECTIONS_WINDOW_IPC = {
  open: 'jarn:connectionsWindow:open',
  close: 'jarn:connectionsWindow:close',
  focus: 'jarn:connectionsWindow:focus',
  takePending: 'jarn:connectionsWindow:takePending',
  visible: 'connectionsWindow:visible',
  requested: 'connectionsWindow:requested',
  closing: 'connectionsWindow:closing',
} as const

/** How long the page's closing motion may take before the window is gone. */
export const CONNECTIONS_CLOSING_MS = 200

declare module './ipc.ts' {
  interface ConnectorsOps {
    [CONNECTIONS_WINDOW_IPC.open]: (request?: ConnectionsRequest) => boolean
    [CONNECTIONS_WINDOW_IPC.close]: () => boolean
    /** Brings the window forward, after a sign-in in the browser. */
    [CONNECTIONS_WINDOW_IPC.focus]: () => boolean
    /** Returns the request that the window was opened with, once. */
    [CONNECTIONS_WINDOW_IPC.takePending]: () => ConnectionsRequest | null
  }
  interface ConnectorsEvents {
    /** To the island. */
    [CONNECTIONS_WINDOW_IPC.visible]: (visible: boolean) => void
    /** To the window's page: a new request waits. */
    [CONNECTIONS_WINDOW_IPC.requested]: () => void
    /** To the window's page: the window is about to go. */
    [CONNECTIONS_WINDOW_IPC.closing]: () => void
  }
}
