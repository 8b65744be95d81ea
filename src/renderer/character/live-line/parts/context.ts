// What the rest of a line may ask of its context (`context/`): items that the voice model reads without replying.

export interface LineContext {
  /** The apps on screen, as the last context named them. The front app is first. */
  readonly screenApps: readonly string[]
  injectContext(text: string): boolean
  injectImage(dataUrl: string, caption?: string): Promise<boolean>
}
