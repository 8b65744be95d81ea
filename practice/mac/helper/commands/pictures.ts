import type { HelperPicture } from '../../../../src/main/desktop/helper/protocol.ts'
import type { Rectangle } from '../../../../src/platform/screen.ts'
import { meet } from '../accessibility.ts'
import type { MacForHelper } from '../deps.ts'
import type { Sight } from '../sight.ts'
import { type Commands, numbersOf, Refusal } from './command.ts'

/** What the helper sees of the screen; windows that are protected from that are left out. */
export function createPictureCommands(mac: MacForHelper, sight: Sight): Commands {
  const isAllowed = () => mac.state().permissions.screen === 'granted'

  async function take(part?: Rectangle): Promise<HelperPicture> {
    if (!isAllowed()) throw new Refusal('screen-recording-denied')
    const { bounds } = mac.state().displays[0]!
    const region = part ? meet(bounds, part) : bounds
    if (region.width < 1 || region.height < 1) throw new Refusal('usage')
    const [{ default: sharp }, picture] = await Promise.all([
      import('sharp'),
      mac.pictures.withoutProtected(bounds),
    ])
    const { data, info } = await sharp(Buffer.from(picture, 'base64'))
      .extract({ left: region.x, top: region.y, width: region.width, height: region.height })
      .jpeg()
      .toBuffer({ resolveWithObject: true })
    return { ok: true, image: data.toString('base64'), width: info.width, height: info.height }
  }

  return {
    async capture_frame({ args: [, id] }) {
      if (id === undefined) return take()
      const window = (await sight.windows()).find((each) => each.id === Number(id))
      if (!window) throw new Refusal('window-not-found')
      return take(window.bounds)
    },
    capture_region({ args: [, region = ''] }) {
      const [x, y, width, height] = numbersOf(region.split(',')).map(Math.round)
      return take({ x: x!, y: y!, width: width!, height: height! })
    },
    capture_status: () => ({ ok: true, available: isAllowed() }),
  }
}
