import type { Application } from '../../platform/application.ts'

/** What assistive tools need to read a confirmation in Jarn's own windows. */
const CONFIRM_AX_FEATURES = ['nativeAPIs', 'webContents', 'extendedProperties']

function sameFeatures(a: readonly string[], b: readonly string[]): boolean {
  return a.length === b.length && a.every((feature) => b.includes(feature))
}

/** Exposes Jarn's own accessibility tree while a confirmation is on screen, and puts back what was before. */
export class OwnAccessibility {
  readonly #application: Pick<Application, 'accessibilityFeatures' | 'setAccessibilityFeatures'>
  readonly #log: (line: string) => void
  #before: string[] | undefined
  #set: string[] | undefined

  constructor(
    application: Pick<Application, 'accessibilityFeatures' | 'setAccessibilityFeatures'>,
    log: (line: string) => void,
  ) {
    this.#application = application
    this.#log = log
  }

  hold(): void {
    if (this.#before) return
    try {
      const before = [...this.#application.accessibilityFeatures()]
      this.#before = before
      const missing = CONFIRM_AX_FEATURES.filter((feature) => !before.includes(feature))
      if (missing.length === 0) return
      const features = [...before, ...missing]
      this.#application.setAccessibilityFeatures(features)
      this.#set = features
      this.#log(`[jarn-a11y] confirm up: Jarn's own accessibility tree exposed (${features.join(',')})`)
    } catch (error) {
      this.#before = undefined
      this.#log(`[jarn-a11y] could not expose the accessibility tree: ${error}`)
    }
  }

  release(): void {
    const before = this.#before
    const set = this.#set
    this.#before = undefined
    this.#set = undefined
    if (!before || !set) return
    try {
      // Other code has changed them since, so they are not restored.
      if (!sameFeatures(this.#application.accessibilityFeatures(), set)) return
      this.#application.setAccessibilityFeatures(before)
      this.#log('[jarn-a11y] confirm ended: accessibility features put back')
    } catch {
      // They stay exposed, which is harmless.
    }
  }

  /** Takes every update of the island's state. */
  follow(update: { loopConfirm?: unknown }): void {
    if (!('loopConfirm' in update)) return
    if (update.loopConfirm) this.hold()
    else this.release()
  }
}
