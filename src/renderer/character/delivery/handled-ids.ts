import { setNewest } from '../../../shared/util/set-newest.ts'

const HANDLED_MEMORY = 200

/** The newest ids that were dealt with, so that an older snapshot or a late line cannot bring one back. */
export class HandledIds {
  readonly #ids = new Map<string, true>()

  add(ids: readonly string[]): void {
    for (const id of ids) setNewest(this.#ids, id, true, HANDLED_MEMORY)
  }

  has(id: string): boolean {
    return this.#ids.has(id)
  }
}
