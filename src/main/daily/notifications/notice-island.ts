import type { Screen } from '../../../platform/screen.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import { postIslandNotice } from '../../surfaces/island-notices.ts'
import { contains } from '../../surfaces/rectangles.ts'

/** The island's page shows its lines one after the other, each for this long. */
const LINE_MS = 2000
const PER_CHARACTER_MS = 65
const LEFT_OPEN_MS = 4000

export type NoticeSurfaces = Pick<
  Surfaces,
  'getIslandWindow' | 'getIslandMode' | 'showIsland' | 'whenIslandShown' | 'endIslandPeek'
>

/**
 * Returns a function that brings the island forward with one line. An island that was closed before closes again,
 * unless the user has turned to it.
 */
export function createNoticeIsland(surfaces: NoticeSurfaces, screen: Pick<Screen, 'pointer'>) {
  let timer: NodeJS.Timeout | undefined
  /** Whether the island was closed before the lines that it shows. */
  let closesAgain = false
  let linesEndAt = 0

  function close(): void {
    closesAgain = false
    const window = surfaces.getIslandWindow()
    if (!window || window.isFocused() || contains(window.bounds(), screen.pointer())) return
    if (surfaces.getIslandMode() === 'panel') surfaces.endIslandPeek()
  }

  return (line: string): void => {
    closesAgain ||= !surfaces.getIslandWindow()?.isVisible()
    surfaces.showIsland({ force: true, reason: 'notification' })
    postIslandNotice(line)
    if (!closesAgain) return
    surfaces.whenIslandShown(() => {
      const now = Date.now()
      linesEndAt = Math.max(linesEndAt, now) + LINE_MS + PER_CHARACTER_MS * line.length
      clearTimeout(timer)
      timer = setTimeout(close, linesEndAt - now + LEFT_OPEN_MS).unref()
    })
  }
}
