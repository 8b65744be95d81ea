/** What the main process sends to a host. `id` is the number that the host gave to a forked child. */
export type HostCommand =
  /** Sent once and first. With `ipc`, another module forked this one and can be sent messages. */
  | { type: 'start'; modulePath: string; args: readonly string[]; ipc: boolean }
  /** From the module that forked this one. */
  | { type: 'ipc'; message: unknown }
  | { type: 'child-message'; id: number; message: unknown }
  | { type: 'child-exit'; id: number; code: number | null }
  | { type: 'child-error'; id: number; message: string }

/** What a host asks of the main process, which starts every host. */
export type HostRequest =
  | { type: 'fork'; id: number; modulePath: string; args: string[] }
  | { type: 'child-send'; id: number; message: unknown }
  | { type: 'child-kill'; id: number }
  /** For the module that forked this one. */
  | { type: 'ipc'; message: unknown }
