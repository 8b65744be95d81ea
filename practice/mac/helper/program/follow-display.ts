/*
 * Follows one display by comparing successive glances and reporting the areas that changed on it.
 * The returned promise settles with the first glance or refusal, so a caller gets its handle only
 * after a reading has succeeded. From then on `changed` and `ended` are called until `close`, and
 * `picture` asks the Mac for a new image.
 */
import type { FollowDisplay } from '../../../../src/helper/program/back.ts'
import { Refusal } from '../../../../src/helper/program/commands/command.ts'
import { centreInside } from '../../../../src/shared/desktop/frame.ts'
import type { HelperReplies } from '../../../../src/shared/desktop/helper/commands.ts'
import { changedAreas } from '../glance.ts'
import { startGlances } from './glances.ts'
import type { PracticeSession } from './session.ts'

/** The practice screen has no frames to hold, so a picture is taken when it is asked for. */
export const createFollowDisplay =
  (session: Pick<PracticeSession, 'run' | 'mac' | 'listeners'>): FollowDisplay =>
  async ({ display: id, withoutPid }, { changed, ended }) => {
    const { displays } = (await session.run(['displays'])) as HelperReplies['displays']
    const display = displays.find((each) => each.id === id)
    if (!display) throw new Refusal('no-display')
    // Read once: the filter and every picture use these bounds for as long as the display is
    // followed.
    const { x, y, w, h } = display
    let isOpen = true
    await new Promise<void>((resolve, reject) =>
      startGlances(session, withoutPid, {
        read(now, before) {
          // Only the first call counts; a settled promise ignores later ones.
          resolve()
          // The first glance has no predecessor and reports nothing. Later, changes centred
          // outside this display are dropped, and `changed` is not called with an empty list.
          const areas = before ? changedAreas(before, now).filter((each) => centreInside(each, display)) : []
          if (isOpen && areas.length > 0) changed(areas)
        },
        refused(reason) {
          reject(new Refusal(reason))
          if (isOpen) ended(reason)
        },
      }),
    )
    return {
      async picture() {
        const reply = await session.run(['screen_picture', ...[x, y, w, h].map(String)])
        const { image, error } = reply as { image?: string; error?: string }
        if (!image) throw new Refusal(error ?? 'no-frame')
        return Buffer.from(image, 'base64')
      },
      close() {
        isOpen = false
      },
    }
  }
