interface ListedWindow {
  pid: number
  onScreen: boolean
  /** 0 for the front-most. */
  z: number
}

interface FrontWindowDeps<Window extends ListedWindow> {
  listWindows(options: { quiet: true; fresh: true }): Promise<{ windows: readonly Window[] }>
  /** Drops those on the display that only background tasks use. */
  withoutDeskWindows(windows: readonly Window[]): readonly Window[]
}

/** The process of the front-most window that the user sees. */
export async function frontWindowPid<Window extends ListedWindow>({
  listWindows,
  withoutDeskWindows,
}: FrontWindowDeps<Window>): Promise<number | null> {
  const { windows } = await listWindows({ quiet: true, fresh: true })
  const seen = withoutDeskWindows(windows).filter(({ onScreen }) => onScreen)
  return seen.toSorted((one, other) => one.z - other.z)[0]?.pid ?? null
}
