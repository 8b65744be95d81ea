import type { FastLane } from '../fast-lane.ts'
import type { LaneVerdict } from '../judge/verdicts.ts'

/** What the fast starts use besides the ask. */
export interface FastDeps {
  lane: FastLane
  /** Resolves to nothing unless the hosted judge has answered and its answers count. */
  judgeAskClass(
    input: { ask: string; front: string },
    options: { askId: string; signal: AbortSignal },
  ): Promise<(LaneVerdict & { ms: number }) | undefined>
  /** The names of the installed apps. */
  nativeApps(): Promise<readonly string[]>
  localProjects(): readonly string[]
  probe(host: string, port: number, signal: AbortSignal): Promise<boolean>
  hasUserCard(): boolean
  hasAttachments(askId: string): boolean
  /** Undoes a first move: closes the tab that it opened, and raises the window that was in front before. */
  rollBack(
    opened: { app: string; url: string } | undefined,
    frontWindow: string | undefined,
  ): Promise<unknown>
}
