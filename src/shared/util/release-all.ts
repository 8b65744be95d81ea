/** Combines unsubscribe functions into one. */
export const releaseAll =
  (...releases: (() => void)[]) =>
  (): void => {
    for (const release of releases) release()
  }
