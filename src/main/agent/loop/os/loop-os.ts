import type { Changed } from '../../../desktop/windows/window-changes.ts'

/** The system facilities that the loop uses directly. No member rejects. */
export interface LoopOs {
  platform: 'darwin' | 'win32' | 'other'
  /** Runs AppleScript and returns its output; null when it failed. */
  osa(
    lines: readonly string[],
    args: readonly string[],
    timeoutMs: number,
    maxBytes?: number,
  ): Promise<string | null>
  ps(args: readonly string[]): Promise<string | null>
  lsof(args: readonly string[]): Promise<string>
  indexSearch(args: readonly string[]): Promise<string[]>
  frontPid(): Promise<number | null>
  /** Returns whether the process is in front afterwards. */
  activate(pid: number, app?: string): Promise<boolean>
  raiseWindow(pid: number, windowId: number): Promise<Changed>
  openWith(app: string, path: string): Promise<boolean>
  openLink(address: string): Promise<boolean>
  /** Closes the front tab of the browser in front. Returns whether the chord was sent. */
  closeTab(): Promise<boolean>
}

export const NULL_LOOP_OS: LoopOs = {
  platform: 'other',
  osa: async () => null,
  ps: async () => null,
  lsof: async () => '',
  indexSearch: async () => [],
  frontPid: async () => null,
  activate: async () => false,
  raiseWindow: async () => ({ ok: false, error: 'unsupported' }),
  openWith: async () => false,
  openLink: async () => false,
  closeTab: async () => false,
}
