/** Returns the name of the application in front; empty when it can't be read. */
export type FrontApp = () => Promise<string>

/** Runs something that must not change the application in front, and says in the log if that changed meanwhile. */
export async function watchingFront<Result>(
  frontApp: FrontApp,
  what: string,
  act: () => Promise<Result>,
): Promise<Result> {
  const before = await frontApp().catch(() => '')
  const result = await act()
  const after = await frontApp().catch(() => '')
  if (before && after && before !== after)
    console.log(`[jarn-user-browser] ${what} brought "${after}" in front of "${before}"`)
  return result
}
