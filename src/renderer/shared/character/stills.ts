import { type RefObject, useEffect, useState } from 'react'
import { asObject } from '../../../shared/util/json.ts'
import { createListeners } from '../../../shared/util/listeners.ts'

/** A picture of a character alone, and where it stands in its preview frame. */
export interface CharacterSnap {
  url: string
  /** The centre as fractions of the frame's width and height, and the side as one of its longer side. */
  box: { cx: number; cy: number; size: number }
}

export const SNAP_TIMEOUT_MS = 4000
const SIZE_MAX = 1.5

/** Returns null unless the message is the still of this art. */
export function parseSnapMessage(data: unknown, art: string): CharacterSnap | null {
  const { type, src, url, box } = asObject(data) ?? {}
  const { cx, cy, size } = asObject(box) ?? {}
  if (type !== 'jarn-rive-snap' || src !== art) return null
  if (typeof url !== 'string' || !url.startsWith('data:image/png')) return null
  if (![cx, cy, size].every(Number.isFinite) || Number(size) <= 0 || Number(size) > SIZE_MAX) return null
  return { url, box: { cx: Number(cx), cy: Number(cy), size: Number(size) } }
}

/** The stills of this page. Each is taken once, however often the picker opens. */
export function createStills() {
  const stills = new Map<string, CharacterSnap>()
  const changes = createListeners<[]>('character stills')
  return {
    get: (art: string) => stills.get(art),
    keep(art: string, still: CharacterSnap): void {
      stills.set(art, still)
      changes.emit()
    },
    onChange: changes.add,
  }
}

export type Stills = ReturnType<typeof createStills>

/** Takes the missing stills one at a time. Returns the art that the hidden frame has to show now. */
export function useCharacterSnaps(
  arts: readonly string[],
  stills: Stills,
  frame: RefObject<HTMLIFrameElement | null>,
): string | undefined {
  const [skipped, setSkipped] = useState<string[]>([])
  const [, setChanges] = useState(0)
  useEffect(() => stills.onChange(() => setChanges((count) => count + 1)), [stills])
  const pending = arts.find((art) => !stills.get(art) && !skipped.includes(art))

  useEffect(() => {
    if (!pending) return
    // Any frame of the island can post to it, such as that of an answer.
    function receive({ source, data }: MessageEvent): void {
      const still = source && source === frame.current?.contentWindow && parseSnapMessage(data, pending!)
      if (still) stills.keep(pending!, still)
    }
    const timer = setTimeout(() => setSkipped((arts) => [...arts, pending]), SNAP_TIMEOUT_MS)
    addEventListener('message', receive)
    return () => {
      clearTimeout(timer)
      removeEventListener('message', receive)
    }
  }, [pending, stills, frame])
  return pending
}
