/** A page that has closed releases nothing. */
const HOLD_MAX_MS = 4000

/** Lets Jarn begin no further step or input while the user's latest words are read, because they may change what it does. */
export function createInputHold() {
  let held: PromiseWithResolvers<void> | undefined
  let timer: NodeJS.Timeout | undefined

  function release(): void {
    clearTimeout(timer)
    held?.resolve()
    held = undefined
  }

  return {
    holdInput(isHeld: boolean): void {
      if (!isHeld) {
        release()
        return
      }
      held ??= Promise.withResolvers()
      clearTimeout(timer)
      timer = setTimeout(release, HOLD_MAX_MS)
    },

    /** Resolves at once while nothing is held. */
    untilInputIsFree: (): Promise<void> => held?.promise ?? Promise.resolve(),
  }
}
