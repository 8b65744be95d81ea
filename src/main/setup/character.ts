import type { Screen } from '../../platform/screen.ts'
import type { AppWindow } from '../../platform/windows.ts'
import type { Point } from '../../shared/desktop/frame.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../ipc/domain-events.ts'
import type { CharacterChoice } from '../surfaces/character/choice.ts'
import type { CharacterWindows } from '../surfaces/character/windows.ts'
import { centerOf } from '../surfaces/rectangles.ts'

export interface SetupCharacterDeps
  extends Pick<
    CharacterWindows,
    'ensureCharacterFollow' | 'setCharacterScale' | 'setOutlineCompanionPosition'
  > {
  screen: Pick<Screen, 'primaryDisplay'>
  characterChoice: Pick<CharacterChoice, 'bringBack' | 'isHidden'>
  getCharacterWindow(): AppWindow | null
}

export type SetupCharacter = ReturnType<typeof createSetupCharacter>

/** The character as an actor on the stage. */
export function createSetupCharacter(deps: SetupCharacterDeps) {
  const { getCharacterWindow } = deps

  function setVisible(on: boolean): void {
    const window = getCharacterWindow()
    // A flight would show a hidden window, so the character only becomes transparent.
    window?.setOpacity(on ? 1 : 0)
    if (on && !window?.isVisible()) window?.showInactive()
  }
  const flyTo = (point: Point | null) => deps.setOutlineCompanionPosition(getCharacterWindow(), point)
  const setArt = (id: string | null) =>
    emitDomainEvent(getCharacterWindow(), IPC_DOMAIN.setup, 'jarn:characterArt', id)
  const setScale = (scale: number) => deps.setCharacterScale(getCharacterWindow(), scale)

  return {
    flyTo,
    setArt,
    setScale,
    setVisible,

    spot(name: 'center' | 'settings'): Point {
      const { workArea } = deps.screen.primaryDisplay()
      const { x, y } = centerOf(workArea)
      return name === 'center' ? { x, y } : { x: workArea.x + workArea.width * 0.8, y }
    },

    /** Shows the character beside the pointer. */
    follow(): void {
      setVisible(true)
      deps.ensureCharacterFollow(getCharacterWindow())
    },

    /** A user who hid the character meets it again in the setup. */
    bringBack: deps.characterChoice.bringBack,
    isHiddenByUser: deps.characterChoice.isHidden,

    /** Ends everything that the stage has done to the character. */
    release(): void {
      setVisible(true)
      setScale(1)
      setArt(null)
      flyTo(null)
    },
  }
}
