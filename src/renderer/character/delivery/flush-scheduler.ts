export const FLUSH_DELAY_MS = 500

/** Runs `flush` at intervals from a `kick` on, for as long as something is owed. */
export function createBackgroundFlushScheduler({ flush, owed }: { flush(): Promise<void>; owed(): boolean }) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let stopped = false

  function kick(): void {
    if (stopped || timer !== undefined || !owed()) return
    timer = setTimeout(async () => {
      timer = undefined
      try {
        await flush()
      } catch (error) {
        console.warn('[jarn-delivery] the flush failed:', error)
      }
      kick()
    }, FLUSH_DELAY_MS)
  }

  return {
    kick,
    stop(): void {
      stopped = true
      clearTimeout(timer)
    },
  }
}
