import type { Frame } from '../../../shared/desktop/frame.ts'
import type { MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'

/** With the desktop, which may be the Finder's only window. */
const ALL = 0
const ON_SCREEN_ONLY = 1
const WITHOUT_DESKTOP = 16

/** The layer of the windows that people use. The menu bar, the Dock and alerts lie above it. */
export const WINDOW_LAYER = 0

export interface ListedWindow extends Frame {
  id: number
  pid: number
  owner: string
  /** Missing without the Screen Recording permission. */
  title: string | undefined
  layer: number
  onScreen: boolean
}

export type ListWindows = (which: 'on-screen' | 'all') => ListedWindow[]

/** Reads the window server's list, from front to back. It needs no permission but for the titles. */
export function createWindowList({ functions: mac, constant }: MacSystem, objects: Objects): ListWindows {
  const { textOf, numberOf, booleanOf, frameOf, listOf } = objects

  function rowOf(window: Ref): ListedWindow | undefined {
    const fact = (name: Parameters<typeof constant>[0]) => mac.CFDictionaryGetValue(window, constant(name))
    const frame = frameOf(fact('kCGWindowBounds'))
    const [id, pid] = [numberOf(fact('kCGWindowNumber')), numberOf(fact('kCGWindowOwnerPID'))]
    if (!frame || id === undefined || pid === undefined) return undefined
    return {
      id,
      pid,
      owner: textOf(fact('kCGWindowOwnerName')) ?? '',
      title: textOf(fact('kCGWindowName')),
      layer: numberOf(fact('kCGWindowLayer')) ?? WINDOW_LAYER,
      onScreen: booleanOf(fact('kCGWindowIsOnscreen')) ?? false,
      ...frame,
    }
  }

  return (which) =>
    objects.release(() => {
      const options = which === 'on-screen' ? ON_SCREEN_ONLY + WITHOUT_DESKTOP : ALL
      const list = objects.own(mac.CGWindowListCopyWindowInfo(options, 0))
      return listOf(list).flatMap((window) => rowOf(window) ?? [])
    })
}
