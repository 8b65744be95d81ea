/*
 * Captures a display, a window or a region as a base64 JPEG. Each capture goes through `take`,
 * which checks the permission, picks the display, clips the wanted part to it and cuts that part
 * out of the picture. The callers only work out which part and which window to pass.
 */
import { type Commands, frameOf, Refusal } from '../../../../src/helper/program/commands/command.ts'
import type { Rectangle } from '../../../../src/platform/screen.ts'
import type { HelperPicture } from '../../../../src/shared/desktop/helper/commands.ts'
import { meet } from '../accessibility.ts'
import type { MacForHelper } from '../deps.ts'
import { flat, rectangleOf, type Sight } from '../sight.ts'

/** The helper's capture commands. Protected windows are left out. */
export function createPictureCommands(mac: MacForHelper, sight: Sight): Commands {
  // Reads the state at each call, so a changed permission counts from the next capture on.
  const isAllowed = () => mac.state().permissions.screen === 'granted'

  /** Captures a display, by default the first. With a window's id, only that window. */
  async function take(display?: string, part?: Rectangle, window?: number): Promise<HelperPicture> {
    if (!isAllowed()) throw new Refusal('screen-recording-denied')
    const { displays } = mac.state()
    const shown = display === undefined ? displays[0] : displays.find(({ id }) => id === Number(display))
    if (!shown) throw new Refusal('display-not-found')
    const { bounds } = shown
    // Only what lies on the display is captured: on one that spans x 0 to 1000, a region from 900
    // to 1100 comes out 100 wide. Less than one pixel is refused.
    const { x: left, y: top, w: width, h: height } = flat(part ? meet(bounds, part) : bounds)
    if (width < 1 || height < 1) throw new Refusal('off-screen')
    const [{ default: sharp }, picture] = await Promise.all([
      import('sharp'),
      mac.pictures.withoutProtected(bounds, { window }),
    ])
    // The cut is relative to the picture: for a display that starts at x 1440, a part at x 1500
    // has a `left` of 60.
    const { data, info } = await sharp(Buffer.from(picture, 'base64'))
      .extract({ left: left - bounds.x, top, width, height })
      .jpeg()
      .toBuffer({ resolveWithObject: true })
    return { ok: true, image: data.toString('base64'), width: info.width, height: info.height }
  }

  return {
    async capture_frame({ args: [display, id] }) {
      if (id === undefined) return take(display)
      const window = (await sight.windows()).find((each) => each.id === Number(id))
      if (!window) throw new Refusal('window-not-found')
      // Nothing lies above an alert.
      return take(display, window.bounds, window.alert ? undefined : window.id)
    },
    capture_region({ args: [display, region = ''] }) {
      return take(display, rectangleOf(frameOf(region.split(','))))
    },
    capture_status: () => ({ ok: true, available: isAllowed() }),
  }
}
