import { setNewest } from '../../../shared/util/set-newest.ts'

const KEPT = 20

/**
 * What the user typed or accepted, by the ask that came of it. An ask may also hold a text that was pasted, or the order
 * behind a button, which a page may have worded.
 */
export class OwnWords {
  readonly #words = new Map<string, string>()

  /** Without `own`, the whole ask is the user's. */
  note(ask: string, own?: string): void {
    this.#words.delete(ask)
    if (own && own !== ask) setNewest(this.#words, ask, own, KEPT)
  }

  of(ask: string): string | undefined {
    return this.#words.get(ask)
  }
}
