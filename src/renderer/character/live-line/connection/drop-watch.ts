/**
 * Turns a peer connection's state changes into a call to onDropped when the connection is lost. A
 * "disconnected" state starts a 4-second timer, and any other state cancels it. "failed" and
 * "closed" report the loss at once, without a wait.
 */
export const REALTIME_DISCONNECT_GRACE_MS = 4000

/** Decides from a peer connection's states when it is lost. A disconnect may recover for a while. */
export class DropWatch {
  readonly #onDropped: (state: string) => void
  #grace: ReturnType<typeof setTimeout> | undefined

  constructor(onDropped: (state: string) => void) {
    this.#onDropped = onDropped
  }

  get inGrace(): boolean {
    return this.#grace !== undefined
  }

  stateChanged(state: RTCPeerConnectionState): void {
    if (state === 'disconnected') {
      // A repeated "disconnected" must not start a second timer: the first would no longer be
      // cancellable, and would still report a loss.
      if (!this.inGrace) this.#startGrace()
      return
    }
    if (this.inGrace && state === 'connected')
      console.log('[jarn-realtime] connection recovered inside the disconnect grace')
    this.cancelGrace()
    if (state === 'failed' || state === 'closed') this.#onDropped(state)
  }

  cancelGrace(): void {
    clearTimeout(this.#grace)
    this.#grace = undefined
  }

  #startGrace(): void {
    console.warn(
      `[jarn-realtime] connection disconnected, grace ${REALTIME_DISCONNECT_GRACE_MS}ms before tearing down`,
    )
    this.#grace = setTimeout(() => {
      console.warn(`[jarn-realtime] disconnect grace expired after ${REALTIME_DISCONNECT_GRACE_MS}ms`)
      this.#onDropped('disconnected')
    }, REALTIME_DISCONNECT_GRACE_MS)
  }
}
