interface ListedWindow {
  pid: number
  display: number
  onScreen: boolean
  /** 0 for the front-most. */
  z: number
}

interface FrontWindowDeps {
  listWindows(options: { quiet: true; fresh: true }): Promise<{ windows: readonly ListedWindow[] }>
  /** Drops those on the display that only background tasks use. */
  withoutDeskWindows(windows: readonly ListedWindow[]): readonly ListedWindow[]
}

/** The process of the front-most window that the user sees. */
export async function frontWindowPid({
  listWindows,
  withoutDeskWindows,
}: FrontWindowDeps): Promise<number | null> {
  const { windows } = await listWindows({ quiet: true, fresh: true })
  const seen = withoutDeskWindows(windows).filter(({ onScreen }) => onScreen)
  return seen.toSorted((one, other) => one.z - other.z)[0]?.pid ?? null
}
