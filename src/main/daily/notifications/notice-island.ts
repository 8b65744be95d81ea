import type { Screen } from '../../../platform/screen.ts'
import type { Surfaces } from '../../surfaces/install.ts'
import { postIslandNotice } from '../../surfaces/island-notices.ts'
import { contains } from '../../surfaces/rectangles.ts'

/** Longer than the island's page shows the line. */
const OPEN_MS = 6000
const PER_CHARACTER_MS = 65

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

  function close(): void {
    timer = undefined
    const window = surfaces.getIslandWindow()
    if (!window || window.isFocused() || contains(window.bounds(), screen.pointer())) return
    if (surfaces.getIslandMode() === 'panel') surfaces.endIslandPeek()
  }

  return (line: string): void => {
    const closesAgain = timer !== undefined || !surfaces.getIslandWindow()?.isVisible()
    surfaces.showIsland({ force: true, reason: 'notification' })
    postIslandNotice(line)
    if (!closesAgain) return
    surfaces.whenIslandShown(() => {
      clearTimeout(timer)
      timer = setTimeout(close, OPEN_MS + PER_CHARACTER_MS * line.length).unref()
    })
  }
}
