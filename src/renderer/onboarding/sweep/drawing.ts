/** What a look draws for one sweep. */
export interface SweepDrawing {
  canvas: HTMLCanvasElement
  /** How long the page takes to come to rest once the sweep runs, in milliseconds. */
  letGoMs: number
  /**
   * Draws while the page gathers. `pull` is the progress of the gathering, `snap` that of its last part, and `gather` how
   * far the page leans.
   */
  gather?(pull: number, snap: number, gather: number): void
  /** Called just before the page changes. */
  beforeChange?(): void
  /** Called after the change, while the window still shows the old page. */
  afterChange?(): void
  /** Called when the sweep runs over the new page only. */
  withoutOldPage?(): void
  /**
   * Draws the moment `since` milliseconds after the start of the run. `lean` is the canvas of the leaning page. While
   * `isCutting`, it also uncovers the new page.
   */
  run(since: number, isCutting: boolean, lean: HTMLCanvasElement | undefined): SweepProgress
  /** Clears the canvas. */
  end(): void
}

interface SweepProgress {
  /** Nothing of the old page is left to show. */
  hasCrossed: boolean
  /** How far the front has come, in pixels. */
  reach: number
  isOver: boolean
  /** Where the leaning page ripples, as a share of its reach, and how strongly. */
  ripple?: readonly [along: number, strength: number]
}
