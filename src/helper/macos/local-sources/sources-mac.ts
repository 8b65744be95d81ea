/** What the sources need of the Mac. The practice Mac has its own. */
export interface SourcesMac {
  /** The path of the home folder. */
  home: string
  /** Runs a tool of the system and returns what it prints. Rejects with its error output as the message. */
  runTool(tool: string, args: readonly string[], timeoutMs: number): Promise<string>
  /** Whether Jarn may control an app, as one of the system's error numbers. With `asks`, it waits for the user's answer. */
  mayControl(bundleId: string, asks: boolean): number | Promise<number>
}
