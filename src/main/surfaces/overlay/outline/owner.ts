import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { NamedApp, OverlayDesktop } from '../desktop.ts'

/** The window that holds an outlined target. */
export interface OutlineOwner extends NamedApp {
  pid: number
  windowId: number
  /** The address of a browser's front tab, else empty. */
  document: string
  rect: Frame
}

type OwnerIdentity = Pick<OutlineOwner, 'pid' | 'windowId' | 'document'>

/** An address that could not be read does not make it another window. */
export const sameOutlineOwner = (one: OwnerIdentity, other: OwnerIdentity): boolean =>
  one.pid === other.pid &&
  one.windowId === other.windowId &&
  (!one.document || !other.document || one.document === other.document)

export type OwnerReader = ReturnType<typeof createOwnerReader>

/** None of these reads rejects: a failure gives null. */
export function createOwnerReader(desktop: OverlayDesktop) {
  async function outlineOwnerOf({ name, bundle }: NamedApp): Promise<OutlineOwner | null> {
    const [windows, document] = await Promise.all([
      desktop.listWindows().catch(() => []),
      desktop.frontTabUrl(name).catch(() => ''),
    ])
    const window = windows.find(
      (each) =>
        each.onScreen &&
        !each.overlay &&
        (bundle && each.bundle ? each.bundle === bundle : each.app === name),
    )
    if (!window) return null
    const { pid, id, x, y, w, h } = window
    return { name, bundle, pid, windowId: id, document, rect: { x, y, w, h } }
  }

  /** "jarn" while one of Jarn's own windows is in front. */
  async function readOutlineFront(): Promise<OutlineOwner | 'jarn' | null> {
    const front = await desktop.frontApp().catch(() => null)
    if (!front?.name) return null
    return desktop.isJarnApp(front.name, front.bundle) ? 'jarn' : outlineOwnerOf(front)
  }

  /** The front window, or the user's last one while Jarn is in front. */
  async function readOutlineOwner(): Promise<OutlineOwner | null> {
    const front = await readOutlineFront()
    if (front !== 'jarn') return front
    const behind = desktop.lastUserApp()
    return behind && outlineOwnerOf(behind)
  }

  return {
    readOutlineFront,
    readOutlineOwner,
    /** Returns the owner with its current rectangle, or null when another window has taken its place. */
    async confirmOwner(owner: OutlineOwner): Promise<OutlineOwner | null> {
      const now = await readOutlineOwner()
      return now && sameOutlineOwner(now, owner) ? now : null
    },
  }
}
