import type { BeatVisual } from '../../../shared/overlay/beats.ts'
import type { BeatDeps } from './beat.ts'

const POINTER_GAP = 10

/** What one explanation has put on the screen, so that all of it can be taken down. */
export class Drawing {
  readonly #deps: BeatDeps
  readonly #groupId: string
  readonly #added = new Set<string>()
  #hasHighlight = false
  #isErased = false

  constructor(deps: BeatDeps, groupId = `explain-${Date.now().toString(36)}`) {
    this.#deps = deps
    this.#groupId = groupId
  }

  addedMarkIds(): string[] {
    return [...this.#added]
  }

  /** Resolves to whether the visual is on the screen. A shape starts with nothing of its stroke drawn. */
  async show(visual: BeatVisual): Promise<boolean> {
    const { scene, highlight } = this.#deps
    if (visual.kind === 'point') {
      const { at: point, displayId = 0, space } = visual
      return (await scene({ op: 'guide', guide: { point, displayId }, space })).displayed
    }
    if (visual.kind === 'shape') {
      const { id, groupId = this.#groupId } = visual.mark
      const { displayed } = await scene({ op: 'add', mark: { ...visual.mark, groupId, progress: 0 } })
      this.#added.add(id)
      // The main process reads the front window before it adds a mark, so the erase may have overtaken this one.
      if (this.#isErased) await scene({ op: 'clear', id })
      else if (displayed) await scene({ op: 'guide', guide: { markId: id } })
      return displayed
    }
    this.#hasHighlight = true
    // It would stay on the previous mark.
    void this.removePointer()
    const rect = await highlight(visual)
    if (!rect || this.#isErased || visual.kind === 'highlight') return rect !== null
    const point = { x: rect.x - POINTER_GAP, y: rect.y + rect.h / 2 }
    return (await scene({ op: 'guide', guide: { point, displayId: 0 } })).displayed
  }

  async reveal(id: string, progress: number): Promise<void> {
    await this.#deps.scene({ op: 'update', id, patch: { progress } })
  }

  async removePointer(): Promise<void> {
    await this.#deps.scene({ op: 'guide', guide: null })
  }

  erase(): void {
    const { scene, clearHighlight } = this.#deps
    this.#isErased = true
    void scene({ op: 'clearGroup', groupId: this.#groupId })
    for (const id of this.#added) void scene({ op: 'clear', id })
    void this.removePointer()
    if (this.#hasHighlight) clearHighlight()
  }
}
